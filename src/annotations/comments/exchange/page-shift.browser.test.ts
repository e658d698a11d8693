import { StandardFonts } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { fitToPaper } from '../../../pages/format/fit-to-paper.ts';
import { createPdf, loadPdf, modifyPdf, savePdf } from '../../../pdf/document.ts';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { rectOf, setEntries } from '../../appearances/annotation-entries.ts';
import { addShapeAnnotation, addStickyNote } from '../../builders/add-annotations.ts';
import { listPageAnnotations } from '../../builders/find-annotation.ts';
import { BLUE } from '../../comment-fixture.ts';
import { matchPages } from './match-pages.ts';
import { mergeCommentsFromPdf } from './merge-comments.ts';

test('comments from copies lie on the same words after the page came to other paper, and known ones come once', async () => {
  const made = await createPdf();
  const font = await made.embedFont(StandardFonts.Helvetica);
  const page = made.addPage([300, 200]);
  for (const [index, text] of ['Miete', 'Kaution', 'Garten'].entries())
    page.drawText(text, { x: 40, y: 150 - 40 * index, size: 12, font });
  const sent = await modifyPdf(await savePdf(made), (doc) => {
    addStickyNote(doc, 0, [200, 150], { color: BLUE, contents: 'Alt' });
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
  expect(match.same).toEqual(new Set([0]));
  await mergeCommentsFromPdf(doc, copy, match.places, false, match.shifts);
  const places = listPageAnnotations(doc, 0).map(({ dict }) => rectOf(dict).map(Math.round));
  expect(places).toEqual([
    [400, 256, 444, 300],
    [78, 208, 182, 252],
  ]);
});
