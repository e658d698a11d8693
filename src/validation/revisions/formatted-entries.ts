/** Tells whether a field that formats its entry shows what it holds: "1234.5" as "1.234,50 €", or a date in another order. */

import {
  isNumberText,
  type NumberFormat,
  parseNumberFormat,
  parseNumberText,
  shownValue,
} from '../../forms/rules/numbers.ts';

/** Some formats write a zero before the others, and some none before a comma. */
const digitsOf = (text: string) => text.replace(/\D/g, '').replace(/^0+/, '');
/** A minus or a bracket before the first digit. */
const isNegative = (text: string) => /^\D*[-−–(]/.test(text);
/** Such a format writes negative amounts in red instead. */
const IN_RED = /AFNumber_Format\(\s*\d+\s*,\s*\d\s*,\s*[13]/;
const DATE = /AFDate_Format/;

function showsAmount(value: string, shown: string, format: NumberFormat, script: string): boolean {
  const { decimals, sep, currency } = format;
  // A unit can hold digits itself, as "m2" does.
  const [expected, text] = [shownValue(value, format), shown].map((amount) =>
    amount.replace(/\s/g, '').replace(currency.replace(/\s/g, ''), ''),
  );
  // "125.000" and "1.250,00" have the same digits.
  const hasCents =
    decimals === 0 || new RegExp(`${[0, 1, 4].includes(sep) ? '[.]' : ','}\\d{${decimals}}\\D*$`).test(text);
  const isSigned =
    isNegative(text) === isNegative(expected) ||
    digitsOf(expected) === '' ||
    (isNegative(expected) && IN_RED.test(script));
  return digitsOf(text) === digitsOf(expected) && hasCents && isSigned;
}

/** Months may be written as words, days with a zero before them, and years with two digits. */
function showsDate(value: string, text: string): boolean {
  const [held, shown] = [value, text].map((date) => (date.match(/\d+/g) ?? []).map(Number));
  const isSame = (one: number, other: number) =>
    one === other || (Math.max(one, other) > 1900 && Math.max(one, other) % 100 === Math.min(one, other));
  const layout = (date: string) => date.replace(/\d+/g, '0');
  // Of two dates that are written alike, another order is another day.
  if (layout(value) === layout(text)) return held.every((part, index) => isSame(part, shown[index]));
  return (
    shown.length > 0 &&
    shown.every((part) => {
      const at = held.findIndex((other) => isSame(other, part));
      if (at >= 0) held.splice(at, 1);
      return at >= 0;
    })
  );
}

/** Scripts of a form's own may add cents or their zeros. */
function showsCents(value: string, text: string): boolean {
  const [, whole, cents] = /^\D*(\d[\d.,'’]*)[.,](\d\d)\D*$/.exec(text) ?? [];
  const isSigned = isNegative(text) === isNegative(value);
  return (
    !!cents &&
    isNumberText(value) &&
    isSigned &&
    `${Number(digitsOf(whole))}.${cents}` === Math.abs(parseNumberText(value)).toFixed(2)
  );
}

/** `script` is that of the field's format. */
export function showsFormatted(value: string, text: string, script: string): boolean {
  const format = parseNumberFormat(script);
  if (format) return showsAmount(value, text, format, script);
  if (DATE.test(script) && showsDate(value, text)) return true;
  return digitsOf(value) === digitsOf(text) || showsCents(value, text);
}
