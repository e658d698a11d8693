/*
 * Runs undo and redo in the browser on real documents and checks in which order steps go and come
 * back: once across a text box and a step of the document, once when they are asked for faster
 * than they can be done. Each test puts its view in `shown`, which is closed after it.
 */
import { afterEach, expect, test } from 'vitest';
import { getDocument } from '../workspace/documents/document-store.ts';
import { currentBytes, editDocument } from '../workspace/documents/edit-document.ts';
import { lastingEdit } from '../workspace/documents/lasting-edit.ts';
import { redoLast, undoLast } from './undo-commands.ts';
import {
  A5,
  beginTextBox,
  makePages,
  openTestDocument,
  type ShownView,
  showDocument,
  textBoxesIn,
  type,
  until,
} from './view-fixture.tsx';

let shown: ShownView;
afterEach(() => shown.close());

test('what was drawn after a step of the document comes back after it, also when both were undone', async () => {
  const { id } = await openTestDocument(await makePages([A5]));
  shown = await showDocument(getDocument(id)!);
  await editDocument(id, 'Leere Seite', (doc) => void doc.addPage());
  await until(() => shown.entry.viewer.pagesCount === 2 && shown.entry.editor);
  await beginTextBox(shown, id);
  type('Bitte prüfen');
  // The number of pages, then the text boxes as they are in the document's current bytes, not as
  // the page shows them.
  const state = async () => [
    getDocument(id)!.proxy.numPages,
    ...(await textBoxesIn(await currentBytes(getDocument(id)!))),
  ];
  const seen = [await state()];
  for (const step of [undoLast, undoLast, redoLast, redoLast]) {
    await step(id);
    seen.push(await state());
  }
  expect(seen).toEqual([[2, 'Bitte prüfen'], [2], [1], [2], [2, 'Bitte prüfen']]);
});

test('undo takes back what was done before it was asked for, also when more is done until its turn', async () => {
  const { id } = await openTestDocument(await makePages([A5]));
  shown = await showDocument(getDocument(id)!);
  let goOn = () => {};
  // Holds back the first edit, and with it all behind it, until everything has been asked for.
  const slow = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const addPage = lastingEdit('testPage', (documentId, width: number) =>
    editDocument(documentId, 'Leere Seite', async (doc) => {
      await slow;
      doc.addPage([width, 500]);
    }),
  );
  // In order: add 100, undo, add 200, add 300, undo. The first undo takes back 100 and the second
  // 300, which leaves the original page and the one 200 wide.
  const done: Promise<unknown>[] = [addPage(id, 100)];
  for (const next of [() => undoLast(id), () => addPage(id, 200), () => addPage(id, 300), () => undoLast(id)]) {
    // As the next press or key comes: in a turn of its own.
    await new Promise((resolve) => setTimeout(resolve));
    done.push(next());
  }
  goOn();
  await Promise.all(done);
  const { proxy } = getDocument(id)!;
  expect([proxy.numPages, (await proxy.getPage(2)).view[2]]).toEqual([2, 200]);
});
