/*
 * Builds annotations as other programs may leave them and checks that the list of comments still
 * shows them in full. The documents are put together from raw entries, saved, and read again
 * through the render engine, as the list reads them. One case follows a text kept in a pop-up
 * through listing, merging and rewording.
 */
import { expect, test } from 'vitest';
import { loadPdf, modifyPdf, savePdf } from '../../pdf/document.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { setEntries } from '../appearances/annotation-entries.ts';
import { addAnnotation } from '../builders/annotation-fields.ts';
import { setAnnotationContents } from '../builders/change-annotation.ts';
import { listPageAnnotations } from '../builders/find-annotation.ts';
import { blankPages, idsOn } from '../comment-fixture.ts';
import { mergeCommentsFromPdf } from './exchange/merge-comments.ts';
import { listComments } from './list-comments.ts';

/**
 * Opens a render document of its own for each call. `finally` destroys it even when listing fails.
 */
async function textsOf(bytes: Uint8Array): Promise<string[]> {
  const proxy = await openRenderDocument(bytes);
  const comments = await listComments(proxy).finally(() => proxy.loadingTask.destroy());
  return comments.map(({ contents }) => contents);
}

test('a recorded comment names its author', async () => {
  const bytes = await modifyPdf(await blankPages(), (doc) => {
    addAnnotation(doc, 0, { Subtype: 'Sound', Rect: [50, 50, 70, 70], T: pdfText('Jörg') });
  });
  const proxy = await openRenderDocument(bytes);
  expect(await listComments(proxy)).toMatchObject([{ subtype: 'Sound', author: 'Jörg' }]);
  void proxy.loadingTask.destroy();
});

// The text stands in the pop-up's `Contents`, while the square that it belongs to has none.
test('a text that stands only in the pop-up of a comment is listed, comes along once, and changes', async () => {
  const blank = await blankPages();
  const returned = await modifyPdf(blank, (doc) => {
    const square = addAnnotation(doc, 0, { Subtype: 'Square', Rect: [50, 50, 90, 90], T: pdfText('Jörg') });
    const popup = { Subtype: 'Popup', Rect: [200, 50, 290, 90], Parent: square, Contents: pdfText('Tür breiter') };
    // The two refer to each other. The square has to exist first, so that the pop-up can name it
    // as `Parent`; its own `Popup` entry is added afterwards.
    setEntries(listPageAnnotations(doc, 0)[0].dict, { Popup: addAnnotation(doc, 0, popup) });
  });
  expect(await textsOf(returned)).toEqual(['Tür breiter']);

  const doc = await loadPdf(blank);
  // The same returned file is merged twice into one document. The first time adds 1 comment, the
  // second adds 0 because it is already there.
  for (const added of [1, 0]) expect(await mergeCommentsFromPdf(doc, await loadPdf(returned))).toMatchObject({ added });
  expect(await textsOf(await savePdf(doc))).toEqual(['Tür breiter']);

  const reworded = await modifyPdf(returned, (copy) => setAnnotationContents(copy, 0, idsOn(copy)[0], 'Tür schmaler'));
  expect(await textsOf(reworded)).toEqual(['Tür schmaler']);
  // The old wording must be gone from each annotation on the page, or the pop-up would still hold
  // it. It is searched for in the encoded form in which the entries are printed.
  expect(JSON.stringify(listPageAnnotations(await loadPdf(reworded), 0).map(({ dict }) => `${dict}`))).not.toContain(
    `${pdfText('Tür breiter')}`,
  );
});
