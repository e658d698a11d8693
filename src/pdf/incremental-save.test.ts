import { type EncryptionAlgorithm, type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { describe, expect, test } from 'vitest';
import { expectQpdfAccepts } from '../../scripts/judges/pdf-judges.ts';
import { decodeLatin1, encodeLatin1 } from '../formats/bytes.ts';
import { createPdf, loadPdf, savePdf } from './document.ts';
import { appendToPdf } from './incremental-save.ts';
import { resolveDict } from './object-readers.ts';
import { decodePdfText, pdfText } from './pdf-strings.ts';

async function signedPdf(): Promise<PDFDocument> {
  const doc = await createPdf();
  doc.addPage([200, 200]);
  doc.addPage([200, 200]);
  doc.setTitle('Vertrag');
  return doc;
}

/** A note written directly into the page, and one as an object of its own. */
function addNotes(doc: PDFDocument): void {
  const page = doc.getPage(1);
  const own = doc.context.register(doc.context.obj({ Subtype: 'Text', Contents: pdfText('Zweite') }));
  page.node.set(PDFName.Annots, doc.context.obj([{ Subtype: 'Text', Contents: pdfText('Erste (neu)') }, own]));
}

function notesOf(doc: PDFDocument): string[] {
  const notes = doc.getPage(1).node.Annots()?.asArray() ?? [];
  return notes.map((note) => decodePdfText(resolveDict(doc, note)?.get(PDFName.Contents)));
}

async function expectAppended(bytes: Uint8Array, password?: string): Promise<void> {
  const result = await appendToPdf(bytes, addNotes, password);
  expect(result.subarray(0, bytes.length)).toEqual(bytes);
  // One page and one note, not the whole document again.
  expect(result.length - bytes.length).toBeLessThan(2000);
  const doc = await loadPdf(result, password);
  expect(notesOf(doc)).toEqual(['Erste (neu)', 'Zweite']);
  expect(doc.getTitle()).toBe('Vertrag');
  await expectQpdfAccepts(result, { password });
  const again = await appendToPdf(result, (loaded) => loaded.setTitle('Vertrag 2'), password);
  expect((await loadPdf(again, password)).getTitle()).toBe('Vertrag 2');
  await expectQpdfAccepts(again, { password });
}

describe('changes are appended', () => {
  test('to a file that lists its objects in a stream', async () => expectAppended(await savePdf(await signedPdf())));

  test('to a file that lists them in a table', async () =>
    expectAppended(await (await signedPdf()).save({ useObjectStreams: false })));

  test.each(['\n', 'Content-Type: application/pdf\n\n'])('to a file with %j before its header', async (before) =>
    expectAppended(encodeLatin1(before + decodeLatin1(await savePdf(await signedPdf())))),
  );

  test.each<EncryptionAlgorithm>(['AES-256', 'AES-128', 'RC4-128', 'RC4-40'])(
    'to a file with %s',
    async (algorithm) => {
      const doc = await signedPdf();
      doc.encrypt({ userPassword: 'offen', ownerPassword: 'chef', algorithm, allowWeakCryptography: true });
      const bytes = await doc.save();
      await expectAppended(bytes, 'offen');
      const appended = decodeLatin1((await appendToPdf(bytes, addNotes, 'offen')).subarray(bytes.length));
      expect(appended.toLowerCase()).not.toContain(pdfText('Zweite').asString().toLowerCase());
    },
  );
});

test('nothing changed, nothing appended', async () => {
  const bytes = await savePdf(await signedPdf());
  expect(await appendToPdf(bytes, (doc) => doc.getPages().length)).toBe(bytes);
});

test('a file whose object list is lost is refused', async () => {
  const text = decodeLatin1(await savePdf(await signedPdf())).replace(/startxref\s+\d+/, 'startxref\n7');
  await expect(appendToPdf(encodeLatin1(text), addNotes)).rejects.toThrow('lassen sich keine Änderungen anhängen');
});
