/** Whether a typed date exists, for fields that ask for one. */

import { withGermanDate } from '../fields/iso-date.ts';
import { unquoteJsString } from './script-strings.ts';

const DATE_SCRIPT = /AFDate_FormatEx\(\s*("[^"]*"|'[^']*')/;
const GERMAN_LETTERS: Record<string, string> = { d: 'T', m: 'M', y: 'J' };

/** What is wrong with a text, or null. An empty one always passes. */
export type DateCheck = (text: string) => string | null;

function formatOf(script = ''): string {
  const quoted = DATE_SCRIPT.exec(script)?.[1];
  return quoted ? unquoteJsString(quoted) : '';
}

const GERMAN_DATE = /^\s*(\d{1,2})\.\s?(\d{1,2})\.\s?(\d{4})\s*$/;

/**
 * Tables from databases write "2026-02-03", which a field that begins with the day would take for another date, and other
 * tables "3.2.2026" for a field that asks for "03.02.2026".
 */
export function dateForField(text: string, formatScript?: string): string {
  const format = formatOf(formatScript);
  if (!/^\W*d/.test(format)) return text;
  const date = withGermanDate(text);
  const [, day, month, year] = GERMAN_DATE.exec(date) ?? [];
  // A year of two digits would lose its century.
  if (!year || !/^\W*dd?\W+mm?\W+yyyy\W*$/.test(format)) return date;
  const digits: Record<string, string> = { d: day, m: month, y: year };
  return format.replace(/d+|m+|y+/g, (part) => String(Number(digits[part[0]])).padStart(part.length, '0'));
}

/** Only for days that are written in digits: the names of months differ from language to language. */
export function dateCheck(formatScript?: string): DateCheck | undefined {
  const format = formatOf(formatScript);
  const asked = format.match(/d+|m+|y+/g);
  if (asked?.length !== 3 || asked.some((part) => /[dm]{3}/.test(part))) return undefined;
  const message = `Bitte ein gültiges Datum eingeben (${format.replace(/[dmy]/g, (letter) => GERMAN_LETTERS[letter])}).`;
  return (text) => {
    if (!text.trim()) return null;
    // With points, people write the day first, whatever the field asks for.
    const order = /\d\.\s*\d/.test(text) && !format.includes('.') ? ['d', 'm', 'y'] : asked;
    const numbers = text.match(/\d+/g) ?? [];
    const [day, month, year] = ['d', 'm', 'y'].map((letter) =>
      Number(numbers[order.findIndex((part) => part[0] === letter)]),
    );
    // The day 0 of the next month is the last one of this month.
    const exists = month >= 1 && month <= 12 && day >= 1 && day <= new Date(Date.UTC(year, month, 0)).getUTCDate();
    return exists ? null : message;
  };
}
