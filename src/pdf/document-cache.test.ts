/*
 * Checks that an edit made on a copy of the shared document saves to the same bytes as one made on
 * a fresh load, and that neither side leaks into the other. The cases fill the cache with
 * `pdfDocumentCache` first, because `loadPdfForChange` copies only what is already there. They
 * pass the same `bytes` object on, since the cache goes by identity and not by content.
 */
import { degrees, type PDFDocument } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, loadPdf, savePdf, wasEncrypted } from './document.ts';
import { loadPdfForChange, pdfDocumentCache } from './document-cache.ts';
import { encryptWithPassword } from './encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from './encryption/protection-record.ts';

const PROTECTION = { ownerPassword: 'Chef', permissions: DEFAULT_PERMISSIONS };

async function letter(): Promise<Uint8Array> {
  const doc = await createPdf();
  doc.addPage().drawText('Hallo');
  return savePdf(doc);
}

test.each([
  ['a letter', letter],
  ['a protected letter', async () => encryptWithPassword(await letter(), PROTECTION)],
])('a change of a copy of %s gives the same file as one of a fresh load, and no reader sees it', async (_, make) => {
  const bytes = await make();
  const shared = await pdfDocumentCache(bytes);
  const turned = (doc: PDFDocument) => {
    doc.getPage(0).setRotation(degrees(90));
    doc.addPage();
    return savePdf(doc);
  };
  const [copy, fresh] = [await loadPdfForChange(bytes), await loadPdf(bytes)];
  expect(wasEncrypted(copy)).toBe(wasEncrypted(fresh));
  expect(await turned(copy)).toEqual(await turned(fresh));
  // The copy now has two pages, the first turned by 90 degrees; the shared document must still
  // have one, unturned.
  expect([shared.getPageCount(), shared.getPage(0).getRotation().angle]).toEqual([1, 0]);
});

test.each<[string, (doc: PDFDocument) => unknown]>([
  ['asks for the form', (doc) => doc.getForm()],
  ['turns a page', (doc) => doc.getPage(0).setRotation(degrees(90))],
])('a reader that %s leaves no trace in the next edit', async (_, read) => {
  const bytes = await letter();
  read(await pdfDocumentCache(bytes));
  // Where `isAsLoaded` is false, the shared document isn't copied and the bytes are parsed again.
  expect(await savePdf(await loadPdfForChange(bytes))).toEqual(await savePdf(await loadPdf(bytes)));
});
