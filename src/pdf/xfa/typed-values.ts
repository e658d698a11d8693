/**
 * Numbers, dates and the like in the inputs of an XFA form: people write "2.000" and "24.12.2026", its data hold "2000" and
 * "2026-12-24". The engine's worker notes on each input of this kind which country and which pictures it has.
 */

import { decimalSign, plainText, readPicture, withMonthNumbers, writePicture } from './pictures.ts';

export const DATE_TOKENS = /YYYY|YY|MM|M|DD|D/g;

/** `iso` as in "2026-12-24". */
export function formatIsoDate(iso: string, pattern: string): string {
  const [year, month, day] = iso.split('-');
  const parts = { YYYY: year, YY: year.slice(-2), MM: month, M: Number(month), DD: day, D: Number(day) };
  return pattern.replace(DATE_TOKENS, (token) => String(parts[token as keyof typeof parts]));
}

/** "date{DD.MM.YYYY}", "date(de_DE){DD.MM.YYYY}" or only "DD.MM.YYYY". Undefined for what also holds names or times. */
function datePattern(picture: string | null): string | undefined {
  const { kind, pattern = '' } = readPicture(picture, 'date') ?? {};
  return kind === 'date' && /^[DMY](?!.*MMM)[DMY./ -]+$/.test(pattern) ? pattern : undefined;
}

/** A text field may show a number or a date too. */
const pictureOf = (input: Element) =>
  readPicture(input.getAttribute('xfaPicture'), input.getAttribute('xfaEntry')!.replace('number', 'num'));

function localeOf(input: Element): string {
  const tag = (pictureOf(input)?.locale ?? input.getAttribute('xfaLocale') ?? '').replace('_', '-');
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

function toPlainNumber(typed: string, locale: string): string {
  const text = typed.replace(/[\s€]|EUR/g, '');
  const [own, other] = decimalSign(locale) === ',' ? [POINT_GROUPS, COMMA_GROUPS] : [COMMA_GROUPS, POINT_GROUPS];
  const signs = text.match(/[.,'’]/g) ?? [];
  const isGrouped = own.test(text) || (signs.length > 1 && other.test(text));
  const plain = (isGrouped ? text.replaceAll(signs[0] ?? '', '') : text).replace(',', '.');
  if (/^-?[\d.]+%$/.test(plain)) return String(Number((Number(plain.slice(0, -1)) / 100).toPrecision(12)));
  return /^-?(\d+\.?\d*|\.\d+)$/.test(plain) ? plain : typed;
}

/** What the shown text stands for, which may say more: 1.005 shown as "1,01", or the value of a list's entry. */
const meanings = new WeakMap<Element, { shown: string; value: string }>();

export const isWrittenOtherwise = (input: Element) => input.hasAttribute('xfaEntry');

/** The texts of a list in which people can also write, with their values. */
export const choicesOf = (input: Element) => JSON.parse(input.getAttribute('xfaChoices') ?? '[]') as [string, string][];

function readEntry(input: Element, text: string): string {
  const kind = input.getAttribute('xfaEntry');
  if (kind === 'choice') return choicesOf(input).find(([shown]) => shown === text)?.[1] ?? text;
  const picture = pictureOf(input);
  if (kind === 'number') return toPlainNumber(text, localeOf(input));
  if (picture?.kind === 'text') return plainText(text, picture);
  if (picture?.kind === 'num') return toPlainNumber(text, localeOf(input));
  if (picture?.kind === 'time')
    return text.replace(/^\s*(\d?\d):(\d\d)\s*$/, (_, hour, minute) => `${hour.padStart(2, '0')}:${minute}:00`);
  const iso = toIsoDate(withMonthNumbers(text.trim(), localeOf(input)), shownDatePattern(input));
  return iso ? formatIsoDate(iso, datePattern(input.getAttribute('xfaDataPicture')) ?? 'YYYY-MM-DD') : text;
}

/** What is no number or date stays as it is. */
export const typedValue = (input: Element, text: string) => (isWrittenOtherwise(input) ? readEntry(input, text) : text);

/** What the form's data and scripts get for the text that stands in this input. */
export function dataValue(input: Element, text: string): string {
  const known = meanings.get(input);
  if (known?.shown === text) return known.value;
  meanings.delete(input);
  return typedValue(input, text);
}

function writeEntry(input: Element, value: string): string {
  const kind = input.getAttribute('xfaEntry');
  if (kind === 'choice') return choicesOf(input).find(([, own]) => own === value)?.[0] ?? value;
  const picture = pictureOf(input);
  const iso =
    kind === 'date' || picture?.kind === 'date'
      ? toIsoDate(value, datePattern(input.getAttribute('xfaDataPicture')) ?? 'YYYY-MM-DD')
      : undefined;
  const written = picture && value && writePicture(iso ?? value, picture, localeOf(input));
  if (written) return written;
  if (kind !== 'number') return iso ? formatIsoDate(iso, shownDatePattern(input)) : value;
  const shown = /^-?\d*\.\d+$/.test(value) ? value.replace('.', decimalSign(localeOf(input))) : value;
  // A form that names no country shows its numbers as they are, unless people would misread them.
  return input.hasAttribute('xfaLocale') || readEntry(input, value) !== value ? shown : value;
}

/** What people read in this input for a value of the data. */
export function shownValue(input: Element, value: string): string {
  if (!isWrittenOtherwise(input)) return value;
  const shown = writeEntry(input, value);
  meanings.set(input, { shown, value });
  return shown;
}
