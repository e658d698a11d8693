/*
 * Browser tests that follow typed text from its editor into the PDF or, when the edit is declined
 * or throws, into `keptTextStore`, from where it can be opened again. Two tests hand
 * `keepUnlessWritten` an edit directly; the others go through the placement store,
 * `finishPlacement` or the draft functions and read the written texts back out of the document.
 * The stores are shared module state, so a test that leaves something in them affects the next
 * one.
 */
import { rgb } from '@cantoo/pdf-lib';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { loadPageSlots } from '../../forms/slots/page-slots.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { toastStore } from '../../ui/notify.ts';
import { promptStore } from '../../ui/prompt-store.ts';
import { openTestDocument, showDocument } from '../../viewer/view-fixture.tsx';
import { closedDrafts, onTextLeaving } from '../../workspace/documents/closed-drafts.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { makeForm } from '../../workspace/documents/fixtures/form.ts';
import { draftRecords, reopenDrafts, writeDrafts } from '../../workspace/documents/open-drafts.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { contribute } from '../../workspace/tools/contributed.ts';
import { loadOwnTexts } from '../own-text/own-text-hits.ts';
import { finishPlacement } from '../placement/finish-placement.ts';
import { draftFor, placementForSlot, textPlacementStore } from '../placement/text-placement.ts';
import { isKnownToFail, isWritingText, keepUnlessWritten, keptTextStore, TEXT_DRAFT } from './kept-texts.ts';
import { openPlacement } from './open-text.ts';
import { TextEditors } from './text-editors.tsx';

beforeAll(() => contribute({ mainViewParts: [async () => TextEditors] }));
// `textPlacementStore` isn't reset here, so a test that leaves an editor open has to close it
// itself.
afterEach(() => {
  documentStore.setState({ docs: [], active: null });
  keptTextStore.setState({ kept: [] });
  toastStore.setState({ toasts: [] });
});

/**
 * Counts across all documents, and leaves out text whose edit is still running.
 */
const texts = () => keptTextStore.getState().kept.length;

test('whoever declines to change a signed document is left alone, and can still have the text back', async () => {
  const id = (await openDocumentBytes('Vertrag.pdf', await makeForm({ signed: true })))!;
  // Not awaited yet: the edit waits for the answer to the prompt, which is given further down.
  const writing = keepUnlessWritten(
    id,
    editDocument(id, 'Text bearbeiten', () => {}),
    {},
    {},
    () => {},
  );
  await expect.poll(() => promptStore.getState().confirm).toBeTruthy();
  promptStore.getState().confirm!.resolve('cancel');
  expect(await writing).toBe(false);
  // Whoever wanted to close the document finds out that something is left.
  expect([isWritingText(id), texts()]).toEqual([true, 0]);
  // `awaitWriting` lets go of a declined edit in a timer, so this turns false a moment after the
  // promise has settled.
  await expect.poll(() => isWritingText(id)).toBe(false);
  toastStore.getState().toasts[0].action?.run();
  expect(texts()).toBe(1);
});

// Failure is remembered by object identity in a `WeakSet`: the same `typed` object is known to
// fail, while a copy with equal content counts as new and may be tried.
test('text that can’t be written comes back, and isn’t tried again as it is', async () => {
  const id = (await openDocumentBytes('Brief.pdf', await makeForm()))!;
  const typed = {};
  const edit = editDocument(id, 'Text bearbeiten', () => {
    throw new Error('Kein Platz.');
  });
  expect(await keepUnlessWritten(id, edit, typed, {}, () => {})).toBe(false);
  expect([texts(), isKnownToFail(typed), isKnownToFail({ ...typed })]).toEqual([1, true, false]);
});

test('entries after a text that can’t be written are written, and it opens again at its place or in the end', async () => {
  const pdf = await createPdf();
  const page = pdf.addPage([300, 300]);
  const border = { width: 18, height: 18, borderWidth: 1, borderColor: rgb(0, 0, 0) };
  // Three rows of six touching boxes, 18 points apart, from x = 50 to 158. Eight characters are
  // too many for one row, which is what makes the first entry fail.
  for (const y of [200, 150, 100])
    for (let box = 0; box < 6; box++) page.drawRectangle({ x: 50 + 18 * box, y, ...border });
  const doc = await openTestDocument(await savePdf(pdf));
  const shown = await showDocument(doc);
  try {
    const rows = (await loadPageSlots(doc, 1)).slots.filter(({ letterPlaces }) => letterPlaces?.length === 6);
    const places = rows.map((slot) => placementForSlot(doc.id, 1, slot));
    // Null while no editor is open, so an empty string means that one is open with nothing typed
    // yet.
    const typed = () => textPlacementStore.getState().open && textPlacementStore.getState().draft.text;
    const type = (text: string) => textPlacementStore.getState().patch({ text }, true);
    const opened: (string | null)[] = [];
    // Logs each state of the store, because a kept text that opened only briefly between two
    // entries would not show in the final state.
    const stop = textPlacementStore.subscribe(() => opened.push(typed()));
    openPlacement(places[0]);
    type('12345678');
    // The picture that is later marked as refused is a clone of the sheet in the page, so the
    // sheet must have been drawn with the text before the editor closes.
    await expect.poll(() => document.querySelector('.pv-text-sheet')?.textContent).toContain('12345678');
    await finishPlacement('down');
    expect([typed(), texts()]).toEqual(['', 1]);
    const refused = () => document.querySelector('.pv-text-refused')?.textContent;
    expect(refused()).toContain('12345678');
    // Typing the first entry was logged too and would make the check below fail.
    opened.length = 0;
    type('A');
    await finishPlacement('down');
    expect([typed(), texts()]).toEqual(['', 1]);
    // Between two entries it would take what is typed for the next one.
    expect(opened).not.toContain('12345678');
    stop();
    // Going back to the first row opens the kept text instead of an empty draft. It then leaves
    // the store, which also removes its marked picture.
    openPlacement(places[0]);
    expect([typed(), refused()]).toEqual(['12345678', undefined]);
    openPlacement(places[2]);
    type('B');
    // Counted after the refused text has been left a second time. Without a direction no next row
    // opens, so the kept text returns, and that must add no further notice.
    const notices = toastStore.getState().toasts.length;
    await finishPlacement();
    await expect.poll(typed).toBe('12345678');
    expect(toastStore.getState().toasts).toHaveLength(notices);
    expect((await loadOwnTexts(documentStore.getState().docs[0], 1)).map(({ text }) => text.text)).toEqual(['A', 'B']);
  } finally {
    textPlacementStore.getState().set(null);
    shown.close();
  }
});

test('a text from before a crash is written by whoever saves before it is shown again', async () => {
  const id = (await openDocumentBytes('Brief.pdf', await makeForm()))!;
  const place = { documentId: id, page: 1, x: 50, y: 50, size: 11, cell: null, angle: 0 };
  // Puts the record among the kept texts without opening an editor; no view is shown in this test.
  reopenDrafts(id, { [TEXT_DRAFT]: { place: { open: place, draft: { ...draftFor(place), text: 'Grace' } } } });
  expect(texts()).toBe(1);
  // With no editor open, the writer first moves the kept text into the placement store and then
  // writes it from there.
  expect(await writeDrafts(id, true)).toBe(true);
  const record = documentStore.getState().docs[0];
  expect((await loadOwnTexts(record, 1)).map(({ text }) => text.text)).toEqual(['Grace']);
});

test('a text that is taken over is kept at once, and only once', async () => {
  const id = (await openDocumentBytes('Brief.pdf', await makeForm()))!;
  const place = { documentId: id, page: 1, x: 50, y: 50, size: 11, cell: null, angle: 0 };
  textPlacementStore.getState().set(place, { ...draftFor(place), text: 'Grace' });
  const kept: unknown[] = [];
  // Takes both lists in the same call, at the moment the text leaves its editor: it must be among
  // the closed drafts and no longer among the open ones. A single entry in `kept` also proves that
  // the listener ran once.
  onTextLeaving(() => kept.push([draftRecords(id), closedDrafts(id, 0)]));
  const writing = finishPlacement();
  // Gives way for one microtask only, so the check below doesn't wait for the edit to end.
  await Promise.resolve();
  const draft = {
    name: TEXT_DRAFT,
    record: { place: { open: place, draft: expect.objectContaining({ text: 'Grace' }) } },
  };
  expect(kept).toEqual([[null, [draft]]]);
  await writing;
  // The record outlasts the edit when asked for with 0, and is gone when asked for with 1.
  expect([closedDrafts(id, 0), closedDrafts(id, 1)]).toMatchObject([[draft], []]);
});
