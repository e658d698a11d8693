/*
 * Checks formulas as text, tree, script and result, and the reading and showing of the numbers
 * that go into them. The formula cases parse a text and then write, evaluate or list its fields,
 * so parser and writer are tested against each other. The number cases tell a stored value from a
 * typed one, since the same text can mean different amounts. The last test covers the dialog's
 * draft, which turns rules into editable text and back.
 */
import { expect, test } from 'vitest';
import {
  escapeFieldName,
  evaluateFormula,
  formulaFieldNames,
  formulaToScript,
  formulaToText,
  parseFormula,
} from './formula.ts';
import { numberToValue, parseNumberFormat, parseNumberText, shownValue, typedToValue } from './numbers.ts';
import { appendToFormula, draftToRules, formulaProblem, rulesToDraft } from './rules-draft.ts';

// The fields hold a = 10, b = 3 and c = 2. Needless brackets vanish, but those in a - (b - c) must
// stay: it gives 9, without them 5.
test.each([
  ['(a-b)-c', 'a - b - c', 5],
  ['a-(b-c)', 'a - (b - c)', 9],
  ['a*(b+c)', 'a * (b + c)', 50],
  ['a+b*c', 'a + b * c', 16],
  ['a/c/c', 'a / c / c', 2.5],
  ['-(a + b) * 2', '-(a + b) * 2', -26],
  ['2,5*-c', '2.5 * -c', -5],
  ['0,0000001 * a', '0.0000001 * a', 0.000001],
])('%s is written as %s and gives %d', (text, written, result) => {
  const formula = parseFormula(text);
  expect(formulaToText(formula)).toBe(written);
  expect(evaluateFormula(formula, (name) => ({ a: 10, b: 3, c: 2 })[name]!)).toBeCloseTo(result, 10);
});

// "12" and "1,5" would be read as numbers without a backslash, while "3a" and "1.5.2" are names as
// they stand.
test.each(['3a', '1.5.2', 'Preis netto', 'a[0].b*/', 'Größe', '12', '1 a', '1,5'])(
  'a field may be called %s',
  (name) => {
    expect([...formulaFieldNames(parseFormula(`2 * ${escapeFieldName(name)}`))]).toEqual([name]);
  },
);

// The last column is the offset of the fault. For a formula that breaks off it is the length of
// the text, as with "a +" and 3.
test.each([
  ['  ', 'Die Formel ist leer.', 0],
  ['a\\', 'Nach „\\“ fehlt ein Zeichen.', 1],
  ['a $ b', '„$“ ist in einer Formel nicht erlaubt.', 2],
  ['a +', 'Die Formel ist unvollständig.', 3],
  ['(a + b', 'Die Formel ist unvollständig.', 6],
  ['(a b)', 'Hier fehlt „)“.', 3],
  ['a 2,50', '„2.5“ steht an der falschen Stelle.', 2],
  ['+a', '„+“ steht an der falschen Stelle.', 0],
])('"%s" is refused: %s', (text, message, at) => {
  expect(() => parseFormula(text)).toThrow(expect.objectContaining({ message, at }));
});

// The backslash in the formula makes the quote part of the name, and the script has to escape it
// again.
test('a name can’t break out of its script', () => {
  expect(formulaToScript(parseFormula('-(a\\" + 1) * 2'))).toBe('-(AFMakeNumber(getField("a\\"").value) + 1) * 2');
});

/**
 * The second argument picks the separators: 0 gives 1,234.50, 1 gives 1234.50, 2 gives 1.234,50
 * and 3 gives 1234,50.
 */
const numberFormat = (sep: number, currency = '""') =>
  parseNumberFormat(`AFNumber_Format(2, ${sep}, 0, 0, ${currency}, false);`);
const PERCENT = parseNumberFormat('AFPercent_Format(1, 2);');

test.each([
  // text, format, as a stored value, as typed
  ['1.234,56 €', null, 1234.56, 1234.56],
  ['1.234', null, 1.234, 1234],
  ['1.234', numberFormat(0), 1.234, 1.234],
  ['1,234.50', numberFormat(0), 1.2345, 1234.5],
  ['0.125', null, 0.125, 0.125],
  ['1.234.567', null, 1234567, 1234567],
  ['12,5%', PERCENT, 12.5, 0.125],
  ['12 %', null, 12, 12],
  ['1,2,3', null, 0, 0],
  ['0x10', null, 0, 0],
  ['$1,234.50', numberFormat(0, '"$"'), 0, 1234.5],
  ['12,5 kg', numberFormat(2, "' kg'"), 0, 12.5],
  ["1'250.50", null, 0, 1250.5],
  ['CHF 12’480.–', numberFormat(2), 0, 12480],
  ['68.– Fr.', numberFormat(0, '"CHF "'), 0, 68],
  ["5'12", null, 0, 0],
])('reading %s', (text, format, stored, typed) => {
  expect([parseNumberText(text), parseNumberText(typedToValue(text, format))]).toEqual([stored, typed]);
});

test('a number in a field without a format is stored as people read it', () => {
  const formats = [null, numberFormat(2), numberFormat(0)];
  expect(formats.map((format) => typedToValue('1.180,25 €', format))).toEqual(['1180,25', '1180.25', '1180.25']);
});

// 0.475 and 30.075 lie slightly below their decimal value as binary fractions, so plain rounding
// would give 0,47 and 30,07. A result that rounds to zero loses its minus sign.
test.each([
  ['1234.5', numberFormat(0), '1,234.50'],
  ['1234.5', numberFormat(1), '1234.50'],
  ['-1234.5', numberFormat(2, '"\\u20ac"'), '-1.234,50€'],
  ['1234.5', numberFormat(3, "' kg'"), '1234,50 kg'],
  ['-0.001', numberFormat(0), '0.00'],
  ['0.125', PERCENT, '12,5%'],
  ['0.475', numberFormat(2), '0,48'],
  ['-30.075', numberFormat(2), '-30,08'],
  ['1e21', numberFormat(3), '1000000000000000000000,00'],
  ['k. A.', numberFormat(2), 'k. A.'],
  ['1.5', parseNumberFormat('AFDate_FormatEx("dd.mm.yyyy");'), '1.5'],
])('showing %s', (value, format, shown) => {
  expect(shownValue(value, format)).toBe(shown);
});

test('results lose the errors of binary fractions, and a division by zero gives nothing', () => {
  expect([0.1 + 0.2, 1 / 3, 1 / 0, -0].map(numberToValue)).toEqual(['0.3', '0.333333333333', '', '0']);
});

test('the dialog builds formulas, refuses what can’t work, and gives back the rules it started from', () => {
  expect(['', 'a ', 'a +'].map((start) => appendToFormula(start, 'b c'))).toEqual(['b\\ c', 'a * b\\ c', 'a + b\\ c']);
  expect(['a * 2', 'a + s', 'x + a + y'].map((text) => formulaProblem(text, 's', new Set(['a'])))).toEqual([
    undefined,
    'Ein Feld kann sich nicht aus sich selbst berechnen.',
    'Kein Feld heißt „x“, „y“.',
  ]);
  // Null, "Off" and a text that begins with "=" are the values a draft could mix up, so each must
  // survive the way there and back.
  for (const value of [null, 'Off', '=1']) {
    const rules = { check: { kind: 'range' as const, min: 1.234 }, showWhen: { field: 'a', value } };
    expect(draftToRules(rulesToDraft(rules))).toEqual(rules);
  }
  // A limit is read like a typed number, so "1.000" is a thousand and not one.
  expect(draftToRules({ ...rulesToDraft({}), check: 'range', max: '1.000' }).check).toEqual({
    kind: 'range',
    max: 1000,
  });
});
