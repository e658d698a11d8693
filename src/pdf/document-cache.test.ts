import { degrees, type PDFDocument } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, loadPdf, savePdf } from './document.ts';
import { loadPdfForChange, pdfDocumentCache } from './document-cache.ts';

async function letter(): Promise<Uint8Array> {
  const doc = await createPdf();
  doc.addPage().drawText('Hallo');
  return savePdf(doc);
}

test('a change of the copy gives the same file as one of a fresh load, and no reader sees it', async () => {
  const bytes = await letter();
  const shared = await pdfDocumentCache(bytes);
  const turned = (doc: PDFDocument) => {
    doc.getPage(0).setRotation(degrees(90));
    doc.addPage();
    return savePdf(doc);
  };
  expect(await turned(await loadPdfForChange(bytes))).toEqual(await turned(await loadPdf(bytes)));
  expect([shared.getPageCount(), shared.getPage(0).getRotation().angle]).toEqual([1, 0]);
});

test.each<[string, (doc: PDFDocument) => unknown]>([
  ['asks for the form', (doc) => doc.getForm()],
  ['turns a page', (doc) => doc.getPage(0).setRotation(degrees(90))],
])('a reader that %s leaves no trace in the next edit', async (_, read) => {
  const bytes = await letter();
  read(await pdfDocumentCache(bytes));
  expect(await savePdf(await loadPdfForChange(bytes))).toEqual(await savePdf(await loadPdf(bytes)));
});
