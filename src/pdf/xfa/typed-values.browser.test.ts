/*
 * Checks how text typed into an input becomes a value for the form's data, and how such a value is
 * written back for people to read. The first two tests build bare inputs with the attributes that
 * the reading and writing functions look at, so they need no PDF; the last one opens a form to see
 * that the engine sets such attributes itself. `shownValue` remembers for an element what it has
 * written and `dataValue` looks there first, so the order of calls on one element decides the
 * outcome.
 */
import { expect, test } from 'vitest';
import { openRenderDocument } from '../render-document.ts';
import { dataValue, shownValue } from './typed-values.ts';
import { makeXfaForm, xfaField, xfaWith } from './xfa-fixture.ts';
import { xfaInputs } from './xfa-inputs.ts';

function input(xfaEntry: string, xfaLocale?: string, xfaPicture?: string): Element {
  const element = document.createElement('input');
  // A missing argument must leave its attribute out altogether, because the tested code asks with
  // `hasAttribute`. Without a locale 2.5 stays "2.5"; an empty `xfaLocale` would already turn it
  // into "2,5".
  for (const [name, value] of Object.entries({ xfaEntry, xfaLocale, xfaPicture }))
    if (value) element.setAttribute(name, value);
  return element;
}

test.each([
  [input('number'), '2.000', '2000', '2000'],
  [input('number'), '2.5', '2.5', '2.5'],
  [input('number'), '1,234', '1.234', '1,234'],
  [input('number', 'de_DE'), '1.234,50 €', '1234.50', '1234,50'],
  [input('number', 'de_DE'), '0.125', '0.125', '0,125'],
  [input('number', 'de_DE'), '1,234.50', '1234.50', '1234,50'],
  [input('number', 'en_US'), '2.000', '2.000', '2.000'],
  [input('number', 'en_US'), '2,000', '2000', '2000'],
  [input('number', 'de_DE', 'num(en_US){zzz,zz9.999}'), '2.000', '2.000', '2.000'],
  [input('number'), 'ca. 5', 'ca. 5', 'ca. 5'],
  [input('date'), '24.12.2026', '2026-12-24', '24.12.2026'],
  [input('date'), '20261224', '2026-12-24', '24.12.2026'],
  [input('date'), '4.5.68', '1968-05-04', '04.05.1968'],
  [input('date'), '31.02.2026', '31.02.2026', '31.02.2026'],
  [input('date'), 'nächste Woche', 'nächste Woche', 'nächste Woche'],
  [input('date', 'en_US'), '12/24/2026', '2026-12-24', '12/24/2026'],
  [input('date', 'de_DE', 'date{YYYY-MM-DD}'), '24.12.2026', '2026-12-24', '2026-12-24'],
  [input('date', 'de_DE', 'date{D. MMMM YYYY}'), '24.12.2026', '2026-12-24', '24. Dezember 2026'],
  [input('date', 'de_DE', 'date{EEEE, D. MMMM YYYY}'), '3. März 2026', '2026-03-03', 'Dienstag, 3. März 2026'],
  [input('date', 'de_DE', 'date.short{}'), '24.12.2026', '2026-12-24', '24.12.26'],
  [input('date', 'de_DE', 'time{HH:MM}'), '8:05', '08:05:00', '08:05'],
  [input('date', 'de_DE', 'time{HH:MM}'), 'Termin', 'Termin', 'Termin'],
  [input('number', 'de_DE', 'num{zz,zz9.99}'), '1234,5', '1234.5', '1.234,50'],
  [input('number', 'de_DE', 'num{z.zz9,99 €}'), '-1.234,50 €', '-1234.50', '-1.234,50 €'],
  [input('number', 'en_US', 'num{$zz,zz9.99}'), '1,234.5', '1234.5', '$1,234.50'],
  [input('number', 'de_DE', 'num{(zz9.99)}'), '-5', '-5', '(5,00)'],
  [input('number', 'de_DE', 'num{zz9%}'), '19 %', '0.19', '19%'],
  [input('text', 'de_DE', 'text{AA99 9999}'), 'DE02 1234', 'DE021234', 'DE02 1234'],
  [input('text', 'de_DE', 'text{AA99 9999}'), 'DE02', 'DE02', 'DE02'],
])('an XFA form reads and shows what is typed as it is meant: %o %s', (element, typed, value, shown) => {
  // Reading comes first, while nothing is remembered for the element. The other way round, a row
  // whose typed and shown texts agree, such as "1,234", would get its value from memory without
  // being parsed.
  expect([dataValue(element, typed), shownValue(element, value)]).toEqual([value, shown]);
});

test('an amount keeps the digits that its field does not show', () => {
  const amount = input('number', 'de_DE', 'num{zz9.99}');
  // 10.129 is shown with two decimals as "10,13", and that same text then yields the remembered
  // 10.129.
  expect([shownValue(amount, '10.129'), dataValue(amount, '10,13')]).toEqual(['10,13', '10.129']);
  // A different text drops the memory, so "10,13" after "10,1" is a new amount, 10.13.
  expect([dataValue(amount, '10,1'), dataValue(amount, '10,13')]).toEqual(['10.1', '10.13']);
});

test('the engine tells how numbers and dates are written in an XFA form', async () => {
  const date = '<format><picture>date{DD.MM.YY}</picture></format><bind><picture>date{YYYYMMDD}</picture></bind>';
  const form = xfaWith(xfaField('zahl', '', '<numericEdit/>') + xfaField('tag', date, '<dateTimeEdit/>'));
  // `$&` puts the matched attribute back, so the subform keeps its name and gains a locale that
  // its fields inherit.
  const doc = await openRenderDocument(await makeXfaForm(form.replace('name="person"', '$& locale="de_AT"')));
  const [, text, number, day] = xfaInputs(doc).map(({ attributes }) => attributes!);
  expect(text.xfaEntry).toBeUndefined();
  expect(number).toMatchObject({ xfaEntry: 'number', xfaLocale: 'de_AT' });
  expect(day).toMatchObject({ xfaEntry: 'date', xfaPicture: 'date{DD.MM.YY}', xfaDataPicture: 'date{YYYYMMDD}' });
  await doc.loadingTask.destroy();
});
