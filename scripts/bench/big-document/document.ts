/** A generated document as tagged office files are: many small objects, packed into object streams. */

import { ParseSpeeds, PDFDocument, PDFName, StandardFonts } from '@cantoo/pdf-lib';
import '../../../src/pdf/library/cross-ref-repair.ts';

const PAGES = 300;
const OBJECTS = 60_000;

export async function bigDocument(): Promise<Uint8Array> {
  const doc = await PDFDocument.create({ updateMetadata: false });
  const { context, catalog } = doc;
  const font = doc.embedStandardFont(StandardFonts.Helvetica);
  // Each element names the root as its parent, and the root lists all elements. The reference is
  // therefore reserved first and gets its object after the loop.
  const root = context.nextRef();
  const elements = [];
  for (let number = 0; number < PAGES; number++) {
    const page = doc.addPage();
    page.drawText(`Seite ${number + 1}\n`.repeat(40), { font, size: 11, x: 50, y: 780 });
    // 60,000 / 300 - 3 makes 197 elements for each page, 59,100 in all. The objects of the pages
    // themselves come on top.
    for (let index = 0; index < OBJECTS / PAGES - 3; index++) {
      elements.push(context.register(context.obj({ Type: 'StructElem', S: 'P', P: root, Pg: page.ref, K: index })));
    }
  }
  context.assign(root, context.obj({ Type: 'StructTreeRoot', K: elements }));
  catalog.set(PDFName.of('StructTreeRoot'), root);
  return doc.save({ useObjectStreams: true, objectsPerTick: ParseSpeeds.Fastest });
}
