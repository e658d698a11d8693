import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { lockedWidgetIds } from './locked-fields.ts';

/** What a signature field asks for, and whether somebody has signed there. */
async function lockedNames(lock: { Action: string; Fields?: string[] }, isSigned = true): Promise<string[]> {
  const doc = await PDFDocument.create();
  const { context } = doc;
  const names = new Map<string, string>();
  const add = (T: string, rest: object) => {
    const ref = context.register(context.obj({ T: pdfText(T), Type: 'Annot', Subtype: 'Widget', ...rest }));
    doc.getPages()[0].node.addAnnot(ref);
    doc.getForm().acroForm.addField(ref);
    names.set(`${ref.objectNumber}R`, T);
  };
  doc.addPage();
  for (const name of ['miete', 'ort']) add(name, { FT: 'Tx' });
  const Lock = { Action: lock.Action, Fields: (lock.Fields ?? []).map(pdfText) };
  add('Vermieter', { FT: 'Sig', Lock, ...(isSigned && { V: { Type: 'Sig' } }) });
  return [...lockedWidgetIds(doc)].map((id) => names.get(id)!);
}

test.each([
  [{ Action: 'Include', Fields: ['miete'] }, ['miete']],
  [{ Action: 'Exclude', Fields: ['miete'] }, ['ort']],
  [{ Action: 'All' }, ['miete', 'ort']],
])('a signature with %j locks %j once it is made', async (lock, expected) => {
  expect(await lockedNames(lock)).toEqual(expected);
  expect(await lockedNames(lock, false)).toEqual([]);
});

test('a document certified against every change locks all fields', async () => {
  const doc = await PDFDocument.create();
  doc.getForm().createTextField('miete').addToPage(doc.addPage());
  const certify = (P: number) => {
    const Reference = [{ TransformMethod: 'DocMDP', TransformParams: { P } }];
    doc.catalog.set(PDFName.of('Perms'), doc.context.obj({ DocMDP: { Type: 'Sig', Reference } }));
    return lockedWidgetIds(doc).size;
  };
  expect([1, 2].map(certify)).toEqual([1, 0]);
});
