/** The rules of a page's own style sheets. */

/** Far more than pages have; each one looks through the whole page. */
export const MOST_RULES = 2000;

/** Rules for narrow screens and the like don't count. */
export function pageRules(page: Document): CSSStyleRule[] {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(Array.from(page.querySelectorAll('style'), ({ textContent }) => textContent).join('\n'));
  return Array.from(sheet.cssRules).filter((rule) => rule instanceof CSSStyleRule);
}
