/*
 * Pins down the German text that Excel format codes produce for numbers, texts, dates and times.
 * Tables pair a code, and for numbers a value, with the exact string expected, and each row goes
 * through a single function. The rows share no state, so one can be added or moved without
 * touching the others.
 */
import { expect, test } from 'vitest';
import {
  formatSheetNumber,
  formatSheetText,
  partialDateText,
  plainNumberText,
  serialDateText,
  serialTimeText,
  withFormatText,
} from './sheet-numbers.ts';

// Some rows guard a particular step. 1.005 is rounded from its decimal text, and 999.995 carries
// into a new digit. -99999 rounds up to 10.00, so its exponent rises to 5, while `##0.0E+0` moves
// in steps of three and leaves 12345 at E+3. A red section without a minus still gets one.
test.each([
  [1234.5, '#,##0.00', '1.234,50'],
  [0.125, '0.0%', '12,5 %'],
  [0.285, '0%', '29 %'],
  [-5, '#,##0;(#,##0)', '(5)'],
  [-5, '0.00', '-5,00'],
  [1234.5, '#,##0.00 [$€-407]', '1.234,50 €'],
  [1234.5, '#,##0.00\\ "€"', '1.234,50 €'],
  [1234.5, '_-* #,##0.00\\ _€_-;\\-* #,##0.00\\ _€_-', '1.234,50'],
  [1.005, '0.00', '1,01'],
  [999.995, '0.00', '1000,00'],
  [0.1 + 0.2, 'General', '0,3'],
  [5.25, 'General" kg"', '5,25 kg'],
  [2.5, '0.##', '2,5'],
  [1234.56, '#,##0.##', '1.234,56'],
  [2, '0.##', '2'],
  [1_234_000, '#,##0,', '1.234'],
  [1_234_000, '#,##0,"T€"', '1.234T€'],
  [12.5, '0.00" €/Std."', '12,50 €/Std.'],
  [1, '"Ja";"Ja";"Nein"', 'Ja'],
  [0, '"Ja";"Ja";"Nein"', 'Nein'],
  [0.5, '+0.0;-0.0;0', '+0,5'],
  [12, '0" Stück"', '12 Stück'],
  [12, '0\\ \\k\\g', '12 kg'],
  [12, '0.0 "kg"', '12,0 kg'],
  [21.5, '0.0\\ °\\C', '21,5 °C'],
  [1234, '$#,##0', '1.234 $'],
  [-1234, '\\£#,##0;[Red]\\-\\£#,##0', '-1.234 £'],
  [99.5, '"CHF" #,##0.00', 'CHF 99,50'],
  [99.5, '"CHF"\\ #,##0.00', 'CHF 99,50'],
  [7, ';;;', ''],
  [7, '""', ''],
  [0, '0;-0;"";@', ''],
  [-1234.5, '#,##0.00\\ "€";\\-#,##0.00\\ "€"', '-1.234,50 €'],
  [-1234.5, '#,##0.00_);\\(#,##0.00\\)', '(1.234,50)'],
  [-1234.5, '#,##0.00;[Red]#,##0.00', '-1.234,50'],
  [-1234.5, '#,##0.00 [$€-407];[Red]#,##0.00 [$€-407]', '-1.234,50 €'],
  [-5, '0;"-"0', '-5'],
  [-5, '0" kg; netto"', '-5 kg; netto'],
  [1067, '00000', '01067'],
  [0.0000123, '0.00E+00', '1,23E-05'],
  [-99999, '0.00E+00', '-1,00E+05'],
  [12345, '##0.0E+0', '12,3E+3'],
  [0, '0.00E+00', '0,00E+00'],
  [123456, '0000\\-00', '1234-56'],
  [4930123456, '000\\ 000\\-0000', '493 012-3456'],
  [123456789, '000-00-0000', '123-45-6789'],
  [830, '00":"00', '08:30'],
  [1_500_000, '[>=1000000]0.0,," Mio.";[>=1000]0.0," Tsd.";0', '1,5 Mio.'],
  [2500, '[>=1000000]0.0,," Mio.";[>=1000]0.0," Tsd.";0', '2,5 Tsd.'],
  [42, '[>=1000000]0.0,," Mio.";[>=1000]0.0," Tsd.";0', '42'],
  [1, '[=1]0" Tag";0" Tage"', '1 Tag'],
  [-3, '[Red][<0]-0.0;0.0', '-3,0'],
  [0, '[=0]"frei";0', 'frei'],
  [0, '_-* #,##0\\ "€"_-;-* #,##0\\ "€"_-;_-* "-"??\\ "€"_-;_-@_-', '- €'],
  [1e21, '0', '1000000000000000000000'],
])('%d with the format %s is %s', (value, code, expected) => {
  expect(formatSheetNumber(value, code)).toBe(expected);
});

test('numbers without a format', () => {
  // 1e-7 is the smallest size still written out; anything below it turns scientific.
  expect([12345, -0.5, 1 / 3, 1e-7].map(plainNumberText)).toEqual(['12345', '-0,5', '0,3333333333', '0,0000001']);
});

// An empty fourth section hides the text, and a code without "@" leaves it alone.
test.each([
  ['@', 'Öl'],
  [';;;', ''],
  ['@" kg"', 'Öl kg'],
  ['0;-0;0;_-@_-', 'Öl'],
  ['#,##0.00', 'Öl'],
])('text with the format %s', (code, expected) => {
  expect(formatSheetText('Öl', code)).toBe(expected);
});

// Texts are added only at the ends. With one between the fields, as in `[h]" Std. "mm" Min."`, the
// pattern fails and the time stays bare.
test.each([
  ['hh:mm" Uhr"', 'x Uhr'],
  ['"Stand: "dd.mm.yyyy', 'Stand: x'],
  ['[h]" Std. "mm" Min."', 'x'],
  ['[h]" h "mm', 'x'],
])('a date or time in the format %s is %s', (code, expected) => {
  expect(withFormatText('x', code)).toBe(expected);
});

test('dates and times', () => {
  // A whole serial shows no time even when one is asked for.
  expect(serialDateText(45292, true)).toBe('01.01.2024');
  expect(serialDateText(45292.5, true)).toBe('01.01.2024 12:00');
  expect(serialTimeText(8.5 / 24, 'hh:mm')).toBe('08:30');
  expect(serialTimeText(1.5, '[h]:mm')).toBe('36:00');
  expect(serialTimeText(61 / 86_400, 'mm:ss')).toBe('01:01');
});

// Serial 46084 is Tuesday, 3 March 2026. Undefined means that the code shows a whole date or a
// time without a weekday, which numberText then passes to serialDateText.
test.each([
  ['mmmm yyyy', 'März 2026'],
  ['[$-407]mmm\\ yy', 'Mär 26'],
  ['ddd', 'Di'],
  ['dddd\\,\\ dd.mm.', 'Dienstag, 03.03.'],
  ['"KW ab "d.m.', 'KW ab 3.3.'],
  ['ddd dd/mm/', 'Di 03.03.'],
  ['dd.mm.yyyy', undefined],
  ['mmm yyyy hh:mm', undefined],
])('a date with the format %s says %s', (code, expected) => {
  expect(partialDateText(46084, code)).toBe(expected);
});
