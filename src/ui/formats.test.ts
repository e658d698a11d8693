/*
 * Pins the exact German texts that the formatters give for dates, byte sizes, counts and
 * percentages, including input that holds no date.
 */
import { expect, test } from 'vitest';
import * as formats from './formats.ts';

/**
 * Months count from 0, and the parts are local time, so the expected texts don't depend on the
 * time zone.
 */
const NEW_YEAR = new Date(2026, 0, 1, 14, 5, 9);

test('dates and times, from a date or from milliseconds', () => {
  expect(formats.formatDate(NEW_YEAR)).toBe('01.01.2026, 14:05');
  expect(formats.formatDate(NEW_YEAR, false)).toBe('01.01.2026');
  expect(formats.formatMediumDate(NEW_YEAR)).toBe('01.01.2026');
  expect(formats.formatDateTime(NEW_YEAR.getTime())).toBe('01.01.2026, 14:05');
  expect(formats.formatDateTimeLong(NEW_YEAR)).toBe('1. Januar 2026 um 14:05:09');
  expect(formats.formatTime(NEW_YEAR.getTime())).toBe('14:05:09');
});

test.each([null, undefined, new Date('kein Datum'), Number.NaN])('no date from %s gives no text', (none) => {
  expect(formats.formatDate(none)).toBe('');
});

// Units step by 1024: 1536 / 1024 gives 1,5 KB, and 2.25 GB rounds up to one decimal.
test.each([
  [1023, '1023 Byte'],
  [1536, '1,5 KB'],
  [1024 ** 2, '1 MB'],
  [2.25 * 1024 ** 3, '2,3 GB'],
])('%i bytes are %s', (bytes, text) => {
  expect(formats.formatByteSize(bytes)).toBe(text);
});

test('counts and percentages', () => {
  expect(formats.pluralCount(1, 'Seite', 'Seiten')).toBe('1 Seite');
  expect(formats.pluralCount(0, 'Seite', 'Seiten')).toBe('0 Seiten');
  expect(formats.PERCENT_FORMAT.format(1.25)).toBe('125\u00a0%');
});
