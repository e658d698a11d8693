/*
 * Compares the note for a plain document with that for one which has tags and claims PDF/UA.
 */
import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../../../pdf/document.ts';
import { claimPdfUa } from '../../../pdf/metadata/xmp-claims.ts';
import { pdfName } from '../../../pdf/objects/dict-entries.ts';
import { lostStructureNote } from './lost-structure.ts';

test('only a document with tags and marks has something to lose', async () => {
  const doc = await createPdf();
  doc.addPage();
  expect(await lostStructureNote({ bytes: await savePdf(doc) })).toBe('');
  doc.catalog.set(pdfName('MarkInfo'), doc.context.obj({ Marked: true }));
  doc.catalog.set(pdfName('StructTreeRoot'), doc.context.obj({}));
  claimPdfUa(doc);
  // One pattern covers both sentences: the one on tags comes first, and a space, not a line break,
  // joins them.
  expect(await lostStructureNote({ bytes: await savePdf(doc) })).toMatch(
    /^Die Tags .* nicht mehr als PDF\/UA-1 gekenn/,
  );
});
