/**
 * Numbers and dates in the inputs of an XFA form: people write "2.000" and "24.12.2026", its data hold "2000" and
 * "2026-12-24". The engine's worker notes on each input of this kind which country and which pictures it has.
 */

export const DATE_TOKENS = /YYYY|YY|MM|M|DD|D/g;

/** `iso` as in "2026-12-24". */
export function formatIsoDate(iso: string, pattern: string): string {
  const [year, month, day] = iso.split('-');
  const parts = { YYYY: year, YY: year.slice(-2), MM: month, M: Number(month), DD: day, D: Number(day) };
  return pattern.replace(DATE_TOKENS, (token) => String(parts[token as keyof typeof parts]));
}

/** "date{DD.MM.YYYY}", "date(de_DE){DD.MM.YYYY}" or only "DD.MM.YYYY". Undefined for what also holds names or times. */
function datePattern(picture: string | null): string | undefined {
  const [, , pattern = ''] = /^\s*(date(?:\.\w+)?(?:\(\w+\))?\s*\{)?([^{}|]*)/.exec(picture ?? '') ?? [];
  return /^[DMY](?!.*MMM)[DMY./ -]+$/.test(pattern) ? pattern : undefined;
}

function localeOf(input: Element): string {
  const inPicture = /^\s*\w+(?:\.\w+)?\((\w+)\)/.exec(input.getAttribute('xfaPicture') ?? '')?.[1];
  const tag = (inPicture ?? input.getAttribute('xfaLocale') ?? '').replace('_', '-');
  // The form may have made up its own.
  return /^[a-z]{2}(-[A-Z]{2})?$/.test(tag) ? tag : 'de-DE';
}

function shownDatePattern(input: Element): string {
  const pattern = datePattern(input.getAttribute('xfaPicture'));
  if (pattern) return pattern;
  const format = new Intl.DateTimeFormat(localeOf(input), { year: 'numeric', month: '2-digit', day: '2-digit' });
  const tokens: Record<string, string> = { year: 'YYYY', month: 'MM', day: 'DD' };
  return format
    .formatToParts()
    .map(({ type, value }) => tokens[type] ?? value)
    .join('');
}

function toIsoDate(text: string, pattern: string): string | undefined {
  // Data often hold "20261224". Read like this, nobody's "24122026" is a date.
  const spaced = text.trim().replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3');
  const match = /^(\d+)([./-])\s*(\d+)\2\s*(\d+)$/.exec(spaced);
  if (!match) return undefined;
  const [, first, separator, ...rest] = match;
  // Between points the day always comes first.
  const letters = first.length === 4 ? 'YMD' : separator === '.' ? 'DMY' : pattern.replace(/(.)\1*[^DMY]*/g, '$1');
  const parts = Object.fromEntries([first, ...rest].map((run, index) => [letters[index], run]));
  const century = parts.Y?.length === 2 ? (Number(parts.Y) < 30 ? '20' : '19') : '';
  const iso = [century + parts.Y, parts.M?.padStart(2, '0'), parts.D?.padStart(2, '0')].join('-');
  const date = new Date(`${iso}T00:00Z`);
  return /^\d{4}-\d\d-\d\d$/.test(iso) && date.toJSON()?.startsWith(iso) ? iso : undefined;
}

const POINT_GROUPS = /^-?[1-9]\d{0,2}(\.\d{3})+(,\d*)?$/;
const COMMA_GROUPS = /^-?[1-9]\d{0,2}([,'’]\d{3})+(\.\d*)?$/;

const decimalSign = (locale: string) => (1.5).toLocaleString(locale)[1];

function toPlainNumber(typed: string, locale: string): string {
  const text = typed.replace(/[\s€]|EUR/g, '');
  const [own, other] = decimalSign(locale) === ',' ? [POINT_GROUPS, COMMA_GROUPS] : [COMMA_GROUPS, POINT_GROUPS];
  const signs = text.match(/[.,'’]/g) ?? [];
  const isGrouped = own.test(text) || (signs.length > 1 && other.test(text));
  const plain = (isGrouped ? text.replaceAll(signs[0] ?? '', '') : text).replace(',', '.');
  return /^-?(\d+\.?\d*|\.\d+)$/.test(plain) ? plain : typed;
}

export const isNumberOrDate = (input: Element) => input.hasAttribute('xfaEntry');

/** What the form's data and scripts get for a text in this input. What is no number or date stays as it is. */
export function dataValue(input: Element, text: string): string {
  if (!isNumberOrDate(input)) return text;
  if (input.getAttribute('xfaEntry') === 'number') return toPlainNumber(text, localeOf(input));
  const iso = toIsoDate(text, shownDatePattern(input));
  return iso ? formatIsoDate(iso, datePattern(input.getAttribute('xfaDataPicture')) ?? 'YYYY-MM-DD') : text;
}

/** What people read in this input for a value of the data. */
export function shownValue(input: Element, value: string): string {
  if (!isNumberOrDate(input)) return value;
  if (input.getAttribute('xfaEntry') === 'date') {
    const iso = toIsoDate(value, datePattern(input.getAttribute('xfaDataPicture')) ?? 'YYYY-MM-DD');
    return iso ? formatIsoDate(iso, shownDatePattern(input)) : value;
  }
  const shown = /^-?\d*\.\d+$/.test(value) ? value.replace('.', decimalSign(localeOf(input))) : value;
  // A form that names no country shows its numbers as they are, unless people would misread them.
  return input.hasAttribute('xfaLocale') || dataValue(input, value) !== value ? shown : value;
}
