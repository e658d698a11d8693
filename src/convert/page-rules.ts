/** The rules of a page's own style sheets. */

/** Far more than pages have; each one looks through the whole page. */
export const MOST_RULES = 2000;

/** Rules for narrow screens and the like don't count. */
export function pageRules(page: Document): CSSStyleRule[] {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(Array.from(page.querySelectorAll('style'), ({ textContent }) => textContent).join('\n'));
  return Array.from(sheet.cssRules).filter((rule) => rule instanceof CSSStyleRule);
}

/** The elements for which the last rule with this property has such a value. */
export function styledElements(
  page: Document,
  rules: readonly CSSStyleRule[],
  property: 'display' | 'visibility' | 'clip' | 'textDecorationLine',
  value: RegExp,
): Set<Element> {
  const elements = new Set<Element>();
  for (const { selectorText, style } of rules.filter((rule) => rule.style[property]).slice(0, MOST_RULES)) {
    for (const element of page.querySelectorAll(selectorText)) {
      if (value.test(style[property])) elements.add(element);
      else elements.delete(element);
    }
  }
  return elements;
}
