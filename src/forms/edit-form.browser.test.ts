import { PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { loadPdf } from '../pdf/document.ts';
import { entryAt, pdfName } from '../pdf/objects/dict-entries.ts';
import { openTestDocument } from '../viewer/view-fixture.tsx';
import { getDocument } from '../workspace/documents/document-store.ts';
import { editForm } from './edit-form.ts';
import { fieldValueText } from './fields/field-value.ts';
import { fieldNamed, makeForm } from './fields/fields-fixture.ts';
import { acroFormOf } from './fields/form-fields.ts';
import { deleteField } from './fields/remove-fields.ts';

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
