/** Which elements of a page its own styles hide, such as the second copy that mails hold for phones. */

import { MOST_RULES, pageRules } from './page-rules.ts';

export function hiddenByStyles(page: Document): Set<Element> {
  const all = pageRules(page);
  const switchedOff = (property: 'display' | 'visibility' | 'clip', off: RegExp) => {
    const elements = new Set<Element>();
    for (const { selectorText, style } of all.filter((rule) => rule.style[property]).slice(0, MOST_RULES)) {
      for (const element of page.querySelectorAll(selectorText)) {
        if (off.test(style[property])) elements.add(element);
        else elements.delete(element);
      }
    }
    return elements;
  };
  const hidden = new Set([
    ...switchedOff('display', /^none$/),
    ...switchedOff('visibility', /^hidden$/),
    // Cut down to nothing: words for screen readers alone, such as "öffnet ein neues Fenster".
    ...switchedOff('clip', /^rect\((\dpx), \1, \1, \1\)$/),
  ]);
  // Scripts show it later.
  hidden.delete(page.body);
  return hidden;
}
