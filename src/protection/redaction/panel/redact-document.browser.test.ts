/*
 * Runs redactDocument on small documents made on the spot and judges it by the stores it leaves
 * its traces in: notices, questions, progress, recent files and the open documents. Where a
 * question is expected, the call is not awaited, as redactDocument ends only after the answer; the
 * test polls for the question and then resolves it. The stores are shared by all tests here, so
 * open documents and notices are emptied after each.
 */
import { afterEach, expect, test } from 'vitest';
import { keepCommentDraft } from '../../../annotations/comments/list/comment-drafts.ts';
import { listComments } from '../../../annotations/comments/list-comments.ts';
import { numberedPages } from '../../../pages/pages-fixture.ts';
import { savePdf } from '../../../pdf/document.ts';
import { toastStore } from '../../../ui/notify.ts';
import { promptStore } from '../../../ui/prompt-store.ts';
import { storeKeys, WHOLE_PREFIX } from '../../../workspace/documents/device-store.ts';
import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { saveSession } from '../../../workspace/documents/recovery/session.ts';
import { redoEdit, undoEdit } from '../../../workspace/documents/undo.ts';
import { openDocumentBytes } from '../../../workspace/files/open-document.ts';
import { recentStore } from '../../../workspace/files/recent/recent-store.ts';
import { rawDocument } from '../../secrets-fixture.ts';
import { addRedactionMark } from '../redaction-marks.ts';
import { redactDocument, redactionRunStore } from './redact-document.ts';

afterEach(() => {
  documentStore.setState({ docs: [], active: null });
  toastStore.setState({ toasts: [] });
});

test('copies kept under the name before "Speichern unter" are named and deleted too', async () => {
  const doc = await numberedPages(1);
  addRedactionMark(doc, 0, { rect: [20, 30, 80, 60] }, { reason: '' });
  const id = (await openDocumentBytes('Befund Wolf.pdf', await savePdf(doc)))!;
  await recentStore.getState().remember(getDocument(id)!);
  // Does to the record what saving under another name would: the copy remembered just before still
  // has the old name, which is now found only in `formerNames`.
  documentStore.getState().patch(id, { name: 'Neu.pdf', formerNames: ['Befund Wolf.pdf'] });
  void redactDocument(id, { metadata: true, log: false });
  const offer = () => toastStore.getState().toasts.find(({ action }) => action?.label === 'Kopien löschen');
  await expect.poll(() => offer()?.text).toContain('„Befund Wolf.pdf“');
  // The action's work goes on after `run` returns, so the list is polled until it is empty.
  offer()?.action?.run();
  await expect.poll(() => recentStore.getState().items).toEqual([]);
});

test('copies of several redacted documents are offered in one notice, as many would cover the page', async () => {
  const doc = await numberedPages(1);
  addRedactionMark(doc, 0, { rect: [20, 30, 80, 60] }, { reason: '' });
  const bytes = await savePdf(doc);
  for (const name of ['Mai.pdf', 'Juni.pdf']) {
    const id = (await openDocumentBytes(name, bytes))!;
    await recentStore.getState().remember(getDocument(id)!);
    // Awaited one after the other, so the offer for the first document is already there when the
    // second one makes its own. That works because no question comes up here, which would keep the
    // call waiting.
    await redactDocument(id, { metadata: true, log: false });
  }
  const offers = toastStore.getState().toasts.filter(({ action }) => action?.label === 'Kopien löschen');
  // Compares the whole list, so a second notice would fail the test as well; the pattern also
  // wants the names in the order of the redactions.
  expect(offers.map(({ text }) => text)).toEqual([expect.stringMatching(/„Mai\.pdf“.*„Juni\.pdf“/)]);
  offers[0].action!.run();
  await expect.poll(() => recentStore.getState().items).toEqual([]);
});

test('a document whose name holds redacted words is renamed, so that exports and bookmarks are not titled after them', async () => {
  const { doc, page } = await rawDocument();
  // The word starts at (20, 300) in size 20, so the mark from (15, 290) to (90, 325) takes it in
  // as a whole.
  page('BT /Times 20 Tf 20 300 Td (Wolf) Tj ET');
  addRedactionMark(doc, 0, { rect: [15, 290, 90, 325] }, { reason: '' });
  const id = (await openDocumentBytes('Befund Wolf.pdf', await savePdf(doc)))!;
  void redactDocument(id, { metadata: true, log: false });
  // "rename" is among the choices only if the name in the report differs from the document's, that
  // is, if redacted words were found in it.
  const choices = () => promptStore.getState().confirm?.choices.map(({ key }) => key);
  await expect.poll(choices).toContain('rename');
  promptStore.getState().confirm!.resolve('rename');
  // The document is called "Befund Wolf (geschwärzt).pdf" by now. The answer replaces that with
  // the name from the report, where "[…]" stands for the word, and only if the document still has
  // the name that the redaction gave it.
  await expect.poll(() => getDocument(id)?.name).toBe('Befund […] (geschwärzt).pdf');
});

test('a reply that is still being typed is looked through, too, instead of coming into the redacted file unseen', async () => {
  const { doc, page, add, text } = await rawDocument();
  page('BT /Times 20 Tf 20 300 Td (Wolf) Tj ET', {
    Annots: [add({ Type: 'Annot', Subtype: 'Text', Rect: [300, 20, 320, 40], Contents: text('Frist?') })],
  });
  addRedactionMark(doc, 0, { rect: [15, 290, 90, 325] }, { reason: '' });
  const id = (await openDocumentBytes('Befund.pdf', await savePdf(doc)))!;
  const comment = (await listComments(getDocument(id)!.proxy)).find(({ contents }) => contents === 'Frist?')!;
  // Kept before the call, so writeDrafts puts the reply into the document at the very start, and
  // the search for remains finds it among the comments.
  keepCommentDraft(id, { mode: 'reply', text: 'Wolf fragen', comment });
  void redactDocument(id, { metadata: true, log: false });
  await expect.poll(() => promptStore.getState().confirm?.body ?? '').toContain('noch in Kommentaren');
  // Lets redactDocument go past the question and finish.
  promptStore.getState().confirm!.resolve('ok');
});

test('a reply that is typed while the redaction runs is looked through, too', async () => {
  const { doc, page, add, text } = await rawDocument();
  page('BT /Times 20 Tf 20 300 Td (Wolf) Tj ET', {
    Annots: [add({ Type: 'Annot', Subtype: 'Text', Rect: [300, 20, 320, 40], Contents: text('Frist?') })],
  });
  addRedactionMark(doc, 0, { rect: [15, 290, 90, 325] }, { reason: '' });
  const id = (await openDocumentBytes('Befund.pdf', await savePdf(doc)))!;
  const comment = (await listComments(getDocument(id)!.proxy)).find(({ contents }) => contents === 'Frist?')!;
  // The first entry for this document appears once redactBytes reports progress. By then the
  // drafts are written and the bytes taken, so this reply misses both and can only be found by the
  // later look at what was typed meanwhile.
  const stopWatching = redactionRunStore.subscribe((runs) => {
    if (!runs[id]) return;
    // Before the draft is kept, as further progress would call this again.
    stopWatching();
    keepCommentDraft(id, { mode: 'reply', text: 'Wolf fragen', comment });
  });
  void redactDocument(id, { metadata: true, log: false });
  await expect.poll(() => promptStore.getState().confirm?.body ?? '').toContain('während des Schwärzens geschrieben');
  promptStore.getState().confirm!.resolve('ok');
});

test('copies of a document that was saved while its redaction was undone are named when that is redone', async () => {
  const doc = await numberedPages(1);
  addRedactionMark(doc, 0, { rect: [20, 30, 80, 60] }, { reason: '' });
  const id = (await openDocumentBytes('Befund Wolf.pdf', await savePdf(doc)))!;
  // With no copies known, the redaction has nothing to offer. The notice expected at the end can
  // then come only from redoing it.
  await recentStore.getState().clear();
  await recentStore.getState().forget(...recentStore.getState().items);
  await redactDocument(id, { metadata: true, log: false });
  await undoEdit(id);
  // Remembered after the undo, when the document is unredacted again. The check below makes sure
  // that this alone brings no notice.
  await recentStore.getState().remember(getDocument(id)!);
  const offers = () => toastStore.getState().toasts.filter(({ action }) => action?.label === 'Kopien löschen');
  expect(offers()).toEqual([]);
  await redoEdit(id);
  await expect.poll(() => offers().map(({ text }) => text)).toEqual([expect.stringContaining('„Befund Wolf.pdf“')]);
});

test('redoing a redaction also replaces the copy that is kept against a crash', async () => {
  const doc = await numberedPages(1);
  const [page] = doc.getPages();
  // Of a large document, the device keeps one state whole, and of later ones only what is new in them.
  const picture = doc.context.register(doc.context.stream(new Uint8Array(9_000_000)));
  page.node.newXObject('Large', picture);
  addRedactionMark(doc, 0, { rect: [20, 30, 80, 60] }, { reason: '' });
  const id = (await openDocumentBytes('Befund Wolf.pdf', await savePdf(doc), { dirty: true }))!;
  // Counts only the keys that end with this document's id, as other documents may have whole
  // states on the device, too.
  const keptStates = async () => (await storeKeys(WHOLE_PREFIX)).filter((key) => key.endsWith(id)).length;
  await redactDocument(id, { metadata: true, log: false });
  await undoEdit(id);
  // Saved while the redaction is undone, so the state kept whole is the unredacted one. Without
  // it, the count of 0 after the redo would prove nothing.
  await saveSession();
  await expect.poll(keptStates).toBe(1);
  await redoEdit(id);
  await expect.poll(keptStates).toBe(0);
});
