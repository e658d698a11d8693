/** Which elements of a page its own styles hide, such as the second copy that mails hold for phones. */

/** Far more than pages have; each one looks through the whole page. */
const MOST_RULES = 2000;

/** Rules for narrow screens and the like don't count. */
export function hiddenByStyles(page: Document): Set<Element> {
  const hidden = new Set<Element>();
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(Array.from(page.querySelectorAll('style'), ({ textContent }) => textContent).join('\n'));
  const rules = Array.from(sheet.cssRules).filter((rule) => rule instanceof CSSStyleRule && rule.style.display);
  for (const { selectorText, style } of (rules as CSSStyleRule[]).slice(0, MOST_RULES)) {
    for (const element of page.querySelectorAll(selectorText)) {
      if (style.display === 'none') hidden.add(element);
      else hidden.delete(element);
    }
  }
  // Scripts show it later.
  hidden.delete(page.body);
  return hidden;
}
