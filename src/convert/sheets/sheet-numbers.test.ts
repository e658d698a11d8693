import { expect, test } from 'vitest';
import { formatSheetNumber, plainNumberText, serialDateText, serialTimeText } from './sheet-numbers.ts';

test.each([
  [1234.5, '#,##0.00', '1.234,50'],
  [0.125, '0.0%', '12,5 %'],
  [0.285, '0%', '29 %'],
  [-5, '#,##0;(#,##0)', '(5)'],
  [-5, '0.00', '-5,00'],
  [1234.5, '#,##0.00 [$€-407]', '1.234,50 €'],
  [1234.5, '#,##0.00\\ "€"', '1.234,50 €'],
  [1.005, '0.00', '1,01'],
  [999.995, '0.00', '1000,00'],
  [0.1 + 0.2, 'General', '0,3'],
  [2.5, '0.##', '2,5'],
  [1234.56, '#,##0.##', '1.234,56'],
  [2, '0.##', '2'],
  [1_234_000, '#,##0,', '1.234'],
  [12, '0" Stück"', '12 Stück'],
  [7, ';;;', ''],
  [1e21, '0', '1000000000000000000000'],
])('%d with the format %s is %s', (value, code, expected) => {
  expect(formatSheetNumber(value, code)).toBe(expected);
});

test('numbers without a format', () => {
  expect([12345, -0.5, 1 / 3, 1e-7].map(plainNumberText)).toEqual(['12345', '-0,5', '0,3333333333', '0,0000001']);
});

test('dates and times', () => {
  expect(serialDateText(45292, true)).toBe('01.01.2024');
  expect(serialDateText(45292.5, true)).toBe('01.01.2024 12:00');
  expect(serialTimeText(8.5 / 24, 'hh:mm')).toBe('08:30');
  expect(serialTimeText(1.5, '[h]:mm')).toBe('36:00');
  expect(serialTimeText(61 / 86_400, 'mm:ss')).toBe('01:01');
});
