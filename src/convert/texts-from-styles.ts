/** Words that a page's style sheet writes, such as the "€" behind each price, become part of the page. */

import { MOST_RULES, pageRules } from './page-rules.ts';

const PLACE = /::?(before|after)$/;
/** Signs of icon fonts, separators and dots that only hold the layout say nothing. */
const WORDS = /[\p{L}\p{N}\p{Sc}%]/u;
/** Account statements may mark what went out by nothing else. */
const NUMBER_SIGN = /^[-\u2212\u2013+]$/;
const says = (text: string, { textContent }: Element) =>
  WORDS.test(text) || (NUMBER_SIGN.test(text) && /^\s*\d[\d.,]*[\s\p{Sc}]*$/u.test(textContent ?? ''));

/** What `content` holds as plain strings; no text where it holds counters, pictures or attributes. */
function writtenText(content: string): string {
  if (!/^(?:"(?:[^"\\]|\\.)*"\s*)+$/s.test(content)) return '';
  const text = Array.from(content.matchAll(/"((?:[^"\\]|\\.)*)"/gs), ([, part]) => part).join('');
  return text
    .replace(/\\([\da-f]{1,6})\s?/gi, (_, code) => String.fromCodePoint(Math.min(Number.parseInt(code, 16), 0x10ffff)))
    .replace(/\\(.)/gs, '$1');
}

/** Shown only when somebody points at it, or to nobody. */
const isUnseen = ({ display, visibility, opacity }: CSSStyleDeclaration) =>
  display === 'none' || visibility === 'hidden' || Number(opacity || 1) === 0;

export function writeTextsFromStyles(page: Document): void {
  const texts = { before: new Map<Element, string>(), after: new Map<Element, string>() };
  const rules = pageRules(page).filter(({ style }) => style.content);
  for (const { selectorText, style } of rules.slice(0, MOST_RULES)) {
    for (const selector of selectorText.split(/,(?![^([]*[)\]])/)) {
      const place = PLACE.exec(selector.trim())?.[1] as keyof typeof texts | undefined;
      if (!place) continue;
      const text = isUnseen(style) ? '' : writtenText(style.content);
      const owner = selector.trim().replace(PLACE, '') || '*';
      // The last rule counts, also where it takes the text away.
      for (const element of page.body.querySelectorAll(owner))
        texts[place].set(element, says(text, element) ? text : '');
    }
  }
  for (const [element, text] of texts.before) if (text) element.prepend(text);
  for (const [element, text] of texts.after) if (text) element.append(text);
}
