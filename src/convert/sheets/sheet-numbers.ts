/** How a spreadsheet shows its numbers, dates and times, in German notation. */

const MILLISECONDS_PER_DAY = 86_400_000;
const FIRST_DAY = Date.UTC(1899, 11, 30);

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** `serial` counts days from 30 December 1899. */
export function serialDateText(serial: number, withTime: boolean): string {
  const date = new Date(Math.round(FIRST_DAY + serial * MILLISECONDS_PER_DAY));
  if (Number.isNaN(date.getTime())) return String(serial);
  const day = `${twoDigits(date.getUTCDate())}.${twoDigits(date.getUTCMonth() + 1)}.${date.getUTCFullYear()}`;
  if (!withTime || Number.isInteger(serial)) return day;
  return `${day} ${twoDigits(date.getUTCHours())}:${twoDigits(date.getUTCMinutes())}`;
}

/** `code` says whether hours end at 24 or are summed up, and whether seconds show. */
export function serialTimeText(serial: number, code: string): string {
  const seconds = Math.round(Math.abs(serial) * 86_400);
  const shown = /s/i.test(code) ? `:${twoDigits(seconds % 60)}` : '';
  const sign = serial < 0 ? '-' : '';
  const minutes = Math.floor(seconds / 60);
  if (/\[m+\]/i.test(code)) return `${sign}${minutes}${shown}`;
  if (/\[s+\]/i.test(code)) return `${sign}${seconds}`;
  if (!/h/i.test(code)) return `${sign}${twoDigits(minutes % 60)}${shown}`;
  const hours = Math.floor(minutes / 60);
  return `${sign}${twoDigits(/\[h+\]/i.test(code) ? hours : hours % 24)}:${twoDigits(minutes % 60)}${shown}`;
}

/** Rounds the decimal text half away from zero: 1.005 is 1,01, which binary arithmetic misses. */
function decimalDigits(value: number, places: number, shift: number): [whole: string, fraction: string] {
  const [mantissa, exponent = '0'] = String(Number(Math.abs(value).toPrecision(15))).split('e');
  const [whole, fraction = ''] = mantissa.split('.');
  const point = whole.length + Number(exponent) + shift;
  const digits = `${'0'.repeat(Math.max(0, 1 - point))}${whole}${fraction}`.padEnd(Math.max(1, point), '0');
  const at = Math.max(1, point);
  const kept = digits.slice(0, at + places).padEnd(at + places, '0');
  const rounded = digits[at + places] >= '5' ? String(BigInt(kept) + 1n).padStart(kept.length, '0') : kept;
  const end = rounded.length - places;
  return [rounded.slice(0, end).replace(/^0+(?=\d)/, ''), rounded.slice(end)];
}

interface Decimals {
  least: number;
  most: number;
  grouped?: boolean;
  /** Powers of ten to multiply with first. */
  shift?: number;
}

function germanNumber(value: number, { least, most, grouped, shift = 0 }: Decimals): string {
  const [whole, fraction] = decimalDigits(value, most, shift);
  const shown = fraction.slice(0, least) + fraction.slice(least).replace(/0+$/, '');
  return (grouped ? whole.replace(/\B(?=(\d{3})+$)/g, '.') : whole) + (shown && `,${shown}`);
}

const GENERAL: Decimals = { least: 0, most: 10 };

export function plainNumberText(value: number): string {
  return (value < 0 ? '-' : '') + germanNumber(value, GENERAL);
}

const QUOTED = /"[^"]*"?|\\./g;
const WIDTHS_AND_BRACKETS = /[_*].|\[[^\]]*\]/g;

/** What stands before or after the number in quotes, such as a unit. */
function literals(section: string): [before: string, after: string] {
  const digit = section.replace(QUOTED, (text) => ' '.repeat(text.length)).search(/[0#?]/);
  const texts = (part: string) => Array.from(part.matchAll(/"([^"€]*)"/g), ([, text]) => text).join('');
  return digit < 0 ? [texts(section), ''] : [texts(section.slice(0, digit)), texts(section.slice(digit))];
}

/** `code` is the spreadsheet's own format, such as "#,##0.00 €;-#,##0.00 €". */
export function formatSheetNumber(value: number, code: string): string {
  const sections = code.split(';');
  const chosen = value < 0 && sections.length > 1 ? 1 : value === 0 && sections.length > 2 ? 2 : 0;
  const section = sections[chosen];
  // An empty section hides its numbers.
  if (section === '' && sections.length > 1) return '';
  const pattern = section.replace(QUOTED, '').replace(WIDTHS_AND_BRACKETS, '');
  const general = /general/i.test(pattern) || !/[0#]/.test(pattern);
  const [before, after] = literals(section);
  if (general && chosen === 2 && before) return before;
  const currency = /\[\$([^\]-]+)/.exec(section)?.[1] ?? (section.includes('€') ? '€' : undefined);
  const percent = pattern.includes('%');
  const places = /\.([0#?]+)/.exec(pattern)?.[1] ?? '';
  const thousands = /[0#](,+)(?![0#,])/.exec(pattern)?.[1].length ?? 0;
  // Fractions such as "# ?/?" have no decimal pattern.
  const decimals: Decimals =
    general || pattern.includes('/')
      ? GENERAL
      : {
          least: places.replace(/[#?]+$/, '').length,
          most: places.length,
          grouped: /[#0],[#0]/.test(pattern),
          shift: (percent ? 2 : 0) - 3 * thousands,
        };
  const number = germanNumber(value, decimals);
  let text = number;
  if (value < 0 && chosen === 0) text = `-${number}`;
  else if (value < 0 && pattern.includes('(')) text = `(${number})`;
  else if (value < 0 && pattern.includes('-')) text = `-${number}`;
  return `${before}${text}${after}${percent ? ' %' : ''}${currency ? ` ${currency.trim()}` : ''}`.trim();
}
