/*
 * Checks what becomes of the answers to a highlight that is deleted on the page. Both tests
 * contribute deleteAnswers as a converter, put a deletion into the engine's pending input and
 * save, which runs it on the bytes written. Unlocked answers go with their highlight, while a
 * locked one is cut loose from it and stays.
 */
import { expect, test } from 'vitest';
import { ANNOT_FLAGS, annotFlags } from '../../../pdf/annotations/annotation-look.ts';
import { loadPdf, modifyPdf } from '../../../pdf/document.ts';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { addDrawing, bytesWithInput } from '../../../workspace/documents/pending-input.ts';
import { contribute } from '../../../workspace/tools/contributed.ts';
import { setEntries, textOf } from '../../appearances/annotation-entries.ts';
import { addReply } from '../../builders/add-annotations.ts';
import { namedAnnotations } from '../../builders/annotation-names.ts';
import { listPageAnnotations } from '../../builders/find-annotation.ts';
import { settledAmong } from '../../builders/settled-comments.ts';
import { BLUE, blankPages, COMMENT_KINDS, idsOn } from '../../comment-fixture.ts';
import { deleteAnswers } from './delete-answers.ts';

test("a highlight that is deleted on the page takes its answers along, and copies don't bring it back", async () => {
  contribute({ converters: { deletedDrawings: async () => deleteAnswers } });
  let ids: string[] = [];
  const bytes = await modifyPdf(await blankPages(), (doc) => {
    COMMENT_KINDS.highlight(doc);
    COMMENT_KINDS.note(doc);
    // The ids are read anew for each reply: "Stimmt." answers the highlight, "Danke!" the last
    // annotation by then, which is "Stimmt.". So removing direct answers alone would leave one
    // behind.
    for (const contents of ['Stimmt.', 'Danke!'])
      addReply(doc, 0, idsOn(doc).at(contents === 'Danke!' ? -1 : 0)!, { color: BLUE, contents });
    ids = idsOn(doc);
  });
  const proxy = await openRenderDocument(bytes);
  addDrawing(proxy, { id: ids[0], deleted: true, pageIndex: 0, popupRef: '' });
  const saved = await loadPdf(await bytesWithInput({ bytes, proxy }));
  await proxy.loadingTask.destroy();
  expect(idsOn(saved)).toEqual([ids[1]]);
  // The name comes from the file before the deletion, as the saved one no longer has the
  // highlight. Its entry among the settled comments is what tells a copy that it was dealt with.
  const [{ name }] = namedAnnotations(await loadPdf(bytes), 0);
  expect(settledAmong(saved, [{ comment: 'highlight', name, text: '', isPresent: false }]).size).toBe(1);
});

test('a locked answer outlives the highlight that is deleted on the page, as a note that can be seen', async () => {
  contribute({ converters: { deletedDrawings: async () => deleteAnswers } });
  let ids: string[] = [];
  const bytes = await modifyPdf(await blankPages(), (doc) => {
    COMMENT_KINDS.highlight(doc);
    for (const contents of ['Stimmt.', 'Frist beachten!']) addReply(doc, 0, idsOn(doc)[0], { color: BLUE, contents });
    ids = idsOn(doc);
    // Index 2 is the second reply, after the highlight and "Stimmt.".
    setEntries(listPageAnnotations(doc, 0)[2].dict, { F: ANNOT_FLAGS.hidden | ANNOT_FLAGS.locked });
  });
  const proxy = await openRenderDocument(bytes);
  addDrawing(proxy, { id: ids[0], deleted: true, pageIndex: 0, popupRef: '' });
  const saved = await loadPdf(await bytesWithInput({ bytes, proxy }));
  await proxy.loadingTask.destroy();
  const left = listPageAnnotations(saved, 0).map(({ dict }) => [textOf(dict, 'Contents'), annotFlags(dict)]);
  // Only the hidden flag is cleared. Without its IRT entry, the second search for answers passes
  // this one over.
  expect(left).toEqual([['Frist beachten!', ANNOT_FLAGS.locked]]);
});
