/*
 * Pins down what the XML readers make of names, blanks, numbers, dates and missing elements. The
 * texts are parsed by the browser's own DOMParser, and for single values a helper wraps them in
 * one element that is handed to the reader.
 */
import { expect, test } from 'vitest';
import * as xml from './xml-readers.ts';

const parse = (text: string) => new DOMParser().parseFromString(text, 'application/xml');
const element = (text: string) => parse(`<a>${text}</a>`).documentElement;

test('elements are found by local name at any depth, whatever their prefix', () => {
  const doc = parse(
    `<r:Invoice xmlns:r="urn:r"><r:Tax><r:Total>1</r:Total></r:Tax>
     <Allowance xmlns="urn:b"><x><Tax><Code>S</Code></Tax></x><Code>direkt</Code></Allowance></r:Invoice>`,
  );
  expect(xml.readText(xml.findByPath(doc, 'Allowance/Tax/Code'))).toBe('S');
  // The first Tax in the document has no Code, and the search doesn't go back to try the second
  // one.
  expect(xml.findByPath(doc, 'Tax/Code')).toBeUndefined();
  // An empty step matches no element, and names are compared with their case.
  for (const path of ['', 'tax', 'Tax//Total']) expect(xml.findByPath(doc, path)).toBeUndefined();
  expect(xml.findByPath(undefined, 'Tax')).toBeUndefined();
  expect(xml.findDescendants(doc, 'Code')).toHaveLength(2);
  expect(xml.findChildren(xml.findByPath(doc, 'Allowance'), 'Code').map(xml.readText)).toEqual(['direkt']);
  expect([xml.findChildren(null, 'Code'), xml.findDescendants(undefined, 'Code')]).toEqual([[], []]);
});

test.each([
  ['  12 345\n EUR ', '12 345 EUR'],
  [' \n ', undefined],
  ['<b>12</b><b>50</b>', '1250'],
  ['\u00a0x\u2003y\ufeff', 'x y'],
])('the text of %j', (content, text) => {
  expect(xml.readText(element(content))).toBe(text);
});

// Number('') would be 0, so an empty element has to be caught before the conversion.
test.each([
  ['1.5', 1.5],
  ['-2', -2],
  ['1e3', 1000],
  ['0x10', 16],
  ['1,5', undefined],
  ['12 EUR', undefined],
  ['Infinity', undefined],
  ['', undefined],
])('the number %j', (content, value) => {
  expect(xml.readNumber(element(content))).toBe(value);
});

test('sums, dates, flags and periods', () => {
  expect(xml.sumAmounts([])).toBeUndefined();
  // An empty amount adds 0, but no elements at all give no sum.
  expect(xml.sumAmounts([element(''), element('10.00')])).toBe(10);
  const dates = ['20260301', '2026-03-01', '20260301T12', ''].map((text) => xml.readCiiDate(element(text)));
  expect(dates).toEqual(['2026-03-01', '2026-03-01', '2026-03-01', undefined]);
  expect(['TRUE', '1', 'yes'].map((text) => xml.readBoolean(element(text)))).toEqual([true, true, false]);
  // Written as a character reference, the carriage return survives the parser, which would turn a
  // literal one into a line feed.
  expect(xml.readMultilineText(element(' a&#13;\nb &#13;c '))).toBe('a\nb \nc');
  const cii = element('<StartDateTime><DateTimeString>20260301</DateTimeString></StartDateTime>');
  expect(xml.readCiiPeriod(cii)).toEqual({ start: '2026-03-01', end: undefined });
  // Unlike the CII period, this one keeps the date as it is written.
  expect(xml.readUblPeriod(element('<EndDate>20260301</EndDate>'))).toEqual({ start: undefined, end: '20260301' });
  expect([xml.readCiiPeriod(null), xml.readUblPeriod(undefined)]).toEqual([undefined, undefined]);
});
