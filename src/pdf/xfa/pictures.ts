/** How the pictures of an XFA form write its values, such as "num{zz,zz9.99}" or "date{D. MMMM YYYY}". */

interface Picture {
  /**
   * The word before the brace, or the kind that the caller expects if the picture names none.
   */
  kind: string;
  /** "short" or "currency", without a pattern. */
  style?: string;
  locale?: string;
  /**
   * Empty for a picture such as `date.short{}`; then `style` decides, or a default.
   */
  pattern: string;
}

/** Of several ones the first. Undefined without any. */
export function readPicture(text: string | null, kind: string): Picture | undefined {
  // `num.currency(de_DE){}` gives the kind `num`, the style `currency`, the locale `de_DE` and an
  // empty pattern. Parts that are left out stay undefined.
  const named = /^\s*(num|datetime|date|time|text)(?:\.(\w+))?(?:\((\w+)\))?\s*\{([^}]*)\}/.exec(text ?? '');
  if (named) return { kind: named[1], style: named[2], locale: named[3], pattern: named[4] };
  // A bare pattern ends at the first `|` or brace: `zz9.99|z9` gives `zz9.99`. The expression also
  // matches an empty text, so there is always a result to read.
  const pattern = /^[^{|]*/.exec(text ?? '')![0].trim();
  return pattern ? { kind, pattern } : undefined;
}

/**
 * German writes 1.5 as `1,5`, and the sign is the second character.
 */
export const decimalSign = (locale: string) => (1.5).toLocaleString(locale)[1];

const CURRENCIES: Record<string, string> = { US: 'USD', GB: 'GBP', CH: 'CHF', LI: 'CHF' };
/**
 * Goes by the country at the end: `de-CH` gives CHF, while `de-AT`, or a locale without a country,
 * gives EUR.
 */
const currencyOf = (locale: string) => CURRENCIES[locale.slice(-2)] ?? 'EUR';

const NUMBER_STYLES: Record<string, (locale: string) => Intl.NumberFormatOptions> = {
  integer: () => ({ maximumFractionDigits: 0 }),
  decimal: () => ({ maximumFractionDigits: 8 }),
  percent: () => ({ style: 'percent', maximumFractionDigits: 8 }),
  currency: (locale) => ({ style: 'currency', currency: currencyOf(locale) }),
};

const withoutQuotes = (text: string) => text.replace(/'((?:[^']|'')*)'/g, '$1');

function formatNumber(value: string, { style, pattern }: Picture, locale: string): string | undefined {
  const number = Number(value);
  // `Number('')` is 0, so without the first check an empty field would show a zero.
  if (!value.trim() || !Number.isFinite(number)) return undefined;
  if (!pattern) return number.toLocaleString(locale, NUMBER_STYLES[style ?? '']?.(locale));
  // The point is the decimal sign of every country. Some forms write their own instead.
  const isOwn = /^[^,]*\.[^.]*,[^,.]*$/.test(pattern) || /^[^.]*[z9],(9|99)\D*$/i.test(pattern);
  // `z.zz9,99` becomes `z,zz9.99`, so the code below has to know only one notation.
  const swapped = isOwn ? pattern.replace(/[.,]/g, (sign) => (sign === '.' ? ',' : '.')) : pattern;
  // Splits into text before, whole digits, decimals and text after. `z,zz9.99` has a comma, hence
  // grouping, one `9` before the point and two behind it: 1234.5 becomes `1.234,50` in German.
  const parts = /^((?:'[^']*'|[^9z8.'])*?)([9z,]*)(?:[.v]([9z8]*))?((?:'[^']*'|[^9z8'])*)$/i.exec(swapped);
  if (!parts) return undefined;
  const [, before, whole, fraction = '', after] = parts;
  // 0.19 with `z9%` is written as `19%`.
  const isPercent = /%/.test(before + after);
  // Forms of Austria group with points, as its amounts do; browsers with blanks.
  const text = Math.abs(isPercent ? number * 100 : number).toLocaleString(locale.replace('de-AT', 'de'), {
    useGrouping: whole.includes(','),
    minimumIntegerDigits: Math.max(1, whole.replace(/[^9]/g, '').length),
    minimumFractionDigits: fraction.replace(/[^9]/g, '').length,
    maximumFractionDigits: fraction.includes('8') ? 8 : fraction.length,
  });
  // Asks the rounded text, not just the number: -0.001 with two decimals is `0,00` and gets no
  // minus.
  const isNegative = number < 0 && /[1-9]/.test(text);
  const around = (literal: string) =>
    withoutQuotes(literal)
      .replace(
        /\$+/g,
        (0).toLocaleString(locale, { style: 'currency', currency: currencyOf(locale) }).replace(/[\d.,\s]/g, ''),
      )
      .replace(/^[sS-]|[sS-]$|cr|db/gi, '')
      .replace(/[()]/g, isNegative ? '$&' : '');
  // Brackets take the place of the minus: with `(zz9.99)`, -5 becomes `(5.00)` in English and 5
  // becomes `5.00`.
  return (isNegative && !/\(/.test(before) ? '-' : '') + around(before) + text + around(after);
}

const DATE_STYLES = ['short', 'medium', 'long', 'full'];

/** `value` as in "2026-12-24", "14:30:00" or both with a "T" between them. */
function formatMoment(value: string, { kind, style, pattern }: Picture, locale: string): string | undefined {
  // With a `T` in front, a bare time fits the same expression as a date with a time.
  const moment = kind === 'time' && !value.includes('T') ? `T${value}` : value;
  const parts = /^(?:(\d{4})-?(\d\d)?-?(\d\d)?)?(?:T(\d\d):?(\d\d)?:?(\d\d)?.*)?$/.exec(moment);
  // Every part of the expression is optional, so it accepts an empty text too; that is refused
  // here, as is a date without a year.
  if (!parts || !moment || (kind !== 'time' && !parts[1])) return undefined;
  const [, year = '2000', month = '01', day = '01', hour = '00', minute = '00', second = '00'] = parts;
  // Built and written in UTC, so the computer's time zone cannot shift the day.
  const date = new Date(
    Date.UTC(Number(year), Number(month) - 1, Number(day), Number(hour), Number(minute), Number(second)),
  );
  const write = (options: Intl.DateTimeFormatOptions) => date.toLocaleString(locale, { timeZone: 'UTC', ...options });
  if (!pattern) {
    const known = (DATE_STYLES.includes(style ?? '') ? style : 'medium') as 'medium';
    return write({ dateStyle: kind === 'time' ? undefined : known, timeStyle: kind === 'date' ? undefined : known });
  }
  // `M` means month or minute. It turns to minutes once an hour was seen, which relies on
  // `replace` going from left to right: `DD.MM.YYYY HH:MM` gives `24.12.2026 14:30`.
  let isMinute = kind === 'time';
  return pattern.replace(
    /'((?:[^']|'')*)'|Y{4}|YY|M{1,4}|DD?|E{3,4}|[HhKk]{1,2}|SS?|A/g,
    (token: string, quoted?: string) => {
      if (quoted !== undefined) return quoted;
      // A single letter drops the leading zero: `D` writes `5` where `DD` writes `05`.
      const two = (part: string) => (token.length > 1 ? part : String(Number(part)));
      if (/[hk]/i.test(token[0])) isMinute = true;
      switch (token[0]) {
        case 'Y':
          return token.length > 2 ? year : year.slice(-2);
        case 'M':
          if (isMinute) return two(minute);
          return token.length > 2 ? write({ month: token.length > 3 ? 'long' : 'short' }) : two(month);
        case 'D':
          return two(day);
        case 'E':
          return write({ weekday: token.length > 3 ? 'long' : 'short' });
        case 'S':
          return two(second);
        case 'A':
          return Number(hour) < 12 ? 'AM' : 'PM';
        case 'h':
          // Twelve-hour clock: 0 and 12 both become 12, and 13 becomes 1, or `01` for `hh`.
          return two(String(Number(hour) % 12 || 12).padStart(2, '0'));
        default:
          return two(hour);
      }
    },
  );
}

const PLACE = /[AXO09]/;

function formatText(value: string, { pattern }: Picture): string | undefined {
  const letters = [...value];
  // `999/999` has six places, so it takes `123456` and gives `123/456`. A value of another length
  // is refused, and `shift` below never runs out of letters.
  if (letters.length !== [...withoutQuotes(pattern)].filter((sign) => PLACE.test(sign)).length) return undefined;
  return [...withoutQuotes(pattern)].map((sign) => (PLACE.test(sign) ? letters.shift() : sign)).join('');
}

/** What stands between the places of a text's picture is no part of the text. */
export function plainText(typed: string, { pattern }: Picture): string {
  const signs = [...withoutQuotes(pattern)];
  const letters = [...typed];
  const fits =
    signs.length === letters.length && signs.every((sign, index) => PLACE.test(sign) || sign === letters[index]);
  // The way back: `123/456` becomes `123456`. If the length or a sign in between differs, the text
  // stays as typed.
  return fits ? letters.filter((_, index) => PLACE.test(signs[index])).join('') : typed;
}

/** Undefined when the value is nothing that the picture can write. */
export function writePicture(value: string, picture: Picture, locale: string): string | undefined {
  if (picture.kind === 'num') return formatNumber(value, picture, locale);
  return picture.kind === 'text' ? formatText(value, picture) : formatMoment(value, picture, locale);
}

/** "24. Dezember 2026" becomes "24.12.2026". */
export function withMonthNumbers(text: string, locale: string): string {
  for (let month = 0; month < 12; month++) {
    const date = new Date(Date.UTC(2000, month, 1));
    for (const style of ['long', 'short'] as const) {
      // Short names can end in a point, as in `Dez.`. It would match any character in the
      // expression, and `\D*` skips it in the text anyway.
      const name = date.toLocaleString(locale, { month: style, timeZone: 'UTC' }).replace('.', '');
      const found = new RegExp(`^(?:.*?\\b(\\d{1,2})\\b)?\\D*\\b${name}\\b\\D*(\\d{2,4})$`, 'iu').exec(text);
      // Without a day the first is taken: `Dezember 2026` becomes `1.12.2026`.
      if (found) return `${found[1] ?? 1}.${month + 1}.${found[2]}`;
    }
  }
  return text;
}
