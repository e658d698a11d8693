/** Which elements of a page its own styles hide, such as the second copy that mails hold for phones. */

import { pageRules, styledElements } from './page-rules.ts';

export function hiddenByStyles(page: Document): Set<Element> {
  const all = pageRules(page);
  const hidden = new Set([
    ...styledElements(page, all, 'display', /^none$/),
    ...styledElements(page, all, 'visibility', /^hidden$/),
    // Cut down to nothing: words for screen readers alone, such as "öffnet ein neues Fenster".
    ...styledElements(page, all, 'clip', /^rect\((\dpx), \1, \1, \1\)$/),
  ]);
  // Scripts show it later.
  hidden.delete(page.body);
  return hidden;
}
