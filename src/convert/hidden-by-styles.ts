/** Which elements of a page its own styles hide, such as the second copy that mails hold for phones. */

/** Far more than pages have; each one looks through the whole page. */
const MOST_RULES = 2000;

/** Rules for narrow screens and the like don't count. */
export function hiddenByStyles(page: Document): Set<Element> {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(Array.from(page.querySelectorAll('style'), ({ textContent }) => textContent).join('\n'));
  const all = Array.from(sheet.cssRules).filter((rule) => rule instanceof CSSStyleRule);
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
