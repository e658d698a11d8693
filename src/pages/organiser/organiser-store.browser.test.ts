/*
 * Tests the organiser's store against real documents, above all that commands, selection and
 * pictures stick to pages and not to indices. Edits are started without waiting for them, then
 * mixed with undo, saving, other tools or a second organiser. The page objects serve as ids: a
 * test keeps an early `pages` array and looks up later pages in it, so the expected numbers are
 * positions in that earlier order.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { savePdf } from '../../pdf/document.ts';
import { undoLast } from '../../viewer/undo-commands.ts';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { writeDrafts } from '../../workspace/documents/open-drafts.ts';
import { redoEdit, undoEdit } from '../../workspace/documents/undo.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { cropMargins } from '../format/crop-commands.ts';
import { numberedPages } from '../pages-fixture.ts';
import { createOrganiser } from './organiser-store.ts';
import { insertBlank, move, remove } from './page-edits.ts';
import { selectOnly } from './selection.ts';

afterEach(() => documentStore.setState({ docs: [], active: null }));

test('undo and redo bring back the pictures that the pages had, and the selection stays on its pages', async () => {
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(await numberedPages(4))))!;
  const { store, edit, followDocument } = createOrganiser(id, getDocument(id)!.proxy);
  // Stands in for the drawing of tiles. It fills the look objects in place, so a look that was
  // remembered for an earlier state keeps its picture, and the name tells in which round it was
  // drawn.
  const drawAll = (state: string) => {
    for (const { look } of store.getState().pages) {
      if (!look.drawnWidth)
        Object.assign(look, { picture: Object.assign(new Image(), { alt: state }), drawnWidth: 160 });
    }
  };
  // A turned page still has its old picture but no drawnWidth, which is why the width decides here
  // and not the picture.
  const pictures = () => store.getState().pages.map(({ look }) => (look.drawnWidth ? look.picture?.alt : 'to draw'));

  drawAll('first');
  await edit('Drehen', { kind: 'rotate', pages: [2], turn: 90 });
  expect(pictures()).toEqual(['first', 'first', 'to draw', 'first']);
  drawAll('turned');
  // The page turned before moves from index 2 to 1 and takes its picture along.
  await edit('Löschen', { kind: 'delete', pages: [0] });
  expect(pictures()).toEqual(['first', 'turned', 'first']);
  // Index 1 is the turned page. Once the deleted first page is back, the same page has index 2.
  store.setState({ selected: new Set([1]) });

  await undoEdit(id);
  // Nothing subscribes this organiser to the document store, so it has to be told after undo and
  // redo. Its own edits follow by themselves.
  followDocument();
  expect(pictures()).toEqual(['first', 'first', 'turned', 'first']);
  expect([...store.getState().selected]).toEqual([2]);
  await undoEdit(id);
  followDocument();
  expect(pictures()).toEqual(['first', 'first', 'first', 'first']);
  await redoEdit(id);
  followDocument();
  expect(pictures()).toEqual(['first', 'first', 'turned', 'first']);
});

test('whoever saves or undoes right after deleting pages quickly means the document without all of them', async () => {
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(await numberedPages(6))))!;
  const organiser = createOrganiser(id, getDocument(id)!.proxy);
  const deleteQuickly = () => {
    // Both indices are meant in the order shown at the call. The second command still hits the
    // second page, although that one has moved to index 0 by the time it runs.
    for (const index of [0, 1]) void remove(organiser, [index]);
  };
  deleteQuickly();
  await writeDrafts(id);
  expect(getDocument(id)?.proxy.numPages).toBe(4);
  const { pages } = organiser.store.getState();
  deleteQuickly();
  const undone = undoLast(id);
  // Called while the store still shows four pages, so index 3 is the last of them. The undo before
  // it takes back only the second deletion: of 0 to 3, pages 0 and 3 are gone and 1 and 2 remain.
  void remove(organiser, [3]);
  await undone;
  await writeDrafts(id);
  // Only the one that was deleted right before is back.
  expect(organiser.store.getState().pages.map((page) => pages.indexOf(page))).toEqual([1, 2]);
});

test('a page that is chosen while another one is still being moved or deleted stays chosen', async () => {
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(await numberedPages(6))))!;
  const organiser = createOrganiser(id, getDocument(id)!.proxy);
  const { store } = organiser;
  const { pages } = store.getState();
  // Translates the selected indices into positions in the first order, so that the result can be
  // compared across edits.
  const chosen = () => [...store.getState().selected].map((index) => pages.indexOf(store.getState().pages[index]));

  store.setState(selectOnly([1]));
  const moving = move(organiser, [1], 4);
  await Promise.resolve();
  // The move is called but not finished. When it ends, it must not put the selection back on the
  // page it moved.
  store.setState(selectOnly([2]));
  await moving;
  expect(chosen()).toEqual([2]);

  const deleting = remove(organiser, [0]);
  // Deleting the first page shifts these two to indices 2 and 3, yet they have to be the same
  // pages as before.
  store.setState({ selected: new Set([3, 4]) });
  const meant = chosen();
  await deleting;
  expect(chosen()).toEqual(meant);
});

test('a page that is deleted while all are still being cropped goes once they are', async () => {
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(await numberedPages(3))))!;
  const organiser = createOrganiser(id, getDocument(id)!.proxy);
  const { pages } = organiser.store.getState();
  const margins = { top: 10, right: 10, bottom: 10, left: 10 };
  // Not awaited, so the deletion is given while the crop is still pending. The undo labels below,
  // oldest first, prove that it waited its turn.
  void organiser.reshape([0, 1, 2], (pageIndices) => cropMargins(id, { pageIndices, margins }));
  await remove(organiser, [1]);
  expect(organiser.store.getState().pages.map((page) => pages.indexOf(page))).toEqual([0, 2]);
  expect(getDocument(id)?.undo.map(({ label }) => label)).toEqual(['Seiten zuschneiden', 'Seite löschen']);
});

test('pages chosen while another tool still works on them are deleted, and new ones come where they were meant', async () => {
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(await numberedPages(4))))!;
  const organiser = createOrganiser(id, getDocument(id)!.proxy);
  const { pages } = organiser.store.getState();
  const numbering = () => void editDocument(id, 'Nummerieren', (doc) => doc.getPage(0).drawText('1'));
  numbering();
  void remove(organiser, [1]);
  // Place 1 means the gap before page 1, which is deleted first. The next page behind the gap that
  // still exists is page 2, so the blank one lands before that. It shows up as -1 because the
  // early array doesn't know it.
  void insertBlank(organiser, 1);
  await writeDrafts(id);
  const now = () => organiser.store.getState().pages.map((page) => pages.indexOf(page));
  expect(now()).toEqual([0, -1, 2, 3]);

  // Those of an organiser that was closed are moved while the next one is open.
  void move(organiser, [3], 0);
  // Opened before the move above is written, so it starts with the old order. The move makes it 3,
  // 0, 1, 2, and deleting what was shown first leaves 3, 1, 2.
  const next = createOrganiser(id, getDocument(id)!.proxy);
  const shown = next.store.getState().pages;
  // The announced step is dropped as soon as the move's edit is over. The second organiser must
  // therefore follow at the moment the document changes, or it would take the pages as unmoved and
  // delete the wrong one.
  onTestFinished(documentStore.subscribe(next.followDocument));
  await remove(next, [0]);
  expect(next.store.getState().pages.map((page) => shown.indexOf(page))).toEqual([3, 1, 2]);
});
