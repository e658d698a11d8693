import { PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { loadPdf } from '../pdf/document.ts';
import { entryAt, pdfName } from '../pdf/objects/dict-entries.ts';
import { toastStore } from '../ui/notify.ts';
import { openTestDocument } from '../viewer/view-fixture.tsx';
import { closedDrafts } from '../workspace/documents/closed-drafts.ts';
import { getDocument } from '../workspace/documents/document-store.ts';
import { reopenDrafts, writeDrafts } from '../workspace/documents/open-drafts.ts';
import { editForm } from './edit-form.ts';
import { fillDocument } from './exchange/form-data-commands.ts';
import { writeFieldSettings } from './field-settings.ts';
import { readFieldProps } from './fields/field-props.ts';
import { fieldValueText } from './fields/field-value.ts';
import { fieldNamed, makeForm } from './fields/fields-fixture.ts';
import { acroFormOf, allFields } from './fields/form-fields.ts';
import { deleteField } from './fields/remove-fields.ts';
import { takeFormStep } from './form-steps.ts';
import { readAllRules } from './rules/stored-rules.ts';

const DATA =
  '<xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data><Ort>Bonn</Ort></xfa:data></xfa:datasets>';

test('a static XFA form loses its second description with the first edit, but none of its values', async () => {
  const form = await makeForm([{ name: 'Ort' }, { name: 'Land' }], (doc) => {
    const packet = doc.context.register(doc.context.stream(DATA));
    acroFormOf(doc)!.set(pdfName('XFA'), doc.context.obj([PDFString.of('datasets'), packet]));
  });
  const { id } = await openTestDocument(form);
  expect(await editForm(id, 'Feld löschen', (doc) => deleteField(doc, 'Land'))).toBe(true);
  const doc = await loadPdf(getDocument(id)!.bytes);
  expect([entryAt(acroFormOf(doc), 'XFA'), fieldValueText(doc, fieldNamed(doc, 'Ort'))]).toEqual([undefined, 'Bonn']);
});

test('a field’s properties and rules that no copy held are written again after a crash', async () => {
  const form = await makeForm([{ name: 'Netto' }, { name: 'Summe' }]);
  const { id } = await openTestDocument(form);
  const calculation = { kind: 'formula', formula: 'Betrag * 2' } as const;
  const settingsOf = async (documentId: string) => {
    const doc = await loadPdf(getDocument(documentId)!.bytes);
    return [readFieldProps(doc, 'Betrag')?.name, readAllRules(doc).get('Summe')?.calculation];
  };
  await writeFieldSettings(id, { field: 'Netto', props: { name: 'Betrag' } });
  await writeFieldSettings(id, { field: 'Summe', rules: { calculation } });
  expect(await settingsOf(id)).toEqual(['Betrag', calculation]);
  const kept = structuredClone(closedDrafts(id, 0));

  const { id: again } = await openTestDocument(form);
  reopenDrafts(again, {}, kept);
  await writeDrafts(again);
  expect(await settingsOf(again)).toEqual(['Betrag', calculation]);
});

test('a deleted field and a flattened form come back neither after a crash', async () => {
  const form = await makeForm([{ name: 'Ort' }, { name: 'Land' }]);
  const { id } = await openTestDocument(form);
  const fieldsOf = async (documentId: string) => {
    return allFields(await loadPdf(getDocument(documentId)!.bytes)).map(({ name }) => name);
  };
  const steps: [Parameters<typeof takeFormStep>[1], string[]][] = [
    [{ step: 'delete', field: 'Land' }, ['Ort']],
    [{ step: 'flatten' }, []],
  ];
  for (const [step, left] of steps) {
    await takeFormStep(id, step);
    expect(await fieldsOf(id)).toEqual(left);
    const kept = structuredClone(closedDrafts(id, 0));
    const { id: again } = await openTestDocument(form);
    reopenDrafts(again, {}, kept);
    await writeDrafts(again);
    expect(await fieldsOf(again)).toEqual(left);
  }
});

test('form data that were read in are written again after a crash', async () => {
  const form = await makeForm([{ name: 'Ort' }]);
  const { id } = await openTestDocument(form);
  const valueIn = async (documentId: string) => {
    const doc = await loadPdf(getDocument(documentId)!.bytes);
    return fieldValueText(doc, fieldNamed(doc, 'Ort'));
  };
  await fillDocument(id, 'Formulardaten einlesen', new Map([['Ort', 'Köln']]));
  expect(await valueIn(id)).toBe('Köln');
  const kept = structuredClone(closedDrafts(id, 0));
  const { id: again } = await openTestDocument(form);
  reopenDrafts(again, {}, kept);
  await writeDrafts(again);
  expect(await valueIn(again)).toBe('Köln');
});

test('data that an answer from the same file hides are named', async () => {
  toastStore.setState({ toasts: [] });
  const form = await makeForm([
    { name: 'Anreise' },
    { name: 'Kennzeichen', rules: { showWhen: { field: 'Anreise', value: 'Auto' } } },
  ]);
  const { id } = await openTestDocument(form);
  const hidden = () => toastStore.getState().toasts.filter(({ text }) => text.startsWith('Ausgeblendet'));
  await fillDocument(id, 'Formulardaten einlesen', new Map(Object.entries({ Anreise: 'Auto', Kennzeichen: 'UL-A 1' })));
  expect(hidden()).toEqual([]);
  await fillDocument(id, 'Formulardaten einlesen', new Map([['Anreise', 'Bahn']]));
  expect(hidden().map(({ text }) => text)).toEqual([expect.stringContaining('Formular: Kennzeichen.')]);
});
