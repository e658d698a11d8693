import { PDFBool } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { hasJudge, runJudge } from '../../../scripts/judges/judge.ts';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { dictAt, entryAt, flagAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { setActionScript } from '../fields/field-scripts.ts';
import { onStateOf } from '../fields/field-value.ts';
import { fieldNamed, foreignForm, formula, makeForm } from '../fields/fields-fixture.ts';
import { acroFormOf, setFlag } from '../fields/form-fields.ts';
import { clearForm } from '../fields/whole-form.ts';
import { unfitEntries } from '../rules/entry-checks.ts';
import { collectFieldValues } from './field-values.ts';
import { fillForm } from './fill-form.ts';
import type { FormValue } from './form-values.ts';
import { parseFormData } from './parse-form-data.ts';
import { writeFormData } from './write-form-data.ts';

const values = (record: Record<string, FormValue>) => new Map(Object.entries(record));
const parse = (text: string) => parseFormData(new TextEncoder().encode(text));

async function filledForm() {
  const doc = await loadPdf(await foreignForm());
  await fillForm(doc, values({ 'Adresse.Ort': 'Köln (Süd) <&>\r5 €', Art: 'Ja', Haken: 'Ja', Land: 'Deutschland' }));
  return doc;
}

test.each(['xfdf', 'fdf', 'xml', 'json'] as const)('%s brings a cleared form back', async (format) => {
  const doc = await filledForm();
  const file = writeFormData(doc, format, 'Antrag.pdf');
  await clearForm(doc);
  expect(await fillForm(doc, parse(file))).toEqual({ set: 4, unknown: [], skipped: [] });
  expect(collectFieldValues(doc)).toEqual(
    values({ 'Adresse.Ort': 'Köln (Süd) <&>\r5 €', Art: 'Ja', Haken: true, Land: ['DE'] }),
  );
  expect(fieldNamed(doc, 'Haken').dict.get(pdfName('AS'))).toBe(pdfName('Ja'));
});

test.each(['xfdf', 'fdf', 'xml', 'json'] as const)('%s takes a choice and a tick back', async (format) => {
  const empty = await loadPdf(await foreignForm());
  await clearForm(empty);
  const doc = await filledForm();
  await fillForm(doc, parse(writeFormData(empty, format, 'Antrag.pdf')));
  // A group of options keeps its choice: files of other programs are empty there for "not said".
  expect(collectFieldValues(doc)).toEqual(values({ 'Adresse.Ort': '', Art: 'Ja', Haken: false, Land: [] }));
});

test('a choice that is stored without a drawing goes out and comes back, whatever the options are called', async () => {
  const doc = await loadPdf(await foreignForm());
  const { dict, widgets } = fieldNamed(doc, 'Art');
  for (const [index, widget] of widgets.entries()) {
    widget.delete(pdfName('AP'));
    widget.set(pdfName('AS'), pdfName(index === 0 ? '1' : 'Off'));
  }
  dict.set(pdfName('V'), pdfName('1'));
  const file = writeFormData(doc, 'xfdf', 'Antrag.pdf');
  expect((await fillForm(doc, parse(file))).skipped).toEqual([]);
  expect(writeFormData(doc, 'xfdf', 'Antrag.pdf')).toBe(file);
  expect(widgets.map((widget) => widget.get(pdfName('AS')))).toEqual([pdfName('1'), pdfName('Off')]);
  expect(new Set(widgets.map(onStateOf)).size).toBe(2);
});

test('odd names survive XML, and numbered ones keep their order in JSON', async () => {
  const names = ['Wert_µg', '10', '2'];
  const doc = await loadPdf(await makeForm(names.map((name) => ({ name, value: 'a' }))));
  expect([...parse(writeFormData(doc, 'xml', '')).keys()]).toEqual(names);
  expect(writeFormData(doc, 'json', '')).toBe('{\n  "Wert_µg": "a",\n  "10": "a",\n  "2": "a"\n}');
});

test('numbers and dates in groups go into the cells of their field', async () => {
  const doc = await loadPdf(
    await makeForm(['iban', 'kontonummer', 'geburtstag', 'preis', 'betrag'].map((name) => ({ name }))),
  );
  for (const [name, length] of Object.entries({ iban: 22, kontonummer: 20, geburtstag: 8, preis: 3, betrag: 7 })) {
    const { dict } = fieldNamed(doc, name);
    dict.set(pdfName('MaxLen'), doc.context.obj(length));
  }
  const iban = 'DE02 1203 0000 0000 2020 51';
  // The country is printed in front of twenty cells.
  setFlag(fieldNamed(doc, 'geburtstag'), 'comb', true);
  const given = { iban, kontonummer: iban, geburtstag: '1.2.1990', preis: '1.50', betrag: '1.312,07' };
  expect((await fillForm(doc, values(given))).skipped).toEqual(['preis']);
  expect(collectFieldValues(doc)).toEqual(
    values({
      iban: 'DE02120300000000202051',
      kontonummer: '02120300000000202051',
      geburtstag: '01021990',
      preis: '',
      betrag: '1312,07',
    }),
  );
});

test('dates as databases and tables write them are put the way the field asks for', async () => {
  const form = await makeForm([
    { name: 'am', kind: 'date' },
    { name: 'geboren', kind: 'date' },
    { name: 'zellen' },
    { name: 'aktenzeichen' },
    { name: 'iso', kind: 'date' },
  ]);
  const doc = await loadPdf(form);
  fieldNamed(doc, 'zellen').dict.set(pdfName('MaxLen'), doc.context.obj(8));
  setActionScript(fieldNamed(doc, 'iso').dict, 'F', 'AFDate_FormatEx("yyyy-mm-dd");');
  const given = values({
    am: '2026-02-03 00:00:00',
    geboren: '1.2.1990',
    zellen: '2026-02-03',
    aktenzeichen: '2026-02-03',
    iso: '2026-02-03',
  });
  expect(unfitEntries(doc)(given)).toEqual([]);
  await fillForm(doc, given);
  expect([...collectFieldValues(doc).values()]).toEqual([
    '03.02.2026',
    '01.02.1990',
    '03022026',
    '2026-02-03',
    '2026-02-03',
  ]);
});

test('values that do not fit are skipped, the rest is written and calculated', async () => {
  const doc = await loadPdf(
    await makeForm([
      { name: 'kurz', value: 'alt' },
      { name: 'wahl', kind: 'dropdown', options: ['A'] },
      { name: 'menge' },
      { name: 'summe', rules: formula('menge * 2') },
    ]),
  );
  const short = fieldNamed(doc, 'kurz').dict;
  short.set(pdfName('MaxLen'), doc.context.obj(3));
  const look = short.get(pdfName('AP'));
  const result = await fillForm(doc, values({ kurz: 'zu lang', wahl: 'B', fremd: 'x', menge: 21 }));
  expect(result).toEqual({ set: 1, unknown: ['fremd'], skipped: ['kurz', 'wahl'] });
  expect(collectFieldValues(doc)).toEqual(values({ kurz: 'alt', wahl: [], menge: '21', summe: '42' }));
  expect(short.get(pdfName('AP'))).toBe(look);
});

test.each([
  [false, ['/Off', '/1', '/Off']],
  [true, ['/Off', '/1', '/1']],
])('of options that share a value one is chosen, and all of them only in unison: %s', async (unison, states) => {
  const options = ['0', '1', '2'].map((one) => ({ name: 'Beitrag', kind: 'radio' as const, options: [one] }));
  const doc = await loadPdf(await makeForm(options));
  const field = fieldNamed(doc, 'Beitrag');
  setFlag(field, 'unison', unison);
  dictAt(field.widgets[2], 'AP')!.set(pdfName('N'), entryAt(dictAt(field.widgets[1], 'AP'), 'N')!);
  await fillForm(doc, values({ Beitrag: '1' }));
  expect(field.widgets.map((widget) => `${entryAt(widget, 'AS')}`)).toEqual(states);
});

test.skipIf(!hasJudge('pdftk')).each(['xfdf', 'fdf'] as const)('pdftk fills a form from our %s', async (format) => {
  const doc = await loadPdf(await makeForm([{ name: 'Adresse.Ort' }, { name: 'Haken', kind: 'checkbox' }]));
  const files = { 'in.pdf': await savePdf(doc), data: '' };
  await fillForm(doc, values({ 'Adresse.Ort': 'Köln', Haken: true }));
  files.data = writeFormData(doc, format, 'in.pdf');
  const verdict = await runJudge('pdftk', ['in.pdf', 'fill_form', 'data', 'output', 'out.pdf'], files);
  expect(collectFieldValues(await loadPdf(verdict.files['out.pdf']))).toEqual(collectFieldValues(doc));
});

test('a form that left its drawing to readers shows numbers in their format and no tick that nobody set', async () => {
  const doc = await loadPdf(
    await makeForm([
      { name: 'preis', kind: 'number' },
      { name: 'agb', kind: 'checkbox' },
    ]),
  );
  const box = fieldNamed(doc, 'agb').dict;
  box.delete(pdfName('AS'));
  const form = acroFormOf(doc)!;
  form.set(pdfName('NeedAppearances'), PDFBool.True);
  await fillForm(doc, values({ preis: '1000' }));
  expect([flagAt(form, 'NeedAppearances'), box.get(pdfName('AS'))]).toEqual([false, pdfName('Off')]);
  expect(await popplerText(await savePdf(doc))).toContain('1.000,00');
});

test('data that call a field as people read it fill the field that an office program named in bytes', async () => {
  const doc = await loadPdf(await makeForm([{ name: 'Stra#C3#9Fe' }]));
  expect(await fillForm(doc, values({ Straße: 'Weg 1' }))).toEqual({ set: 1, unknown: [], skipped: [] });
  expect(collectFieldValues(doc)).toEqual(values({ 'Stra#C3#9Fe': 'Weg 1' }));
});
