/** How the styles of a page number its lists: "a", "IV" or not at all. */

import { MOST_RULES, pageRules } from './page-rules.ts';

const FORMATS: Record<string, string> = {
  decimal: 'decimal',
  'decimal-leading-zero': 'decimalZero',
  'lower-alpha': 'lowerLetter',
  'lower-latin': 'lowerLetter',
  'upper-alpha': 'upperLetter',
  'upper-latin': 'upperLetter',
  'lower-roman': 'lowerRoman',
  'upper-roman': 'upperRoman',
  none: 'none',
};

/** Text editors in the browser write the numbers themselves, as in `counter(lst-1, lower-latin) ". "`. */
const OWN_COUNTER = /counters?\(([^()]*)\)/g;

/** By item, or by the list around it. */
export function listFormats(page: Document): Map<Element, string> {
  const formats = new Map<Element, string>();
  const add = (selector: string, name: string) => {
    const format = FORMATS[name.trim()];
    if (format) for (const element of page.querySelectorAll(selector)) formats.set(element, format);
  };
  const rules = pageRules(page);
  for (const { selectorText, style } of rules.filter((rule) => rule.style.listStyleType).slice(0, MOST_RULES)) {
    add(selectorText, style.listStyleType);
  }
  for (const list of page.querySelectorAll<HTMLElement>('[style*="list-style" i]')) {
    const format = FORMATS[list.style.listStyleType];
    if (format) formats.set(list, format);
  }
  for (const { selectorText, style } of rules
    .filter((rule) => /counter/.test(rule.style.content))
    .slice(0, MOST_RULES)) {
    const counters = Array.from(style.content.matchAll(OWN_COUNTER), ([, named]) => named.split(',').slice(1).at(-1));
    const owner = selectorText.replace(/::?before$/, '');
    if (counters.length > 0 && owner !== selectorText) add(owner, counters.at(-1) ?? 'decimal');
  }
  return formats;
}
