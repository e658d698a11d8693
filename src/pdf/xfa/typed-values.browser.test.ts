import { expect, test } from 'vitest';
import { openRenderDocument } from '../render-document.ts';
import { dataValue, shownValue } from './typed-values.ts';
import { makeXfaForm, xfaField, xfaWith } from './xfa-fixture.ts';
import { xfaInputs } from './xfa-inputs.ts';

function input(xfaEntry: string, xfaLocale?: string, xfaPicture?: string): Element {
  const element = document.createElement('input');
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
  [input('date', 'de_DE', 'date{D. MMMM YYYY}'), '24.12.2026', '2026-12-24', '24.12.2026'],
])('an XFA form reads and shows what is typed as it is meant: %o %s', (element, typed, value, shown) => {
  expect([dataValue(element, typed), shownValue(element, value)]).toEqual([value, shown]);
});

test('the engine tells how numbers and dates are written in an XFA form', async () => {
  const date = '<format><picture>date{DD.MM.YY}</picture></format><bind><picture>date{YYYYMMDD}</picture></bind>';
  const form = xfaWith(xfaField('zahl', '', '<numericEdit/>') + xfaField('tag', date, '<dateTimeEdit/>'));
  const doc = await openRenderDocument(await makeXfaForm(form.replace('name="person"', '$& locale="de_AT"')));
  const [, text, number, day] = xfaInputs(doc).map(({ attributes }) => attributes!);
  expect(text.xfaEntry).toBeUndefined();
  expect(number).toMatchObject({ xfaEntry: 'number', xfaLocale: 'de_AT' });
  expect(day).toMatchObject({ xfaEntry: 'date', xfaPicture: 'date{DD.MM.YY}', xfaDataPicture: 'date{YYYYMMDD}' });
  await doc.loadingTask.destroy();
});
