/** Tells whether a field that formats its entry shows what it holds: "1234.5" as "1.234,50 €", or a date in another order. */

import { parseNumberFormat, shownValue } from '../../forms/rules/numbers.ts';

const digitsOf = (text: string) => text.replace(/\D/g, '');
/** A minus or a bracket before the first digit. */
const isNegative = (text: string) => /^\D*[-−–(]/.test(text);
/** Such a format writes negative amounts in red instead. */
const IN_RED = /AFNumber_Format\(\s*\d+\s*,\s*\d\s*,\s*[13]/;
const DATE = /AFDate_Format/;

function showsAmount(value: string, text: string, script: string): boolean {
  const format = parseNumberFormat(script);
  if (!format) return false;
  const expected = shownValue(value, format);
  const { decimals, sep } = format;
  // "125.000" and "1.250,00" have the same digits.
  const hasCents = decimals === 0 || new RegExp(`${sep < 2 ? '[.]' : ','}\\d{${decimals}}\\D*$`).test(text);
  const isSigned = isNegative(text) === isNegative(expected) || (isNegative(expected) && IN_RED.test(script));
  return digitsOf(text) === digitsOf(expected) && hasCents && isSigned;
}

/** Months may be written as words, and years with two digits. */
function showsDate(value: string, text: string): boolean {
  const [held, shown] = [value, text].map((date) => date.match(/\d+/g) ?? []);
  const layout = (date: string) => date.replace(/\d+/g, '0');
  // Of two dates that are written alike, another order is another day.
  if (shown.length === 0 || layout(value) === layout(text)) return false;
  const left = held.map(Number);
  return shown.every((part) => {
    const at = left.findIndex((number) => number === Number(part) || (part.length === 2 && number % 100 === +part));
    if (at >= 0) left.splice(at, 1);
    return at >= 0;
  });
}

/** `script` is that of the field's format. */
export function showsFormatted(value: string, text: string, script: string): boolean {
  if (parseNumberFormat(script)) return showsAmount(value, text, script);
  if (DATE.test(script) && showsDate(value, text)) return true;
  return digitsOf(value).replace(/^0+/, '') === digitsOf(text).replace(/^0+/, '');
}
