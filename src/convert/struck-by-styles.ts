/** Which elements of a page its styles strike out, with all inside them, such as the old price beside the new one. */

import { pageRules, styledElements } from './page-rules.ts';

export function struckByStyles(page: Document): Set<Element> {
  const struck = styledElements(page, pageRules(page), 'textDecorationLine', /line-through/);
  for (const element of page.querySelectorAll<HTMLElement>('[style*="text-decoration" i]')) {
    if (/line-through/.test(element.style.textDecorationLine)) struck.add(element);
    else if (element.style.textDecorationLine) struck.delete(element);
  }
  if (struck.size === 0) return struck;
  // In the order of the page, so that each element comes after the one around it.
  for (const element of page.querySelectorAll('*')) {
    if (element.parentElement && struck.has(element.parentElement)) struck.add(element);
  }
  return struck;
}
