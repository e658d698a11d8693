/** A formula in one line of text: fractions keep their bar and powers their height, so that ½ isn't read as 12. */

import { shifted } from '../flow-runs.ts';

const LETTERS = new Set(['t', 'mi', 'mn', 'mo', 'mtext', 'ms']);
/** Settings, and the same formula once more in another notation. */
const ASIDE = /Pr$|^annotation/;

/** Word names the parts of a fraction or power, MathML counts them. */
function part(element: Element, name: string, index: number): string {
  const parts = Array.from(element.children);
  const isCounted = /^m[a-z]{2}/.test(element.localName);
  const found = isCounted ? parts[index] : parts.find(({ localName }) => localName === name);
  return found ? formulaText(found) : '';
}

const isOneThing = (text: string) => /^([\p{L}\p{M}]|[\d.,]+)?$/u.test(text) || /^\([^()]*\)$/.test(text);
const grouped = (text: string) => (isOneThing(text) ? text : `(${text})`);

function offLine(text: string, offset: 1 | -1): string {
  if (!text) return '';
  const small = shifted(text, offset);
  return small === text ? `${offset > 0 ? '^' : '_'}${grouped(text)}` : small;
}

/** The sign that a setting names, such as the bracket around a group. */
function sign(element: Element, name: string, usual: string): string {
  const setting = element.getElementsByTagNameNS('*', name)[0];
  const value = Array.from(setting?.attributes ?? []).find(({ localName }) => localName === 'val')?.value;
  return setting?.parentElement?.parentElement === element ? (value ?? '') : usual;
}

/** The rows of a table, or the cells of a row. */
const partsOf = (element: Element) =>
  Array.from(element.children)
    .filter(({ localName }) => !ASIDE.test(localName))
    .map(formulaText);

export function formulaText(element: Element): string {
  const at = (name: string, index: number) => part(element, name, index);
  switch (element.localName) {
    case 'f':
    case 'mfrac':
      return `${grouped(at('num', 0))}/${grouped(at('den', 1))}`;
    case 'sSup':
    case 'msup':
    case 'mover':
      return grouped(at('e', 0)) + offLine(at('sup', 1), 1);
    case 'sSub':
    case 'msub':
    case 'munder':
      return at('e', 0) + offLine(at('sub', 1), -1);
    case 'sSubSup':
    case 'msubsup':
    case 'munderover':
      return at('e', 0) + offLine(at('sub', 1), -1) + offLine(at('sup', 2), 1);
    case 'nary':
      return `${sign(element, 'chr', '∫')}${offLine(at('sub', 0), -1)}${offLine(at('sup', 0), 1)} ${at('e', 0)}`;
    case 'rad':
      return `${offLine(at('deg', 0), 1)}√${grouped(at('e', 0))}`;
    case 'mroot':
      return `${offLine(at('', 1), 1)}√${grouped(at('', 0))}`;
    case 'msqrt':
      return `√${grouped(Array.from(element.children, formulaText).join(''))}`;
    case 'm':
    case 'mtable':
    case 'eqArr':
      return partsOf(element).join('; ');
    case 'mr':
    case 'mtr':
      return partsOf(element).join(' ');
    case 'func':
      return `${at('fName', 0)} ${at('e', 1)}`;
    case 'limLow':
      return at('e', 0) + offLine(at('lim', 1), -1);
    case 'limUpp':
      return at('e', 0) + offLine(at('lim', 1), 1);
    case 'sPre':
      return offLine(at('sup', 1), 1) + offLine(at('sub', 0), -1) + at('e', 2);
    case 'acc':
      return grouped(at('e', 0)) + sign(element, 'chr', '\u0302');
    case 'bar':
      return `${grouped(at('e', 0))}\u0305`;
    case 'd': {
      const inner = Array.from(element.children).filter(({ localName }) => localName === 'e');
      return sign(element, 'begChr', '(') + inner.map(formulaText).join(', ') + sign(element, 'endChr', ')');
    }
  }
  if (LETTERS.has(element.localName)) return element.textContent ?? '';
  if (ASIDE.test(element.localName)) return '';
  return Array.from(element.children, (part, at) => {
    const text = formulaText(part);
    // In "½gh" only the 2 stands below the bar.
    const isFraction = part.localName === 'f' || part.localName === 'mfrac';
    const next = isFraction ? element.children[at + 1] : undefined;
    return next && (next.localName === 'rad' || /^[\p{L}\d(√]/u.test(next.textContent ?? '')) ? `(${text})` : text;
  }).join('');
}
