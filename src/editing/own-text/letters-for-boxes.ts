/** Which letters of a text go into a row of places that take one each. */

const DATE = /^(\d{1,2})\.(\d{1,2})\.(\d\d)?(\d\d)$/;
/** Without points only where half of the year is printed: there it can be nothing else. */
const DATE_DIGITS = /^(\d\d)(\d\d)(\d\d)(\d\d)$/;

/** The digits of a date for places such as "TTMMJJJJ"; null for any other text or row, and for a year of another century. */
function digitsOfDate(text: string, boxes: number, printed?: string): string | null {
  const [, day, month, century = '', year] = DATE.exec(text) ?? (printed ? DATE_DIGITS.exec(text) : null) ?? [];
  if (!day || (boxes !== 6 && boxes !== 8) || (printed && century && century !== printed)) return null;
  return day.padStart(2, '0') + month.padStart(2, '0') + (boxes === 8 ? century : '') + year;
}

/** The digits of an hour and its minutes for "__:__", and of a year behind the printed half; null for any other text or row. */
function digitsOfTime(text: string, boxes: number, printed?: string): string | null {
  if (boxes === 2) return (printed && text.length === 4 && text.startsWith(printed) && text.slice(2)) || null;
  const [, hour, minutes] = /^(\d{1,2}):(\d\d)$/.exec(text) ?? /^(\d\d)\.(\d\d)$/.exec(text) ?? [];
  return boxes === 4 && hour ? hour.padStart(2, '0') + minutes : null;
}

/** Twenty places are for an IBAN whose "DE" is printed in front of them; null for any other text or row. */
function digitsOfIban(text: string, boxes: number): string | null {
  return (boxes === 20 && /^DE(\d{20})$/i.exec(text.replace(/\s/g, ''))?.[1]) || null;
}

/** Whether the blanks only part the groups of a number, as of an IBAN; in "SEESTR. 5" they part words. */
export function isGroupedNumber(text: string): boolean {
  return /\d/.test(text) && (/^[a-z]{2}\d\d/i.test(text) || !/\p{L}{3}/u.test(text));
}

/**
 * Blanks take a box only where there are enough: a number is typed in groups, but has a box for each sign. `century` is
 * printed between the boxes of a date.
 */
export function lettersForBoxes(text: string, boxes: number, century?: string): string[] {
  const trimmed = text.normalize('NFC').trim();
  const digits =
    digitsOfDate(trimmed, boxes, century) ?? digitsOfTime(trimmed, boxes, century) ?? digitsOfIban(trimmed, boxes);
  const letters = Array.from(digits ?? trimmed);
  return letters.length > boxes || isGroupedNumber(trimmed) ? letters.filter((letter) => letter.trim()) : letters;
}
