/** Numbers in form fields: read from a value, written as a value, and shown in the field's format. */

import { JS_STRING_PATTERN, unquoteJsString } from './script-strings.ts';

export interface NumberFormat {
  decimals: number;
  /** 0: 1,234.5; 1: 1234.5; 2: 1.234,5; above: 1234,5. */
  sep: number;
  percent: boolean;
  currency: string;
  currencyBefore: boolean;
}

/** "500,- €" has no cents either. */
const withoutUnits = (text: string) =>
  text.replace(/[\s€%]|(?<!\p{L})(?:EUR|Euro)(?!\p{L})/giu, '').replace(/,[-–—]+$/, '');

function readNumber(text: string): number | undefined {
  let digits = withoutUnits(text);
  if (digits.includes(',')) digits = digits.replaceAll('.', '').replace(',', '.');
  else if (/^-?\d{1,3}(\.\d{3}){2,}$/.test(digits)) digits = digits.replaceAll('.', '');
  if (!/^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i.test(digits)) return undefined;
  return Number.isFinite(Number(digits)) ? Number(digits) : undefined;
}

export const isNumberText = (text: string) => readNumber(text) !== undefined;

/** A stored value as a number, 0 when it is none. "1.234" is a decimal number here: see `typedToValue`. */
export function parseNumberText(text: string): number {
  return readNumber(text) ?? 0;
}

/** "CHF 12'480.50" and "68.–" are numbers in Switzerland; other texts stay as they are. */
function readSwiss(typed: string): string {
  const plain = typed
    .replace(/(?<!\p{L})(?:CHF|S?Fr\.)(?!\p{L})/giu, '')
    .replace(/(?<=\d)['’](?=\d{3}(?!\d))/g, '')
    .replace(/\.[-–—]+\s*$/, '')
    .trim();
  return plain !== typed.trim() && isNumberText(plain) ? plain : typed;
}

/**
 * The value to store for a typed number. People write "1.000" for a thousand and "12,5%" for 0.125; stored like that,
 * both would be read as something else, here and in other programs. Every other text stays as typed.
 */
export function typedToValue(entry: string, format: NumberFormat | null): string {
  const typed = readSwiss(entry);
  // A field that was filled before shows its currency, and people change the digits beside it.
  const alone = format?.currency.trim() ? typed.replace(format.currency.trim(), '').trim() : typed;
  const digits = withoutUnits(alone);
  let plain = /\d/.test(digits) && !/\p{L}/u.test(digits) ? alone : typed;
  if (format && format.sep < 2) {
    if (/^-?[1-9]\d{0,2}(,\d{3})+\.\d+$/.test(digits)) plain = digits.replaceAll(',', '');
    // Only a German amount is written like this.
    else if (/^-?[1-9]\d{0,2}(\.\d{3})+,\d+$/.test(digits)) plain = digits.replaceAll('.', '').replace(',', '.');
  } else if (/^-?[1-9]\d{0,2}(\.\d{3})+(,\d+)?$/.test(digits)) {
    plain = digits.replaceAll('.', '');
    // Without a format, other programs and an empty copy of the form show the value as it is stored.
    if (format) plain = plain.replace(',', '.');
  }
  const percent = format?.percent && typed.includes('%') ? readNumber(plain) : undefined;
  return percent === undefined ? plain : numberToValue(percent / 100);
}

/** Twelve digits hide the errors of binary fractions. Empty after a division by zero. */
export function numberToValue(number: number): string {
  return Number.isFinite(number) ? String(Number(number.toPrecision(12))) : '';
}

/** The shortest writing without an exponent, which neither formulas nor range scripts know. */
export function decimalText(number: number): string {
  return number.toLocaleString('en-US', { useGrouping: false, maximumSignificantDigits: 17 });
}

const NUMBER_SCRIPT = new RegExp(
  String.raw`AFNumber_Format\(\s*(\d+)\s*,\s*(\d)\s*,\s*\d\s*,\s*\d\s*,\s*(${JS_STRING_PATTERN}|'[^']*')\s*,\s*(true|false)`,
);
const PERCENT_SCRIPT = /AFPercent_Format\(\s*(\d+)\s*,\s*(\d)/;
/** Rounding takes no more. */
const MOST_DECIMALS = 100;

export function parseNumberFormat(script = ''): NumberFormat | null {
  const number = NUMBER_SCRIPT.exec(script);
  const match = number ?? PERCENT_SCRIPT.exec(script);
  if (!match) return null;
  return {
    decimals: Math.min(Number(match[1]), MOST_DECIMALS),
    sep: Number(match[2]),
    percent: !number,
    currency: number ? unquoteJsString(number[3]) : '',
    currencyBefore: number?.[4] === 'true',
  };
}

function formatNumber(number: number, format: NumberFormat): string {
  const { decimals, sep, percent, currency, currencyBefore } = format;
  const shown = percent ? number * 100 : number;
  // Half a cent counts up, also where the binary fraction lies a little below it: 19 % of 2,50 are 0,48.
  const rounded = Number(Math.abs(shown).toPrecision(15)).toLocaleString('en-US', {
    useGrouping: false,
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
  });
  const [whole, fraction] = rounded.split('.');
  const sign = shown < 0 && Number(rounded) !== 0 ? '-' : '';
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, [',', '', '.'][sep] ?? '');
  const text = sign + grouped + (fraction ? (sep < 2 ? '.' : ',') + fraction : '') + (percent ? '%' : '');
  return currencyBefore ? currency + text : text + currency;
}

/** What a field shows for its value. Words in a number field stay words. */
export function shownValue(value: string, format: NumberFormat | null): string {
  const number = format ? readNumber(value) : undefined;
  return format && number !== undefined ? formatNumber(number, format) : value;
}

/** A calculated value whose field has no format. It is stored with a point, which every program reads alike. */
export function shownResult(value: string): string {
  return /^-?\d+\.\d+$/.test(value) ? value.replace('.', ',') : value;
}

export function formatGermanNumber(number: number): string {
  return number.toLocaleString('de-DE', { maximumFractionDigits: 10 });
}
