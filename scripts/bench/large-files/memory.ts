/*
 * Edits a scan of about 200 MB ten times and notes the browser's memory after each edit. The edits
 * run strictly one after another, with a pause before each sample, so that a growing row of
 * numbers points to memory that is kept.
 */
import { degrees } from '@cantoo/pdf-lib';
import { createPdf, savePdf } from '../../../src/pdf/document.ts';
import { pdfDocumentCache } from '../../../src/pdf/document-cache.ts';
import { getDocument } from '../../../src/workspace/documents/document-store.ts';
import { editDocument } from '../../../src/workspace/documents/edit-document.ts';
import { restoreSession } from '../../../src/workspace/documents/recovery/restore-session.ts';
import { openDocumentBytes } from '../../../src/workspace/files/open-document.ts';
import { pageStands, showProgram } from '../program-window.tsx';

/** 100 pages with a gray picture of 2 MB each. */
async function scan(): Promise<Uint8Array> {
  const doc = await createPdf();
  const picture = { Subtype: 'Image', Width: 1250, Height: 1600, ColorSpace: 'DeviceGray', BitsPerComponent: 8 };
  for (let number = 0; number < 100; number++) {
    // One byte for each gray pixel, 1250 * 1600 = 2,000,000. The array keeps values modulo 256:
    // index 9 on page 0 gives 279, stored as 23. Adding the page number makes neighbouring pages
    // differ.
    const pixels = new Uint8Array(picture.Width * picture.Height).map((_, index) => index * 31 + number);
    const { node } = doc.addPage([595, 842]);
    const name = node.newXObject('Scan', doc.context.register(doc.context.stream(pixels, picture)));
    // A picture fills a square of one unit, so the matrix stretches it to the page's 595 by 842.
    node.addContentStream(doc.context.register(doc.context.stream(`595 0 0 842 0 0 cm ${name} Do`)));
  }
  return savePdf(doc);
}

/** As a person works: long enough for autosave, and for the state before to be closed. */
const BETWEEN_EDITS = 4500;

/** The memory of all of the browser's processes after each edit. */
export async function measure(): Promise<string> {
  showProgram();
  await restoreSession();
  const id = (await openDocumentBytes('Scan.pdf', await scan()))!;
  const used: string[] = [];
  for (let edit = 0; edit < 10; edit++) {
    // The document is looked up anew in each round, because an edit gives it other bytes.
    await pdfDocumentCache(getDocument(id)!.bytes);
    // The angle alternates between 180 and 0, so each edit changes what the one before has set.
    await editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(edit % 2 ? 0 : 180)));
    await pageStands(id);
    await new Promise((done) => setTimeout(done, BETWEEN_EDITS));
    // Kept as text in GB with one decimal: 3,240,000,000 bytes become "3.2".
    used.push(((await window.browserMemory()) / 1e9).toFixed(1));
  }
  return `${used.join(', ')} GB`;
}
