/*
 * Imports returned comment files the way a person does: a document is opened in the workspace, a
 * stubbed file picker hands over the returned file, and importComments runs against the real
 * stores. An import that asks a question stays pending until the question is answered, so such a
 * test keeps the promise, polls promptStore for the dialog, resolves it and then awaits the
 * import. What came of it is read from the document's undo steps and from the toasts. The stores
 * are shared between the tests and are emptied after each one.
 */
import { PDFHexString, PDFName, PDFNumber } from '@cantoo/pdf-lib';
import { afterEach, expect, test, vi } from 'vitest';
import { createPdf, loadPdf, modifyPdf, savePdf } from '../../../pdf/document.ts';
import { DEFAULT_PERMISSIONS } from '../../../pdf/encryption/protection-record.ts';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { toastStore } from '../../../ui/notify.ts';
import { promptStore } from '../../../ui/prompt-store.ts';
import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { editDocument } from '../../../workspace/documents/edit-document.ts';
import { makeForm } from '../../../workspace/documents/fixtures/form.ts';
import { openDocumentBytes } from '../../../workspace/files/open-document.ts';
import { bytesForSaving } from '../../../workspace/files/saving/bytes-for-saving.ts';
import { contribute } from '../../../workspace/tools/contributed.ts';
import { addStickyNote } from '../../builders/add-annotations.ts';
import { BLUE, blankPages } from '../../comment-fixture.ts';
import { annotations } from '../../contributions.ts';
import { addComment, deleteComment } from '../comment-commands.ts';
import { listComments } from '../list-comments.ts';
import { importComments } from './exchange-commands.ts';
import { pageLooks } from './match-pages.ts';
import { writeCommentsXfdf } from './write-xfdf.ts';

afterEach(() => {
  // Otherwise the stubbed picker would still hand out its file in the next test.
  vi.unstubAllGlobals();
  documentStore.setState({ docs: [], active: null });
  toastStore.setState({ toasts: [] });
});

/** The next file that the person picks. */
function pick(content: Uint8Array | string, name: string): void {
  const file = new File([content as Uint8Array<ArrayBuffer>], name);
  // The stub stays in place until the next call replaces it, so a test that imports twice picks
  // anew before the second import.
  vi.stubGlobal('showOpenFilePicker', async () => [{ name, getFile: async () => file }]);
}

test('a returned copy without new comments leaves the document as it is', async () => {
  const bytes = await blankPages();
  const commented = await modifyPdf(bytes, (doc) => addStickyNote(doc, 0, [50, 50], { color: BLUE, contents: 'Neu' }));
  const id = (await openDocumentBytes('Kapitel.pdf', bytes))!;
  // The rows build on each other in one document. The number is the total of undo steps: the
  // commented copy brings the first, and the same copy again adds none.
  const answers: [Uint8Array, notice: string, steps: number][] = [
    [bytes, 'Keine neuen Kommentare.', 0],
    [commented, 'Ein Kommentar übernommen.', 1],
    [commented, 'Keine neuen Kommentare.', 1],
  ];
  for (const [returned, notice, steps] of answers) {
    pick(returned, 'Kopie.pdf');
    await importComments(id, 'Kommentare einlesen');
    expect(toastStore.getState().toasts.at(-1)).toMatchObject({ text: notice });
    // An import that finds nothing must leave neither an undo step nor the mark of unsaved
    // changes.
    expect(getDocument(id)).toMatchObject({ dirty: steps > 0, undo: { length: steps } });
  }
});

test('an XFDF file that names another PDF is read in only after a question', async () => {
  const bytes = await modifyPdf(await blankPages(), ({ context }) => {
    // An identifier has two halves, and the comparison takes the first, so 'cd34' plays no part
    // when the file names its original.
    context.trailerInfo.ID = context.obj([PDFHexString.of('ab12'), PDFHexString.of('cd34')]);
  });
  const id = (await openDocumentBytes('Vertrag.pdf', bytes))!;
  // The identifier also serves as the comment's name, so the two files carry different comments.
  const xfdf = (original: string) =>
    `<xfdf xmlns="http://ns.adobe.com/xfdf/"><ids original="${original}" modified="FF"/><annots><text page="0" rect="9,9,29,29" name="${original}"/></annots></xfdf>`;
  pick(xfdf('EF56'), 'Anderer.xfdf');
  // Not awaited here, as the import can't end before its question is answered below.
  const importing = importComments(id, 'Kommentare einlesen');
  await expect.poll(() => promptStore.getState().confirm?.body).toContain('zu einem anderen PDF');
  promptStore.getState().confirm!.resolve('skip');
  await importing;
  expect(getDocument(id)!.undo).toHaveLength(0);
  // 'AB12' stands for the same bytes as the 'ab12' in the document, so no question comes up and
  // the comment is taken at once.
  pick(xfdf('AB12'), 'Vertrag.xfdf');
  await importComments(id, 'Kommentare einlesen');
  expect(getDocument(id)!.undo).toHaveLength(1);
});

// The words are what the document's pages say now; the copy was made on 'Anlieger' and 'Kosten'.
// With 'Anwohner' and 'Kosten' the second page still gives the places, so the commented first page
// is asked about by number. With 'Miete' and 'Kaution' no page matches, and the question is about
// the whole file.
test.each([
  ['one of two pages was rewritten since', ['Anwohner', 'Kosten'], 'Seite 1 von „Rat.xfdf“ hat nicht denselben Inhalt'],
  ['it was made on other pages', ['Miete', 'Kaution'], 'Keine Seite von „Rat.xfdf“ gleicht einer Seite'],
  ['the pages are still the same', ['Anlieger', 'Kosten'], undefined],
])('an XFDF file asks before its comments come to other words: %s', async (_, words, question) => {
  const showing = async (texts: string[]) => {
    const doc = await createPdf();
    for (const text of texts) doc.addPage([300, 200]).drawText(text, { x: 20, y: 100 });
    return savePdf(doc);
  };
  // The note is on the first page, so a change there matters to the import.
  const original = await modifyPdf(await showing(['Anlieger', 'Kosten']), (doc) =>
    addStickyNote(doc, 0, [50, 50], { color: BLUE, contents: 'Neu' }),
  );
  const [doc, proxy] = [await loadPdf(original), await openRenderDocument(original)];
  // The looks of the pages go into the XFDF file; the later comparison with the document's pages
  // rests on them.
  const xfdf = writeCommentsXfdf(await listComments(proxy), 'Rat.pdf', doc, await pageLooks({ doc, proxy }));
  void proxy.loadingTask.destroy();
  const id = (await openDocumentBytes('Rat.pdf', await showing(words)))!;
  pick(xfdf, 'Rat.xfdf');
  const importing = importComments(id, 'Kommentare einlesen');
  if (question) {
    await expect.poll(() => promptStore.getState().confirm?.body).toContain(question);
    promptStore.getState().confirm!.resolve('skip');
  }
  await importing;
  // A skipped file leaves no undo step; without a question the import makes one.
  expect(getDocument(id)!.undo).toHaveLength(question ? 0 : 1);
});

test('comments that come to a page with other words all the same are named, those on the same page are not', async () => {
  const showing = async (texts: string[]) => {
    const doc = await createPdf();
    for (const text of texts) doc.addPage([300, 200]).drawText(text, { x: 20, y: 100 });
    return savePdf(doc);
  };
  const returned = await modifyPdf(await showing(['Anlieger', 'Kosten']), (doc) => {
    // One note lands on the page that is unchanged and two on the page that now says 'Vergabe'
    // instead of 'Kosten'.
    for (const pageIndex of [0, 1, 1]) {
      const contents = `${pageIndex ? 'Zu hoch' : 'Wer?'} 👍`;
      addStickyNote(doc, pageIndex, [50, 50], { color: BLUE, author: 'Şule', contents });
    }
  });
  const id = (await openDocumentBytes('Rat.pdf', await showing(['Anlieger', 'Vergabe'])))!;
  pick(returned, 'Rat (Şule).pdf');
  const importing = importComments(id, 'Kommentare einlesen');
  await expect.poll(() => promptStore.getState().confirm?.body).toContain('Seite 2 von „Rat (Şule).pdf“');
  // Taking the file anyway keeps its second page listed as one that shows something else, and the
  // lasting notice is built from that.
  promptStore.getState().confirm!.resolve('take');
  await importing;
  const named = 'Notiz von Şule „Zu hoch 👍“ (Seite 2)';
  // The lasting notice comes first because readIn shows the unsure places before the result.
  expect(toastStore.getState().toasts.map(({ text, lasting = false }) => [text, lasting])).toEqual([
    [expect.stringMatching(/^Diese Kommentare .* richtig stehen: /), true],
    ['3 Kommentare von Şule übernommen.', false],
  ]);
  // Both notes on the second page read alike, so the same description stands twice; the note on
  // the first page is not named.
  expect(toastStore.getState().toasts[0].text).toContain(`: ${named}, ${named}.`);
});

test.each<[state: string, form: { signed: boolean; later?: 'change' | 'protect' }]>([
  ['to be signed', { signed: false }],
  ['signed', { signed: true }],
  ['signed and changed anyway', { signed: true, later: 'change' }],
  ['signed and then given a password', { signed: true, later: 'protect' }],
])('a comment deleted in a form %s stays away in returned copies', async (_, { signed, later }) => {
  const form = await modifyPdf(await makeForm({ signed }), (doc) => {
    // In SigFlags the value 1 says that signature fields exist, and 3 adds that the file may only
    // be appended to.
    doc.getForm().acroForm.dict.set(PDFName.of('SigFlags'), PDFNumber.of(signed ? 3 : 1));
    addStickyNote(doc, 0, [50, 50], { color: BLUE, contents: 'Alt' });
  });
  let id = (await openDocumentBytes('Vertrag.pdf', form))!;
  // So the returned copy holds a comment that came with the file and one that was added in the
  // workspace.
  await addComment(id, 1, [90, 90], 'Später');
  // Taken before the deletion, so both comments are still in these bytes.
  const returned = getDocument(id)!.bytes;
  for (const comment of await listComments(getDocument(id)!.proxy)) await deleteComment(id, comment);
  if (later === 'change') {
    contribute(annotations);
    // An edit of a signed document waits for the person's consent, so it is awaited after the
    // answer.
    const changing = editDocument(id, 'Titel ändern', (doc) => doc.setTitle('Vertrag'));
    await expect.poll(() => promptStore.getState().confirm?.title).toBe('Signiertes Dokument ändern?');
    promptStore.getState().confirm!.resolve('change');
    await changing;
  }
  if (later === 'protect') {
    contribute(annotations);
    const protection = { userPassword: 'geheim', ownerPassword: 'geheim', permissions: DEFAULT_PERMISSIONS };
    // The protection is given with a copy of the record, so the open document in the store keeps
    // its own.
    const saving = bytesForSaving({ ...getDocument(id)!, protection });
    await expect.poll(() => promptStore.getState().confirm?.title).toBe('Signiertes Dokument ändern?');
    promptStore.getState().confirm!.resolve('change');
    const opening = openDocumentBytes('Geschützt.pdf', (await saving)!);
    await expect.poll(() => promptStore.getState().password).not.toBeNull();
    promptStore.getState().password!.resolve('geheim');
    // From here on the test works with the reopened file. What is known about the deleted comments
    // must therefore have been saved in its bytes.
    id = (await opening)!;
  }
  pick(returned, 'Kopie.pdf');
  await importComments(id, 'Kommentare einlesen');
  expect(toastStore.getState().toasts.at(-1)?.text).toBe(
    'Keine neuen Kommentare. Was hier schon erledigt ist, bleibt weg.',
  );
});
