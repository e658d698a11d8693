/*
 * Runs `rewrite` on small PDFs made in memory and checks both the new bytes and the losses it
 * reports. One case concerns an embedded text document, the other the leftovers that show a page
 * as it was before a change. Expected losses are matched by a single word of the German message.
 */
import { expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { readXmpText, replaceXmp } from '../../pdf/catalog-metadata.ts';
import { writePageContent } from '../../pdf/content/page-content.ts';
import { createPdf, loadPdf } from '../../pdf/document.ts';
import { dictAt, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { type Change, rewrite } from './write-change.ts';

test('the first edit says that the text document in a PDF of LibreOffice goes', async () => {
  const pdf = await createPdf();
  pdf.addPage();
  const plain = decodeLatin1(await pdf.save({ useObjectStreams: false }));
  // The last `/Root` stands in the trailer, behind all objects, so text inserted there shifts none
  // of the offsets in the cross-reference table.
  const at = plain.lastIndexOf('/Root');
  const hybrid = `${plain.slice(0, at)}/AdditionalStreams [/application#2fvnd.oasis.opendocument.text 1 0 R]\n${plain.slice(at)}`;
  // Changes nothing: writing the file anew is enough to lose the text document. The second round
  // starts from the result and therefore has nothing left to report.
  const change = (bytes: Uint8Array) => rewrite({ bytes, change: () => {}, isPureXfa: false });
  const first = await change(encodeLatin1(hybrid));
  expect(first.lost).toEqual([expect.stringContaining('LibreOffice')]);
  expect((await change(first.bytes)).lost).toEqual([]);
});

test('a changed page loses the pictures and the drawing that still show its former state, and others keep theirs', async () => {
  const pdf = await createPdf();
  // Three kinds of private data: a drawing in a stream, which must go; plain values, which may
  // stay; and `ADBE_CompoundType`, which stays although it has a stream too. Called per page, so
  // that the pages share no streams.
  const notes = () => ({
    Drawing: { Private: { Data: pdf.context.register(pdf.context.stream('deleted logo')) } },
    Layout: { Private: { Pages: 2 } },
    ADBE_CompoundType: { Private: pdf.context.register(pdf.context.stream('header')) },
  });
  for (const page of [pdf.addPage(), pdf.addPage()]) {
    page.drawLine({ start: { x: 0, y: 0 }, end: { x: 9, y: 9 } });
    page.node.set(pdfName('Thumb'), pdf.context.register(pdf.context.stream('small')));
    page.node.set(pdfName('PieceInfo'), pdf.context.obj(notes()));
  }
  replaceXmp(pdf, '<x><xmp:Thumbnails><rdf:Alt>/9j/</rdf:Alt></xmp:Thumbnails><dc:title/></x>');
  const before = await pdf.save();
  // Starts from the same saved bytes each time, so the second edit sees nothing of the first.
  const change = async (edit: Change) => {
    const { bytes, lost } = await rewrite({ bytes: before, change: edit, isPureXfa: false });
    const doc = await loadPdf(bytes);
    const pages = doc.getPages().map(({ node }) => ({
      hasPicture: !!entryAt(node, 'Thumb'),
      notes: dictAt(node, 'PieceInfo')?.keys().map(String),
    }));
    return { lost, pages, xmp: readXmpText(doc) };
  };
  const all = { hasPicture: true, notes: ['/Drawing', '/Layout', '/ADBE_CompoundType'] };

  const changed = await change((doc) => writePageContent(doc, doc.getPage(0), encodeLatin1('0 0 5 5 re f')));
  expect(changed.pages).toEqual([{ hasPicture: false, notes: ['/Layout', '/ADBE_CompoundType'] }, all]);
  expect(changed.lost).toEqual([expect.stringContaining('Grafikprogramm')]);
  expect(changed.xmp).toBe('<x><dc:title/></x>');

  // Touches the document's information but no page, so pictures and drawings are still true and
  // nothing may be reported as lost.
  const titled = await change((doc) => doc.setSubject('Preise'));
  expect(titled.pages).toEqual([all, all]);
  expect(titled.lost).toEqual([]);
});
