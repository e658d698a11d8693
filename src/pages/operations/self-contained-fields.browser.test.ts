import { PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { loadPdf, modifyPdf, savePdf } from '../../pdf/document.ts';
import { numberedPages } from '../pages-fixture.ts';
import { deletePages } from './delete-pages.ts';
import { extractPages } from './insert-pages.ts';

/** Two pages with a field each. The widgets name no parent, and the values stand only in the XFA data. */
async function twinForm() {
  const doc = await numberedPages(2);
  const { context } = doc;
  const Kids = doc.getPages().map(({ node }, index) => {
    const widget = context.register(
      context.obj({ Subtype: 'Widget', FT: 'Tx', T: PDFString.of(`Name[${index}]`), Rect: [0, 0, 90, 20] }),
    );
    node.set(PDFName.Annots, context.obj([widget]));
    return widget;
  });
  const data = '<datasets><data><Antrag><Name>Anna</Name><Name>Bert</Name></Antrag></data></datasets>';
  const XFA = [PDFString.of('datasets'), context.register(context.stream(data))];
  const Fields = [context.register(context.obj({ T: PDFString.of('Antrag[0]'), Kids }))];
  doc.catalog.set(PDFName.of('AcroForm'), context.obj({ Fields, XFA }));
  return savePdf(doc);
}

test.each([
  ['extracted', (bytes: Uint8Array) => extractPages(bytes, [1])],
  ['left after deleting', (bytes: Uint8Array) => modifyPdf(bytes, (doc) => deletePages(doc, [0]))],
])('a page %s keeps the name and the value of its field', async (_, part) => {
  const form = (await loadPdf(await part(await twinForm()))).getForm();
  const names = form.getFields().map((field) => field.getName());
  expect(names).toEqual(['Antrag[0].Name[1]']);
  expect([form.getTextField(names[0]).getText(), form.hasXFA()]).toEqual(['Bert', false]);
});
