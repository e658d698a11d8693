import { PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { appearanceStreamOf } from '../../pdf/annotations/annotation-look.ts';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { dictAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { onNameOf } from '../fields/field-value.ts';
import { makeForm } from '../fields/fields-fixture.ts';
import { allFields } from '../fields/form-fields.ts';
import { collectFieldValues } from './field-values.ts';
import { writeFormData } from './write-form-data.ts';

test('each kind of field gives its value, in the order of the form', async () => {
  const doc = await createPdf();
  const page = doc.addPage();
  const form = doc.getForm();
  const { context } = doc;

  form.createTextField('10').setText('Grüße (1)');
  form.createTextField('Leer').addToPage(page);
  const long = context.register(context.flateStream('Sehr lang'));
  form.createTextField('Lang').acroField.dict.set(context.obj('V'), long);
  for (const [name, ticked] of Object.entries({ Person: true, Offen: false })) {
    const box = form.createCheckBox(`${name}.Kasten`);
    box.addToPage(page);
    if (ticked) box.check();
  }
  // Boxes of one name with a state of their own each, as forms use them for "Ja" and "Nein".
  for (const [T, V] of Object.entries({ Wahl: 'Nein', Ohne: 'Off' })) {
    const Kids = ['Ja', 'Nein'].map((state) =>
      context.register(
        context.obj({ Type: 'Annot', Subtype: 'Widget', Rect: [0, 0, 9, 9], AP: { N: { [state]: {} } } }),
      ),
    );
    form.acroForm.addField(context.register(context.obj({ FT: 'Btn', T: PDFString.of(T), V, Kids })));
  }
  const list = form.createOptionList('Liste');
  list.setOptions(['A', 'B', 'C']);
  list.enableMultiselect();
  list.select(['A', 'C']);
  const radio = form.createRadioGroup('Optionen');
  for (const option of ['rot', 'grün']) radio.addOptionToPage(option, page);
  radio.select('grün');
  form.createRadioGroup('Nichts gewählt').addOptionToPage('x', page);
  form.createButton('Knopf').addToPage('Los', page);

  expect([...collectFieldValues(await loadPdf(await savePdf(doc)))]).toEqual([
    ['10', 'Grüße (1)'],
    ['Leer', ''],
    ['Lang', 'Sehr lang'],
    ['Person.Kasten', true],
    ['Offen.Kasten', false],
    ['Wahl', 'Nein'],
    ['Ohne', ''],
    ['Liste', ['A', 'C']],
    ['Optionen', 'grün'],
    ['Nichts gewählt', ''],
  ]);
});

test.each([
  ['as a text', PDFString.of('/Ja')],
  ['only in the drawing', pdfName('Off')],
])('what a script has ticked counts, also where it is stored %s', async (_, V) => {
  const doc = await loadPdf(
    await makeForm([
      { name: 'Post', kind: 'checkbox' },
      { name: 'Halter', kind: 'radio', options: ['Nein'] },
      { name: 'Halter', kind: 'radio', options: ['Ja'] },
    ]),
  );
  for (const { dict, widgets } of allFields(doc)) {
    dict.set(pdfName('V'), V);
    widgets.at(-1)!.set(pdfName('AS'), onNameOf(widgets.at(-1)!)!);
  }
  expect([...collectFieldValues(doc).values()]).toEqual([true, 'Ja']);
});

test.each([
  ['no state, so that the value is shown', undefined, [true, 'Ja']],
  ['an empty box, which is what people see', pdfName('Off'), [false, '']],
])('what a script has ticked only in the field counts as it is shown: %s', async (_, AS, answers) => {
  const doc = await loadPdf(
    await makeForm([
      { name: 'Post', kind: 'checkbox' },
      { name: 'Halter', kind: 'radio', options: ['Nein'] },
      { name: 'Halter', kind: 'radio', options: ['Ja'] },
    ]),
  );
  for (const { dict, widgets } of allFields(doc)) {
    dict.set(pdfName('V'), onNameOf(widgets.at(-1)!)!);
    for (const widget of widgets) {
      if (AS) widget.set(pdfName('AS'), AS);
      else widget.delete(pdfName('AS'));
    }
  }
  expect([...collectFieldValues(doc).values()]).toEqual(answers);
  const ticks = allFields(doc).flatMap(({ widgets }) => widgets.map((widget) => appearanceStreamOf(doc, widget)?.ref));
  const drawn = allFields(doc).flatMap(({ widgets }) =>
    widgets.map((widget) => dictAt(dictAt(widget, 'AP'), 'N')!.get(onNameOf(widget)!)),
  );
  expect(ticks.map((tick, index) => tick === drawn[index])).toEqual([answers[0], false, answers[0]]);
});

test('a CSV file has the numbers of a form with a decimal comma, and its headings as people read them', async () => {
  const form = await loadPdf(
    await makeForm([
      { name: 'Preis', kind: 'number', value: '4.5' },
      { name: 'Stra#C3#9Fe', value: '4.5' },
    ]),
  );
  expect(writeFormData(form, 'csv', '').trim().split('\r\n')).toEqual(['Preis;Straße', '4,5;4.5']);
  expect(writeFormData(form, 'json', '')).toContain('"Preis": "4.5",\n  "Stra#C3#9Fe"');
});

test('a document without a form stays without one', async () => {
  const doc = await createPdf();
  expect(collectFieldValues(doc).size).toBe(0);
  expect(doc.catalog.getAcroForm()).toBeUndefined();
});
