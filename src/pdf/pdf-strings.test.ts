/*
 * Feeds literal dates, strings, colours and TeX names to small converters and compares the
 * results, without opening a document.
 */
import { PDFHexString, PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { colorArrayToRgb, hexToRgb, rgbBytesToHex, rgbToHex } from './geometry/colors.ts';
import { decodePdfText, escapePdfString, parsePdfDate, pdfDate, pdfText } from './pdf-strings.ts';
import { readableName, readEncodedTwice } from './tex-strings.ts';

// A zone offset is taken off again: 12:00 at +01'00' is 11:00 in UTC, and at -0330 it is 15:30. A
// text with neither "D:" nor eight digits in front is no date, and month 00 is refused.
test.each([
  ['D:2024', '2024-01-01T00:00:00.000Z'],
  ['D:20240315142030Z', '2024-03-15T14:20:30.000Z'],
  ["D:20240101120000+01'00'", '2024-01-01T11:00:00.000Z'],
  ['D:20240101120000-0330', '2024-01-01T15:30:00.000Z'],
  ["20180611180829+00'00'", '2018-06-11T18:08:29.000Z'],
  ['2024-01-01', undefined],
  ['D:00000000000000Z', undefined],
])('the date %s', (text, expected) => {
  expect(parsePdfDate(text)?.toISOString()).toBe(expected);
});

// The moment 1.7e12 is a whole second; a PDF date holds no milliseconds, so another moment
// wouldn't come back equal.
test('texts and dates come back as they were written', () => {
  const text = 'Straße (hinten) \\ Łódź 😀';
  expect(decodePdfText(pdfText(text))).toBe(text);
  expect(PDFString.of(escapePdfString('a(b\\c')).decodeText()).toBe('a(b\\c');
  expect(decodePdfText(PDFHexString.of('48 61'))).toBe('Ha');
  expect(decodePdfText(PDFName.of('Ha'))).toBe('');
  expect(parsePdfDate(decodePdfText(pdfDate(new Date(1.7e12))))).toEqual(new Date(1.7e12));
});

// Bytes are divided by 255: 0x31 is 49, which gives 0.19216. Unreadable text becomes black, while
// arrays of an unsupported length give null.
test('colours are always numbers from 0 to 1', () => {
  expect(hexToRgb('#3155E7').map((part) => Number(part.toFixed(5)))).toEqual([0.19216, 0.33333, 0.90588]);
  for (const text of ['', '#12', 'rot', '#12345g']) expect(hexToRgb(text)).toEqual([0, 0, 0]);
  expect(rgbToHex(hexToRgb('b8243c'))).toBe('#b8243c');
  expect(rgbBytesToHex([1, 2])).toBeNull();
  expect(rgbBytesToHex(new Uint8ClampedArray([255, 0, 16]))).toBe('#ff0010');
  expect([[0.5], [0, 0.5, 1], [0, 0, 0, 1], [], undefined].map(colorArrayToRgb)).toEqual([
    [0.5, 0.5, 0.5],
    [0, 0.5, 1],
    null,
    null,
    null,
  ]);
});

// `String.raw` keeps each backslash as a character of the name. Octal escapes are read only after
// the leading \376\377, so `a\000b` stays.
test('the name of a TeX option reads as its text, any other as it is', () => {
  const names = [String.raw`\376\377\000v\000e\000g`, 'größer', String.raw`a\000b`];
  expect(names.map(readableName)).toEqual(['veg', 'größer', String.raw`a\000b`]);
});

test.each([
  ['FEFFFEFF000064000065', 'de'],
  ['FEFFFEFF00004B00F600006C00006E', 'Köln'],
  ['FEFFFEFF01004100F3000064017A', 'Łódź'],
  ['FEFF0064', undefined],
])('the preset entry of a TeX list, encoded twice: %s', (stored, text) => {
  expect(readEncodedTwice(PDFHexString.of(stored).asBytes())).toBe(text);
});
