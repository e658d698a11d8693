import { afterEach, expect, test } from 'vitest';
import { toastStore } from '../../ui/notify.ts';
import { promptStore } from '../../ui/prompt-store.ts';
import { closedDrafts, onTextLeaving } from '../../workspace/documents/closed-drafts.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { makeForm } from '../../workspace/documents/fixtures/form.ts';
import { draftRecords, reopenDrafts, writeDrafts } from '../../workspace/documents/open-drafts.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { loadOwnTexts } from '../own-text/own-text-hits.ts';
import { finishPlacement } from '../placement/finish-placement.ts';
import { draftFor, textPlacementStore } from '../placement/text-placement.ts';
import { isKnownToFail, isWritingText, keepUnlessWritten, keptTextStore, TEXT_DRAFT } from './kept-texts.ts';
import './open-text.ts';

afterEach(() => {
  documentStore.setState({ docs: [], active: null });
  keptTextStore.setState({ kept: [] });
  toastStore.setState({ toasts: [] });
});

const texts = () => keptTextStore.getState().kept.length;

test('whoever declines to change a signed document is left alone, and can still have the text back', async () => {
  const id = (await openDocumentBytes('Vertrag.pdf', await makeForm({ signed: true })))!;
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
  await expect.poll(() => isWritingText(id)).toBe(false);
  toastStore.getState().toasts[0].action?.run();
  expect(texts()).toBe(1);
});

test('text that can’t be written comes back, and isn’t tried again as it is', async () => {
  const id = (await openDocumentBytes('Brief.pdf', await makeForm()))!;
  const typed = {};
  const edit = editDocument(id, 'Text bearbeiten', () => {
    throw new Error('Kein Platz.');
  });
  expect(await keepUnlessWritten(id, edit, typed, {}, () => {})).toBe(false);
  expect([texts(), isKnownToFail(typed), isKnownToFail({ ...typed })]).toEqual([1, true, false]);
});

test('a text from before a crash is written by whoever saves before it is shown again', async () => {
  const id = (await openDocumentBytes('Brief.pdf', await makeForm()))!;
  const place = { documentId: id, page: 1, x: 50, y: 50, size: 11, cell: null, angle: 0 };
  reopenDrafts(id, { [TEXT_DRAFT]: { place: { open: place, draft: { ...draftFor(place), text: 'Grace' } } } });
  expect(texts()).toBe(1);
  expect(await writeDrafts(id, true)).toBe(true);
  const record = documentStore.getState().docs[0];
  expect((await loadOwnTexts(record, 1)).map(({ text }) => text.text)).toEqual(['Grace']);
});

test('a text that is taken over is kept at once, and only once', async () => {
  const id = (await openDocumentBytes('Brief.pdf', await makeForm()))!;
  const place = { documentId: id, page: 1, x: 50, y: 50, size: 11, cell: null, angle: 0 };
  textPlacementStore.getState().set(place, { ...draftFor(place), text: 'Grace' });
  const kept: unknown[] = [];
  onTextLeaving(() => kept.push([draftRecords(id), closedDrafts(id, 0)]));
  const writing = finishPlacement();
  await Promise.resolve();
  const draft = {
    name: TEXT_DRAFT,
    record: { place: { open: place, draft: expect.objectContaining({ text: 'Grace' }) } },
  };
  expect(kept).toEqual([[null, [draft]]]);
  await writing;
  expect([closedDrafts(id, 0), closedDrafts(id, 1)]).toMatchObject([[draft], []]);
});
