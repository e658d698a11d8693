/*
 * Checks on real PDFs that comments from a returned copy land on the same words after the page was
 * moved or scaled here. Both tests make a page with three words, add notes before it is sent, draw
 * a square in the returned copy alone, and change the page in the document alone. The pages are
 * then matched, and the shift found there is handed to the import. The first test takes the way
 * through an XFDF file, the second that from PDF to PDF. The expected rectangles show both that
 * the square moved along and that the notes weren't added again.
 */
import { type PDFDocument, StandardFonts } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { parseXml } from '../../../formats/xml.ts';
import { fitToPaper } from '../../../pages/format/fit-to-paper.ts';
import { createPdf, loadPdf, modifyPdf, savePdf } from '../../../pdf/document.ts';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { rectOf, setEntries } from '../../appearances/annotation-entries.ts';
import { addShapeAnnotation, addStickyNote } from '../../builders/add-annotations.ts';
import { shiftAnnotation } from '../../builders/change-annotation.ts';
import { listPageAnnotations } from '../../builders/find-annotation.ts';
import { BLUE } from '../../comment-fixture.ts';
import { listComments } from '../list-comments.ts';
import { matchPages, pageLooks } from './match-pages.ts';
import { mergeCommentsFromPdf } from './merge-comments.ts';
import { importXfdfComments } from './read-xfdf.ts';
import { writeCommentsXfdf } from './write-xfdf.ts';
import { matchXfdfPages } from './xfdf-pages.ts';

/**
 * Both libraries read the same bytes, as page matching needs the objects of the one and the text
 * of the other.
 */
async function opened(bytes: Uint8Array) {
  return { doc: await loadPdf(bytes), proxy: await openRenderDocument(bytes) };
}

const placesOn = (doc: PDFDocument) => listPageAnnotations(doc, 0).map(({ dict }) => rectOf(dict).map(Math.round));

// The first pattern matches nothing but an empty string, so that file stays whole. The second cuts
// out the `pages` element, and the shift must then be found without it.
test.each([
  ['this program', /$^/],
  ['another program', /<pages.*<\/pages>/],
])('comments from an XFDF file by %s lie on the same words after the corner of the page moved', async (_, without) => {
  const made = await createPdf();
  const font = await made.embedFont(StandardFonts.Helvetica);
  const page = made.addPage([300, 200]);
  // Three different words, 40 points apart, are enough for findShift: around the mean height of
  // 110 the squares add up to 1600 + 0 + 1600 = 3200, above the 900 it asks for.
  for (const [index, text] of ['Miete', 'Kaution', 'Garten'].entries())
    page.drawText(text, { x: 40, y: 150 - 40 * index, size: 12, font });
  const sent = await modifyPdf(await savePdf(made), (doc) => {
    for (const y of [150, 80]) addStickyNote(doc, 0, [200, y], { color: BLUE, contents: 'Alt' });
  });
  const returned = await opened(
    await modifyPdf(sent, (doc) => addShapeAnnotation(doc, 0, [40, 105, 90, 125], 'square', { color: BLUE, width: 2 })),
  );
  const now = await opened(
    await modifyPdf(sent, (doc) => {
      // Drawing, page box and comments all move by the same 100 and 50, so the page looks as
      // before while each coordinate on it is another.
      const [page] = doc.getPages();
      page.translateContent(100, 50);
      page.setMediaBox(100, 50, 300, 200);
      for (const { dict } of listPageAnnotations(doc, 0)) shiftAnnotation(dict, 100, 50);
    }),
  );
  const threads = await listComments(returned.proxy);
  const xfdf = writeCommentsXfdf(threads, 'A.pdf', returned.doc, await pageLooks(returned)).replace(without, '');
  const { places, shifts } = await matchXfdfPages(now, parseXml(xfdf)!);
  expect(await importXfdfComments(now.doc, xfdf, places, false, shifts)).toMatchObject({ added: 1 });
  // The notes come first, already shifted in the document. The square is drawn around [39, 104,
  // 91, 126], half its line width of 2 beyond the given rectangle, and adding 100 and 50 gives
  // [139, 154, 191, 176].
  expect(placesOn(now.doc)).toEqual([
    [300, 178, 322, 200],
    [300, 108, 322, 130],
    [139, 154, 191, 176],
  ]);
  for (const { proxy } of [returned, now]) void proxy.loadingTask.destroy();
});

test('comments from copies lie on the same words after the page came to other paper, and known ones come once', async () => {
  const made = await createPdf();
  const font = await made.embedFont(StandardFonts.Helvetica);
  const page = made.addPage([300, 200]);
  for (const [index, text] of ['Miete', 'Kaution', 'Garten'].entries())
    page.drawText(text, { x: 40, y: 150 - 40 * index, size: 12, font });
  const sent = await modifyPdf(await savePdf(made), (doc) => {
    addStickyNote(doc, 0, [200, 150], { color: BLUE, contents: 'Alt' });
    // Without a name the note has to be recognised by other means, although its rectangle has
    // doubled in the document.
    setEntries(listPageAnnotations(doc, 0)[0].dict, { NM: undefined });
  });
  const returned = await modifyPdf(sent, (doc) =>
    addShapeAnnotation(doc, 0, [40, 105, 90, 125], 'square', { color: BLUE, width: 2 }),
  );
  // Twice as large, and in the middle of a sheet that is 100 points higher.
  const now = await modifyPdf(sent, async (doc) => void (await fitToPaper(doc, [0], [600, 500])));

  const [doc, copy] = [await loadPdf(now), await loadPdf(returned)];
  const proxies = [await openRenderDocument(now), await openRenderDocument(returned)];
  const match = (await matchPages({ doc, proxy: proxies[0] }, { doc: copy, proxy: proxies[1] }))!;
  for (const proxy of proxies) void proxy.loadingTask.destroy();
  // The paper size is part of a page's mark, so the marks differ here. The page still counts as
  // the same because one scale and offset fit all its words.
  expect(match.same).toEqual(new Set([0]));
  await mergeCommentsFromPdf(doc, copy, match.places, false, match.shifts);
  // All coordinates are doubled: the note from [200, 128, 222, 150], the square from [39, 104, 91,
  // 126].
  expect(placesOn(doc)).toEqual([
    [400, 256, 444, 300],
    [78, 208, 182, 252],
  ]);
});
