/** Fractions and roots in fields, as Word wrote them before it had formulas. Such a field has no result to read. */

import { raised } from '../flow-runs.ts';

/** Innermost first: `\f(3;4)`, `\r(3;x)`, `\s\up8(2)`. */
const INNERMOST = /((?:\\[a-z]+\d* *)+)\(([^()]*)\)/i;
/** Stand for the brackets of what is already read. */
const [OPEN, CLOSE] = ['\u0001', '\u0002'];

/** A forged code may go on for ever. */
const MOST_LETTERS = 2000;

const asOne = (text: string) => (/[-+−·* ]/.test(text) ? `${OPEN}${text}${CLOSE}` : text);

function written(commands: string, content: string): string {
  const parts = content.split(content.includes(';') ? ';' : ',').map((part) => part.trim());
  const [first, second] = parts;
  if (/^\\f/i.test(commands) && parts.length === 2) return `${asOne(first)}/${asOne(second)}`;
  if (/^\\r/i.test(commands)) return second ? `${raised(first)}√${asOne(second)}` : `√${asOne(first)}`;
  return parts.join('');
}

/** "3/4" for `EQ \f(3;4)`; "" for other fields. */
export function equationText(code: string): string {
  let text = /^\s*EQ\s+(.*)$/is.exec(code.slice(0, MOST_LETTERS))?.[1] ?? '';
  for (let found = INNERMOST.exec(text); found; found = INNERMOST.exec(text)) {
    text = text.slice(0, found.index) + written(found[1], found[2]) + text.slice(found.index + found[0].length);
  }
  return text.replaceAll(OPEN, '(').replaceAll(CLOSE, ')').trim();
}
