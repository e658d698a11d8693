import { degrees, PDFBool, type PDFDocument } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { expectQpdfAccepts, popplerPicture, popplerText, unpackedObjects } from '../../../scripts/judges/pdf-judges.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { loadPdf } from '../../pdf/document.ts';
import { pageFrame } from '../../pdf/drawing/page-placement.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { deleteEntries, dictAt, entryAt, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { fillForm } from '../exchange/fill-form.ts';
import { matchColumns } from '../mail-merge/merge-columns.ts';
import { readResponseFile, responsesTable } from '../responses/responses.ts';
import { actionFromInput, type FieldAction } from './button-actions.ts';
import { checkNewOption, createFields, type NewField } from './create-field.ts';
import { placeTexts, rectFromTexts } from './dialogs/field-place.ts';
import { listFields } from './field-info.ts';
import { readFieldProps, writeFieldProps } from './field-props.ts';
import { conditionChoices, FILL_PRESETS, presetIndex } from './field-tables.ts';
import { fieldValueText, onStateOf } from './field-value.ts';
import { fieldNamed, fill, foreignForm, formula, makeForm } from './fields-fixture.ts';
import { acroFormOf, allFields } from './form-fields.ts';
import { deleteField, flattenForm } from './remove-fields.ts';
import { clearForm, getTabOrder, setTabOrder } from './whole-form.ts';

const ALL = { pages: 'all' } as const;
const rect: Rect = [10, 10, 110, 24];
const values = (doc: PDFDocument) => allFields(doc).map((field) => fieldValueText(doc, field));

const nineKinds = () =>
  makeForm([
    { name: 'name', label: 'Größe (cm', required: true, value: 'Łukasz' },
    { name: 'notiz', kind: 'multiline', value: 'eins\nzwei' },
    { name: 'betrag', kind: 'number', value: '1234.5' },
    { name: 'tag', kind: 'date' },
    { name: 'ok', kind: 'checkbox' },
    { name: 'farbe', kind: 'dropdown', value: 'Option 2' },
    { name: 'a.anrede', kind: 'radio', options: ['Bürger'] },
    { name: 'a.anrede', kind: 'radio' },
    { name: 'zeichen', kind: 'signature' },
    { name: 'leeren', kind: 'button' },
  ]);

test('all nine kinds are made and listed', async () => {
  const doc = await loadPdf(await nineKinds());
  expect(listFields(doc)).toMatchObject([
    { name: 'name', kind: 'Text', label: 'Größe (cm', required: true, pages: [1], at: { rect: [50, 780, 250, 800] } },
    { kind: 'Mehrzeiliger Text', multiline: true },
    { kind: 'Zahl' },
    { kind: 'Datum' },
    { kind: 'Kontrollkästchen' },
    { kind: 'Auswahlliste', options: ['Option 1', 'Option 2'] },
    { name: 'a.anrede', kind: 'Optionsfelder', options: ['Bürger', 'Option 2'] },
    { kind: 'Signatur' },
    { kind: 'Schaltfläche', action: 'Setzt das Formular zurück' },
  ]);
  expect(fieldNamed(doc, 'a.anrede').widgets.map(onStateOf)).toEqual(['Bürger', 'Option 2']);
  await createFields(doc, [{ kind: 'text', name: 'klein', page: 0, rect }]);
  expect(['name', 'notiz', 'klein'].map((name) => readFieldProps(doc, name)?.fontSize)).toEqual([11, 10, 8.25]);
});

test('letters that an office program wrote as bytes are read as letters', async () => {
  const fields = [{ name: 'Stra#C3#9Fe' }, { name: 'Hemd', label: 'Gr#C3#B6#C3#9Fe' }, { name: 'Nr#C3', label: 'Nr' }];
  const form = await makeForm(fields);
  const listed = listFields(await loadPdf(form));
  expect(listed.map(({ label }) => label)).toEqual(['Straße', 'Größe', 'Nr']);
  expect([...matchColumns(listed, ['Größe', 'Straße']).values()]).toEqual([1, 0, -1]);
  expect(responsesTable([await readResponseFile('a.pdf', form)])[0]).toEqual(['Datei', 'Straße', 'Hemd', 'Nr#C3']);
});

test('other programs read the fields as made and show their values', async () => {
  const bytes = await nineKinds();
  await expectQpdfAccepts(bytes);
  expect(await popplerText(bytes)).toMatch(/Łukasz\s+eins\s+zwei\s+1\.234,50\s+Option 2\s+leeren/);
  const { stdout } = await runJudge('pdftk', ['a.pdf', 'dump_data_fields_utf8'], { 'a.pdf': bytes });
  const column = (key: string) => [...stdout.matchAll(new RegExp(`^Field${key}: (.*)`, 'gm'))].map(([, text]) => text);
  expect(column('Name')).toEqual([
    'name',
    'notiz',
    'betrag',
    'tag',
    'ok',
    'farbe',
    'a.anrede',
    'a',
    'zeichen',
    'leeren',
  ]);
  expect(column('Type').join(' ')).toBe('Text Text Text Text Button Choice Button  Signature Button');
  expect(column('NameAlt')).toContain('Größe (cm');
  expect(column('Value')).toEqual(expect.arrayContaining(['Łukasz', '1234.5']));
  expect(column('StateOption')).toEqual(expect.arrayContaining(['Yes', 'Bürger', 'Option 1']));
});

test.each<[Partial<NewField>, string]>([
  [{ name: 'Land' }, '„Land“ gibt es schon'],
  [{ name: 'Adresse' }, '„Adresse“ gibt es schon'],
  [{ name: 'Haken.x', kind: 'radio' }, '„Haken“ gibt es schon'],
  [{ name: 'Art', kind: 'radio', options: ['Ja'] }, 'schon eine Option „Ja“'],
])('%j would make the form ambiguous', async (field, message) => {
  const doc = await loadPdf(await foreignForm());
  const wanted: NewField = { kind: 'text', name: '', page: 0, rect, ...field };
  if (wanted.kind === 'radio') expect(() => checkNewOption(doc, wanted)).toThrow(message);
  await expect(createFields(doc, [wanted])).rejects.toThrow(message);
});

test('a tick stays visible where a script that filled the form has readers draw all fields anew', async () => {
  const blackPixels = async (value?: string) => {
    const form = await makeForm([{ name: 'ok', kind: 'checkbox', rect: [50, 700, 150, 800], value }], (doc) =>
      acroFormOf(doc)!.set(pdfName('NeedAppearances'), PDFBool.True),
    );
    const { pixels } = (await popplerPicture(form, 400))!;
    return pixels.filter((part) => part < 60).length;
  };
  expect(await blackPixels()).toBe(0);
  expect(await blackPixels('Yes')).toBeGreaterThan(50);
});

test('an option joins a group that lists its values, and one that no name can hold starts such a list', async () => {
  const option = (name: string, value: string): NewField => ({ kind: 'radio', name, page: 0, rect, options: [value] });
  const options = [option('Art', 'Egal'), option('Preis', 'frei'), option('Preis', '5 €')];
  const { doc } = await changeSoundly(await foreignForm(), (doc) => createFields(doc, options), ALL);
  const groups = listFields(doc).filter(({ type }) => type === 'radio');
  expect(groups.map((group) => group.options)).toEqual([
    ['Ja', 'Nein', 'Egal'],
    ['frei', '5 €'],
  ]);
});

test.each<[FieldAction['kind'], string, string]>([
  ['url', ' beispiel.de/a(ü ', 'Öffnet https://beispiel.de/a(%C3%BC'],
  ['url', 'MAILTO:a@b.de', 'Öffnet MAILTO:a@b.de'],
  ['url', 'javascript:alert(1)', 'Gib eine Webadresse an.'],
  ['page', '1', 'Springt zu Seite 1'],
  ['page', '2', 'Gib eine Seite von 1 bis 1 an.'],
  ['print', '', 'Druckt das Dokument'],
  ['email', 'a@b.de', 'Sendet die Daten an a@b.de'],
  ['email', 'a@b', 'Gib eine E-Mail-Adresse an.'],
])('a button with %s "%s"', async (kind, input, words) => {
  const action = actionFromInput(kind, input, 1);
  if (typeof action === 'string') return expect(action).toBe(words);
  expect(listFields(await loadPdf(await makeForm([{ name: 'b', kind: 'button', action }])))[0].action).toBe(words);
});

test('a new label changes nothing but the label', async () => {
  const form = await foreignForm();
  const objects = (doc: PDFDocument) =>
    doc.context
      .enumerateIndirectObjects()
      .map(([, object]) => String(object))
      .filter((text) => !/\/Type \/(ObjStm|XRef)/.test(text));
  const { doc } = await changeSoundly(form, (doc) => writeFieldProps(doc, 'Adresse.Ort', { label: 'Stadt' }), ALL);
  expect(readFieldProps(doc, 'Adresse.Ort')).toMatchObject({ label: 'Stadt', fontSize: 9, border: null });
  await writeFieldProps(doc, 'Adresse.Ort', { label: '' });
  expect(objects(doc)).toEqual(objects(await loadPdf(form)));
});

test('name, flags and look are written; a field stays in its group', async () => {
  const changes = {
    name: 'Adresse.Stadt',
    required: true,
    readOnly: true,
    fontSize: 0,
    fill: FILL_PRESETS[1].color,
    rect,
  };
  const { doc, bytes } = await changeSoundly(
    await foreignForm(),
    (doc) => writeFieldProps(doc, 'Adresse.Ort', changes),
    ALL,
  );
  expect(readFieldProps(doc, 'Adresse.Stadt')).toMatchObject(changes);
  expect(presetIndex(FILL_PRESETS, [1, 0.985, 0.84])).toBe(1);
  await expect(writeFieldProps(doc, 'Adresse.Stadt', { name: 'Stadt' })).rejects.toThrow('mit „Adresse.“ beginnen');
  await expect(writeFieldProps(doc, 'Land', { name: 'Adresse' })).rejects.toThrow('gibt es schon');
  expect(await writeFieldProps(doc, 'Adresse.Ort', {})).toBe(false);
  expect(await popplerText(bytes)).toContain('Bonn');
});

test('places are those on the page as seen, and untouched numbers aren’t rounded', async () => {
  const page = (await loadPdf(await foreignForm())).getPage(0);
  const before: Rect = [72.01, 698, 144.02, 770];
  expect(placeTexts(before, pageFrame(page))).toEqual(['25,4', '25,4', '25,4', '25,4']);
  const near = (numbers: number[]) => numbers.map((number) => expect.closeTo(number, 6));
  expect(rectFromTexts(['25,4', '50.8', '25,4', '25,4'], before, pageFrame(page))).toEqual(
    near([72.01, 626, 144.02, 698]),
  );
  expect(rectFromTexts(['25,4', '1', '0', '25,4'], before, pageFrame(page))).toBeUndefined();
  page.setRotation(degrees(90));
  page.setCropBox(36, 626, 300, 200);
  expect(placeTexts([72, 698, 108, 770], pageFrame(page))).toEqual(['25,4', '12,7', '25,4', '12,7']);
});

test('a condition on a choice means the stored value of the entry that people read', async () => {
  const country = listFields(await loadPdf(await foreignForm())).at(-1);
  expect(conditionChoices(country)[1]).toEqual({ value: '=DE', label: '„Deutschland“ gewählt ist' });
});

test('a deleted field leaves nothing behind, even where a tag points to it', async () => {
  const { doc, bytes } = await changeSoundly(
    await foreignForm(),
    (doc) => {
      const K = { Type: 'OBJR', Obj: fieldNamed(doc, 'Adresse.Ort').ref };
      doc.catalog.set(pdfName('StructTreeRoot'), doc.context.obj({ K }));
      for (const name of ['Adresse.Ort', 'Art']) deleteField(doc, name);
    },
    ALL,
  );
  expect([allFields(doc).map(({ name }) => name), pageAnnots(doc.getPage(0)).length]).toEqual([['Haken', 'Land'], 2]);
  expect(await unpackedObjects(bytes)).not.toMatch(/Bonn|Adresse/);
});

test('a locked text outlasts a reset, here and by a button of the form', async () => {
  const doc = await loadPdf(
    await makeForm([
      { name: 'Grundbeitrag', value: '60 €' },
      { name: 'a', value: '3' },
      { name: 'b', rules: formula('a * 2') },
    ]),
  );
  for (const name of ['Grundbeitrag', 'b']) await writeFieldProps(doc, name, { readOnly: true });
  expect([await clearForm(doc), values(doc)]).toEqual([['Grundbeitrag'], ['60 €', '', '']]);
  expect(decodePdfText(fieldNamed(doc, 'Grundbeitrag').dict.get(pdfName('DV')))).toBe('60 €');
});

test('a reset empties every field, defaults too, and hides what depended on an entry', async () => {
  const foreign = await changeSoundly(await foreignForm(), clearForm, ALL);
  expect(values(foreign.doc)).toEqual(['', 'Off', 'Off', '']);
  const form = await makeForm([
    { name: 'a', value: '3' },
    { name: 'b', rules: { ...formula('a * 2'), showWhen: { field: 'a', value: null } } },
  ]);
  const { doc, bytes } = await changeSoundly(form, clearForm, ALL);
  expect([values(doc), String(fieldNamed(doc, 'b').dict.get(pdfName('F')))]).toEqual([['', ''], '6']);
  expect((await popplerText(bytes)).trim()).toBe('');
});

test('flattening keeps what is shown and nothing of a hidden field', async () => {
  const form = await makeForm([
    { name: 'A', kind: 'checkbox' },
    { name: 'B', value: 'Geheim', rules: { showWhen: { field: 'A', value: null } } },
    { name: 'Summe', kind: 'number', rules: formula('1234,5') },
  ]);
  const { doc, bytes } = await changeSoundly(form, flattenForm, ALL);
  expect([allFields(doc), pageAnnots(doc.getPage(0))]).toEqual([[], []]);
  expect((await popplerText(bytes)).trim()).toBe('1.234,50');
  expect(await unpackedObjects(bytes)).not.toContain('/Widget');
});

test('flattening draws values that have no drawing, and stops rather than lose one', async () => {
  const doc = await loadPdf(await foreignForm());
  await fill(doc, 'Adresse.Ort', '東京');
  await expect(flattenForm(doc)).rejects.toThrow('„Adresse.Ort“ enthält Zeichen');
  const { bytes } = await changeSoundly(await foreignForm(), flattenForm, ALL);
  expect(await popplerText(bytes)).toMatch(/Bonn\s+Deutschland/);
});

test('the tab order is set on every page', async () => {
  const doc = await loadPdf(await foreignForm());
  doc.getPage(0).node.set(pdfName('Tabs'), pdfName('W'));
  expect(getTabOrder(doc)).toBeNull();
  doc.addPage();
  setTabOrder(doc, 'C');
  doc.removePage(0);
  expect(getTabOrder(doc)).toBe('C');
});

test('fields that a form forgot to list are read and filled like the others', async () => {
  const doc = await loadPdf(await nineKinds());
  const before = listFields(doc);
  const listed = dictAt(doc.catalog, 'AcroForm')!;
  for (const fields of [itemsOf(entryAt(listed, 'Fields')).slice(0, 2), []]) {
    listed.set(pdfName('Fields'), doc.context.obj(fields));
    expect(listFields(doc)).toEqual(before);
  }
  deleteEntries(doc.catalog, 'AcroForm');
  await fillForm(
    doc,
    new Map([
      ['notiz', 'neu'],
      ['a.anrede', 'Bürger'],
    ]),
  );
  expect(['notiz', 'a.anrede'].map((name) => fieldValueText(doc, fieldNamed(doc, name)))).toEqual(['neu', 'Bürger']);
});
