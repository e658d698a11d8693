/*
 * Saves, closes and reopens real documents, and checks what ends up in the file, in the document
 * store and in the lists kept on the device. Files lie in the browser's private folder, so
 * `contentOf` reads back what a save has truly written. Questions to the person go through
 * `promptStore`: a test starts the save or the closing, answers, and only then awaits it, since
 * awaiting first would block both. The stores are shared between the tests, so the hooks empty the
 * recent list before each one and reset documents, toasts and mocks after it.
 */
import { degrees, PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bytesEqual, decodeLatin1, encodeLatin1 } from '../../../formats/bytes.ts';
import { keepOriginal } from '../../../pdf/encryption/original-file.ts';
import { encryptWithPassword } from '../../../pdf/encryption/password-encryption.ts';
import {
  type CertificateProtection,
  DEFAULT_PERMISSIONS,
  type Permissions,
} from '../../../pdf/encryption/protection-record.ts';
import { openRenderDocument, PasswordError } from '../../../pdf/render-document.ts';
import { toastStore } from '../../../ui/notify.ts';
import { promptStore } from '../../../ui/prompt-store.ts';
import { storeKeys } from '../../documents/device-store.ts';
import { documentStore, getDocument } from '../../documents/document-store.ts';
import { runDocumentTask } from '../../documents/document-task.ts';
import { commitAnnotations, editDocument } from '../../documents/edit-document.ts';
import { draw, makeForm, textOf, typeInto } from '../../documents/fixtures/form.ts';
import { soon } from '../../documents/fixtures/soon.ts';
import { registerDraftEditor, registerFinding } from '../../documents/open-drafts.ts';
import { hasUnsavedWork, shouldKeepLocally } from '../../documents/recovery/session.ts';
import { waitForServer } from '../../documents/server-wait.ts';
import { signDocument } from '../../documents/sign-document.ts';
import { undoEdit } from '../../documents/undo.ts';
import { listVersions, versionStore } from '../../documents/versions/version-store.ts';
import { settingsStore } from '../../settings/settings.ts';
import { noteContent } from '../file-changes.ts';
import { type FileHandle, platformFileHandle } from '../file-handle.ts';
import { readFileBytes } from '../files.ts';
import { openDocumentBytes } from '../open-document.ts';
import { openRecentEntry } from '../recent/open-recent.ts';
import { recentStore } from '../recent/recent-store.ts';
import { bytesForPrinting } from './bytes-for-saving.ts';
import { closeDocument } from './close-document.ts';
import { downloadDocument, saveDocument } from './save-document.ts';

/**
 * Both passwords are the same here. Tests that need a file with restrictions, or one with a second
 * password, replace one of them.
 */
const PASSWORD = { userPassword: 'geheim', ownerPassword: 'geheim', permissions: DEFAULT_PERMISSIONS };

/** A real file in the browser's private folder, with the platform's own handle. */
async function makeFile(name: string, bytes: Uint8Array): Promise<FileHandle> {
  const folder = await navigator.storage.getDirectory();
  const handle = platformFileHandle(await folder.getFileHandle(name, { create: true }));
  const writer = await handle.openWriter();
  await writer.write(bytes);
  await writer.close();
  return handle;
}

const contentOf = async (handle: FileHandle) => readFileBytes(await handle.readFile());

/**
 * `record` looks the document up at each call, so it shows the state after the latest change, and
 * gives undefined once the document is closed.
 */
async function openFile(name: string, bytes: Uint8Array) {
  const handle = await makeFile(name, bytes);
  const id = (await openDocumentBytes(name, bytes, { handle }))!;
  return { id, handle, record: () => getDocument(id)! };
}

/**
 * Entries that hold unsaved work get a star, so that one comparison covers names, order and kind.
 */
const recentNames = () => recentStore.getState().items.map(({ name, unsaved }) => (unsaved ? `*${name}` : name));

/**
 * Answers whichever question is open, without checking that it is the expected one. Where that
 * matters, the test looks at the title or text first.
 */
async function answerConfirm(key: string): Promise<void> {
  await soon(() => expect(promptStore.getState().confirm).not.toBeNull());
  promptStore.getState().confirm!.resolve(key);
}

beforeEach(async () => {
  // `clear` would not be enough, as it leaves entries with unsaved work in the list.
  await recentStore.getState().forget(...recentStore.getState().items);
});

afterEach(() => {
  documentStore.setState({ docs: [], active: null });
  toastStore.setState({ toasts: [] });
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('a filled form is clean after saving, and its card opens it filled in', async () => {
  const bytes = await makeForm();
  const { id, handle, record } = await openFile('Antrag.pdf', bytes);
  await typeInto(record().proxy, 'name', 'Grace');
  expect(await saveDocument(id)).toBe(true);
  expect(record().dirty).toBe(false);
  expect(shouldKeepLocally(record())).toBe(false);
  expect(await textOf(await openRenderDocument(await contentOf(handle)), 'name')).toBe('Grace');

  // The list is brought up to date beside the save, not before it returns, so this has to wait.
  await soon(() => expect(recentNames()).toEqual(['Antrag.pdf']));
  // Nothing is unsaved any more, so no question comes up. If one did, this would wait for an
  // answer forever.
  await closeDocument(id);
  // One of the same name from another folder is another document.
  const other = await openDocumentBytes('Antrag.pdf', bytes, { handle: await makeFile('b.pdf', bytes) });
  const [entry] = recentStore.getState().items;
  // Opened twice at the same moment, the entry must still lead to a single document, and not to
  // the one of the same name from the other file.
  const [reopened, twice] = await Promise.all([openRecentEntry(entry), openRecentEntry(entry)]);
  expect(reopened).not.toBe(other);
  expect(twice).toBe(reopened);
  expect(await textOf(getDocument(reopened!)!.proxy, 'name')).toBe('Grace');
  expect(getDocument(reopened!)).toMatchObject({ dirty: false });
});

test('an edit that begins a moment after the mouse button is up is in the file saved right then', async () => {
  const { id, handle } = await openFile('Antrag.pdf', await makeForm());
  // The timeout puts the edit into a later task, so `saveDocument` has already been called when it
  // begins. Saving has to notice it all the same.
  setTimeout(() => void editDocument(id, 'Text markieren', (doc) => void doc.addPage()));
  expect(await saveDocument(id)).toBe(true);
  const saved = await PDFDocument.load(await contentOf(handle));
  expect(saved.getPageCount()).toBe(getDocument(id)!.proxy.numPages);
  expect(getDocument(id)).toMatchObject({ version: 1, dirty: false });
});

test('a large file arrives whole', async () => {
  // The pattern repeats every 251 bytes, a prime number, so pieces of a round size that were
  // swapped, lost or written twice would not match. The odd length leaves a short piece at the
  // end.
  const bytes = Uint8Array.from({ length: 9_000_001 }, (_, at) => at % 251);
  expect(bytesEqual(await contentOf(await makeFile('Scan.pdf', bytes)), bytes)).toBe(true);
});

test('a document counts as saved only from the moment of saving until it differs, also by what was taken back', async () => {
  const { id, record } = await openFile('Antrag.pdf', await makeForm());
  // Each step comes with the `dirty` expected after it. They build on each other, so their order
  // matters. Taking back the new page still counts as unsaved, although it was never written.
  // Committing a drawing that was just saved does not, because the file holds it already, while
  // undoing it afterwards does.
  const steps: [step: () => unknown, isUnsaved: boolean][] = [
    [() => editDocument(id, 'Leere Seite', (doc) => void doc.addPage()), true],
    [() => undoEdit(id), true],
    [() => saveDocument(id), false],
    [() => draw(record(), 'a', 40), true],
    [() => saveDocument(id), false],
    [() => record().proxy.annotationStorage.remove('pdfjs_internal_editor_a'), true],
    [() => draw(record(), 'b', 80), true],
    [() => saveDocument(id), false],
    // As on leaving the document for another one.
    [() => commitAnnotations(id), false],
    [() => undoEdit(id), true],
    [() => draw(record(), 'c', 120), true],
    [() => commitAnnotations(id), true],
  ];
  const seen: boolean[] = [];
  for (const [step] of steps) {
    await step();
    // Gives changes that are reported a little after the step the time to arrive.
    await new Promise((resolve) => setTimeout(resolve, 20));
    seen.push(record().dirty);
  }
  expect(seen).toEqual(steps.map(([, isUnsaved]) => isUnsaved));
});

test('a saved file holds nothing of what was replaced in it, also when saved again or signed', async () => {
  const { id, handle, record } = await openFile('Widerruf.pdf', await makeForm());
  // Each revision of a PDF ends with its own `%%EOF`, so their number is that of the revisions.
  // Latin-1 gives every byte one character, which keeps binary parts from disturbing the search.
  const revisions = (bytes: Uint8Array) => decodeLatin1(bytes).split('%%EOF').length - 1;
  const saved = async () => {
    expect(await saveDocument(id)).toBe(true);
    return revisions(await contentOf(handle));
  };
  await typeInto(record().proxy, 'name', '');
  expect(await saved()).toBe(1);
  await commitAnnotations(id);
  // The open document does carry earlier revisions at this point. Without this check, the single
  // one in the saved file would prove little.
  expect(revisions(record().bytes)).toBeGreaterThan(1);
  expect([await saved(), await saved()]).toEqual([1, 1]);
  expect(await textOf(await openRenderDocument(await contentOf(handle)), 'name')).toBe('');
  let toSign = 0;
  // The signer only counts what it is given and returns a plain copy, since the test is about the
  // bytes that go into signing.
  await signDocument(id, async (bytes) => {
    toSign = revisions(bytes);
    return bytes.slice();
  });
  expect(toSign).toBe(1);
});

test('what is typed or set while the file is being written stays unsaved', async () => {
  const { id, handle, record } = await openFile('Langsam.pdf', await makeForm());
  // Saves through a handle whose writer does the given work just before it closes, when the bytes
  // are already handed over. Whatever the work changes can therefore not be in the file.
  const during = async (work: () => unknown) => {
    const openWriter = async () => {
      const writer = await handle.openWriter();
      const close = async () => {
        await work();
        await writer.close();
      };
      return { ...writer, close };
    };
    documentStore.getState().patch(id, { handle: { ...handle, name: handle.name, openWriter } });
    await saveDocument(id);
    return record().dirty;
  };
  await typeInto(record().proxy, 'name', 'G');
  expect(await during(() => typeInto(record().proxy, 'name', 'Gr'))).toBe(true);
  expect(await during(() => documentStore.getState().patch(id, { protection: PASSWORD }))).toBe(true);
  // A save with nothing happening meanwhile ends clean, which shows that the two results before
  // come from the work and not from the wrapped handle.
  expect(await during(() => {})).toBe(false);
});

test('a signed file that restricts its use is saved with its bytes in front and without a question', async () => {
  // With an empty user password the file opens without asking, but stays encrypted and restricted.
  const signed = await encryptWithPassword(await makeForm({ signed: true }), { ...PASSWORD, userPassword: '' });
  const { id, handle, record } = await openFile('Vertrag.pdf', signed);
  await typeInto(record().proxy, 'name', 'Grace');
  expect(await saveDocument(id)).toBe(true);
  const saved = await contentOf(handle);
  // A signature covers the exact bytes it was made for, so the change may only be added behind
  // them.
  expect(saved.subarray(0, signed.length)).toEqual(signed);
  expect(await textOf(await openRenderDocument(saved), 'name')).toBe('Grace');

  // The protection now differs from the one the file was opened with. It can't be applied without
  // writing the file anew, which breaks the signature, and so the person is asked.
  documentStore.getState().patch(id, { protection: PASSWORD, dirty: true });
  const declined = saveDocument(id);
  await answerConfirm('cancel');
  expect(await declined).toBe(false);
  // Declining makes `protectForSaving` return null, and the file must not be touched by then.
  expect(await contentOf(handle)).toEqual(saved);
  expect(record().dirty).toBe(true);
});

test('saving a file that opens with a password says that its restrictions and its other password are gone, if it had any', async () => {
  const openWith = async (permissions: Permissions) => {
    // The file has two different passwords, and the person enters only the one for opening.
    const file = await encryptWithPassword(await makeForm(), { ...PASSWORD, ownerPassword: 'anders', permissions });
    const handle = await makeFile('Kontoauszug.pdf', file);
    const opening = openDocumentBytes('Kontoauszug.pdf', file, { handle });
    await soon(() => expect(promptStore.getState().password).not.toBeNull());
    promptStore.getState().password!.resolve('geheim');
    return (await opening)!;
  };
  const notices = () => toastStore.getState().toasts.filter(({ text }) => text.includes('gegen Änderungen gesperrt'));
  expect(await saveDocument(await openWith(DEFAULT_PERMISSIONS))).toBe(true);
  expect(notices()).toEqual([]);
  expect(await saveDocument(await openWith({ ...DEFAULT_PERMISSIONS, modifying: false }))).toBe(true);
  // Toasts of both saves are still in the store, so exactly one notice means that the unrestricted
  // file brought none.
  expect(notices().map(({ text }) => text)).toEqual([expect.stringContaining('nur noch mit dem Kennwort, das du')]);
});

test('a file whose encryption is damaged, yet opens, is saved and printed as it is', async () => {
  // The trailer names object 4 as the encryption, but a stray letter in front spoils that
  // dictionary. Since no password was given, `withoutRestrictions` answers the failure by handing
  // back the bytes as they came.
  const bytes = encodeLatin1(`%PDF-1.7
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]>> endobj
4 0 obj E</Filter/Standard/V 5>> endobj
trailer <</Root 1 0 R/Size 5/Encrypt 4 0 R/ID[<00><00>]>>`);
  const { id, handle, record } = await openFile('Alt.pdf', bytes);
  expect(await saveDocument(id)).toBe(true);
  expect(await contentOf(handle)).toEqual(bytes);
  expect(await bytesForPrinting(record())).toEqual(bytes);
  await soon(() => expect(recentNames()).toEqual(['Alt.pdf']));
});

test('a signed file for certificates is saved as it came as long as nothing in it has changed', async () => {
  const { id, handle, record } = await openFile('Bescheid.pdf', await makeForm({ signed: true }));
  const lock = { seed: new Uint8Array(20), envelopes: [] };
  const protection: CertificateProtection = { kind: 'certificates', lock, names: [] };
  // These three bytes are no PDF at all. If they arrive in the file, they can only be the kept
  // original, not something encrypted again.
  const file = new Uint8Array([1, 2, 3]);
  keepOriginal(record().bytes, { file, lock });
  // Both fields get the same object because `protectForSaving` compares them by identity. An equal
  // copy would count as a changed protection and raise the question about signatures.
  documentStore.getState().patch(id, { protection, openedProtection: protection });
  expect(await saveDocument(id)).toBe(true);
  expect(await contentOf(handle)).toEqual(file);
});

test('a protected document is written protected, printed without, and leaves no open copy behind', async () => {
  const { id, handle, record } = await openFile('Gehalt.pdf', await makeForm());
  await recentStore.getState().remember(record());
  // As if another window had remembered it.
  recentStore.setState({ items: [] });
  // Together with the remembered entry, this makes two readable copies on the device, which have
  // to go once the document is protected.
  await versionStore.getState().keep('Gehalt.pdf', record().bytes);
  documentStore.getState().patch(id, { protection: PASSWORD, dirty: true });
  expect(hasUnsavedWork()).toBe(true);
  expect(await saveDocument(id)).toBe(true);
  const saved = await contentOf(handle);
  await expect(openRenderDocument(saved)).rejects.toThrow(PasswordError);
  expect((await openRenderDocument(saved, { password: 'geheim' })).numPages).toBe(1);
  // Asks the device store itself, because the list in memory was emptied above and would prove
  // nothing.
  await soon(async () => expect(await storeKeys('recent:')).toEqual([]));
  await soon(() => expect(listVersions(versionStore.getState().byName, 'Gehalt.pdf')).toEqual([]));

  const opening = openDocumentBytes('Gehalt.pdf', saved);
  await soon(() => expect(promptStore.getState().password?.wrong).toBe(false));
  promptStore.getState().password!.resolve('falsch');
  // The second prompt has to be there before the next answer, which would otherwise go to the
  // prompt that is already settled.
  await soon(() => expect(promptStore.getState().password?.wrong).toBe(true));
  promptStore.getState().password!.resolve('geheim');
  const reopened = getDocument((await opening)!)!;
  expect(reopened.protection).toEqual(PASSWORD);
  // Opens without a password, so the encryption is off what goes to the printer.
  expect((await openRenderDocument(await bytesForPrinting(reopened))).numPages).toBe(1);
});

test('saving keeps a version on the device, but none of what was taken from a protected document', async () => {
  // Settings are not part of the reset after each test, hence the switch back at the end.
  settingsStore.getState().update({ keepVersions: true });
  // The confidential document is saved first. When the version of the second one has arrived, the
  // first has had even longer to leave one, so its count can be checked without waiting.
  for (const [name, confidential] of [
    ['Anlage.pdf', true],
    ['Brief.pdf', false],
  ] as const) {
    const { id } = await openFile(name, await makeForm());
    documentStore.getState().patch(id, { confidential });
    expect(await saveDocument(id)).toBe(true);
  }
  const versionsOf = (name: string) => listVersions(versionStore.getState().byName, name).length;
  await soon(() => expect(versionsOf('Brief.pdf')).toBe(1));
  expect(versionsOf('Anlage.pdf')).toBe(0);
  settingsStore.getState().update({ keepVersions: false });
});

test('a document saved over the file of another one takes the file from it', async () => {
  const { record: other } = await openFile('Alt.pdf', await makeForm());
  const { id } = await openFile('Neu.pdf', await makeForm({ pages: 2 }));
  const folder = await navigator.storage.getDirectory();
  vi.stubGlobal('showSaveFilePicker', () => folder.getFileHandle('Alt.pdf'));
  const saving = saveDocument(id, { as: true });
  // The chosen file belongs to another open document, so saving over it needs a yes.
  await answerConfirm('save');
  expect(await saving).toBe(true);
  vi.unstubAllGlobals();
  // Without its file, the other document can't write its old content over the new one at its next
  // save.
  expect(other().handle).toBeUndefined();
  expect(getDocument(id)).toMatchObject({ name: 'Alt.pdf', formerNames: ['Neu.pdf'] });
});

test.each([
  ['beim Schreiben', 'QuotaExceededError', 'Der Speicherplatz reicht nicht.'],
  ['beim Öffnen', 'NoModificationAllowedError', 'Die Datei ist schreibgeschützt'],
  ['beim Öffnen', 'NotFoundError', 'Die Datei liegt nicht mehr an ihrem Ort'],
  ['am Ende', 'AbortError', 'Die Datei ließ sich nicht schreiben.'],
])(
  'a write that fails (%s, %s) is said, and the document stays unsaved until it lies elsewhere',
  async (when, kind, reason) => {
    const { id, handle, record } = await openFile(`${kind}.pdf`, await makeForm());
    const before = await contentOf(handle);
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
    const fail = async () => {
      throw new DOMException('', kind);
    };
    // Three places to fail: opening gives no writer at all, writing fails at the first piece, and
    // at the end everything is written but closing throws.
    const openWriter = async () => {
      const writer = when === 'beim Öffnen' ? await fail() : await handle.openWriter();
      return when === 'am Ende' ? { ...writer, close: fail } : { ...writer, write: fail };
    };
    documentStore.getState().patch(id, { handle: { ...handle, name: handle.name, openWriter } });
    await editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(90)));
    const saving = saveDocument(id);
    await soon(() => expect(promptStore.getState().confirm?.body).toContain(reason));
    expect(click).not.toHaveBeenCalled();
    await answerConfirm('download');
    // A download is only a copy. The document's own file has not changed, so the save counts as
    // not done, and the work stays marked as unsaved and worth keeping on the device.
    expect(await saving).toBe(false);
    expect(click).toHaveBeenCalledOnce();
    expect(await contentOf(handle)).toEqual(before);
    expect(record().dirty).toBe(true);
    expect(shouldKeepLocally(record())).toBe(true);
    const tones = () => toastStore.getState().toasts.map(({ tone }) => tone);
    expect(tones()).toEqual(['info']);

    // Now the download fails as well, which has to be said as an error and not pass for a copy
    // handed out.
    vi.spyOn(URL, 'createObjectURL').mockImplementation(() => {
      throw new Error('Der Arbeitsspeicher reicht nicht.');
    });
    const again = saveDocument(id);
    await answerConfirm('download');
    expect(await again).toBe(false);
    expect(tones()).toEqual(['info', 'error']);
  },
);

test('a file that was moved away while it was open is made anew, and the person learns of it', async () => {
  const { id, handle, record } = await openFile('Verschoben.pdf', await makeForm());
  await editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(90)));
  await (await navigator.storage.getDirectory()).removeEntry('Verschoben.pdf');
  const notices = () => toastStore.getState().toasts.filter(({ text }) => text.includes('neu angelegt'));
  // Two saves, but one notice in total: the first makes the file anew, the second finds it in
  // place.
  for (const count of [1, 1]) {
    expect(await saveDocument(id)).toBe(true);
    expect(notices().length).toBe(count);
  }
  expect(await contentOf(handle)).toEqual(record().bytes);
});

test('where no other place can be chosen, a downloaded copy leaves the document unsaved in its own file', async () => {
  vi.stubGlobal('showSaveFilePicker', undefined);
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  const { id, handle, record } = await openFile('Protokoll.pdf', await makeForm());
  const before = await contentOf(handle);
  await editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(90)));
  // True although the document stays unsaved: the copy was handed out as asked, while the
  // document's own file still holds the old state.
  expect(await saveDocument(id, { as: true })).toBe(true);
  expect(click).toHaveBeenCalledOnce();
  expect(record().dirty).toBe(true);
  expect(await contentOf(handle)).toEqual(before);
});

test('a file that someone else has changed since is replaced only after a question', async () => {
  const { id, handle, record } = await openFile('Geteilt.pdf', await makeForm());
  // Notes what the file held when it was last seen, which a later save compares with what lies
  // there now.
  noteContent(handle, await handle.readFile(), record().bytes);
  // Only touched: nobody has to be asked.
  await soon(() => expect(handle.seen?.digest).toBeDefined());
  // The same bytes are written again, so the file is newer but its content equal. The save below
  // gets no answer, and would hang if it asked.
  await makeFile('Geteilt.pdf', record().bytes);
  expect(await saveDocument(id)).toBe(true);

  const others = await makeForm({ pages: 2 });
  await makeFile('Geteilt.pdf', others);
  await editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(90)));
  // After "cancel" the other person's file is still there and the document unsaved. The second
  // round starts from that same state and replaces it.
  for (const [answer, saved] of [
    ['cancel', false],
    ['replace', true],
  ] as const) {
    const saving = saveDocument(id);
    await answerConfirm(answer);
    expect(await saving).toBe(saved);
    expect(record().dirty).toBe(!saved);
    expect(await contentOf(handle)).toEqual(saved ? record().bytes : others);
  }
  // The file now holds what this document wrote itself, so a further save must not take that for
  // someone else's change.
  await editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(180)));
  expect(await saveDocument(id)).toBe(true);
});

test('text that cannot be written, and what a tool has found, are asked about before saving and closing', async () => {
  const { id, handle, record } = await openFile('Signiert.pdf', await makeForm());
  let open = { text: true, finding: true };
  const text = {};
  // Both registrations answer only for this document's id, so they stay silent for documents of
  // other tests.
  registerDraftEditor({
    isTyping: (documentId) => documentId === id && open.text,
    // Writing does nothing, so the text stays open and the person has to decide about it.
    write: async () => {},
    discard: () => {
      open = { ...open, text: false };
    },
  });
  registerFinding({
    found: (documentId) => (documentId === id && open.finding ? text : undefined),
    title: 'Erkannten Text übernehmen?',
    text: '',
    take: async () => {
      open = { ...open, finding: false };
      return true;
    },
  });
  const before = await contentOf(handle);
  await editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(90)));
  const goBack = saveDocument(id);
  // The finding is asked about first, then the text. Going back at the second question stops the
  // save, but the finding has been taken by then, so the next attempt asks only about the text.
  await answerConfirm('take');
  await answerConfirm('back');
  expect(await goBack).toBe(false);
  expect(await contentOf(handle)).toEqual(before);
  const save = saveDocument(id);
  await answerConfirm('leave');
  expect(await save).toBe(true);
  // Saving without the text leaves it in its editor. Only closing, further down, discards it, and
  // asks under a title that says so.
  expect(open).toEqual({ text: true, finding: false });

  const close = closeDocument(id);
  await soon(() => expect(promptStore.getState().confirm?.title).toBe('Getippten Text verwerfen?'));
  await answerConfirm('leave');
  await close;
  expect([open.text, record()]).toEqual([false, undefined]);
});

test('what was found and is discarded on closing is not asked about again by the saving', async () => {
  const { id, record } = await openFile('Scan.pdf', await makeForm());
  const found = {};
  registerFinding({
    found: (documentId) => (documentId === id ? found : undefined),
    title: 'Erkannten Text übernehmen?',
    text: '',
    take: async () => true,
  });
  await editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(90)));
  const closed = closeDocument(id);
  // The finding stays there after this answer. If saving asked about it again, that question would
  // get no answer and the closing would never end.
  await answerConfirm('leave');
  await answerConfirm('save');
  await closed;
  expect(record()).toBeUndefined();
});

test('a download while a server is silent says which text would be missing, and can take it along', async () => {
  const { id } = await openFile('Vertrag.pdf', await makeForm());
  let isOpen = true;
  registerDraftEditor({
    isTyping: (documentId) => documentId === id && isOpen,
    // The text counts as written only once `editDocument` has succeeded. Until then the editor
    // still reports it as open.
    write: async (documentId) => {
      if (documentId !== id || !isOpen) return;
      isOpen = !(await editDocument(id, 'Text', (doc) => doc.setTitle('Getippt')));
    },
    discard: () => {},
  });
  // The promise never settles, so the signing task holds the document until its wait is given up.
  // That is why this is not awaited.
  void runDocumentTask(id, 'Signieren', () => waitForServer(id, 'Der Dienst signiert', () => new Promise(() => {})));
  await soon(() => expect(getDocument(id)!.serverWait).toBeDefined());
  const handedOut = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  const cancelled = downloadDocument(id);
  await answerConfirm('cancel');
  await cancelled;
  expect(handedOut).not.toHaveBeenCalled();
  const downloading = downloadDocument(id);
  // Stopping ends the wait for the server, so the text can be written into the document before the
  // copy is handed out.
  await answerConfirm('stop');
  await downloading;
  expect(handedOut).toHaveBeenCalledOnce();
  expect((await PDFDocument.load(getDocument(id)!.bytes)).getTitle()).toBe('Getippt');
  vi.restoreAllMocks();
});

test('closing again while a signature is awaited gives that up and asks anew, instead of saving without it', async () => {
  const { id, handle, record } = await openFile('Vertrag.pdf', await makeForm());
  const before = await contentOf(handle);
  await editDocument(id, 'Titel', (doc) => doc.setTitle('Geändert'));
  void runDocumentTask(id, 'Signieren', () => waitForServer(id, 'Der Dienst signiert', () => new Promise(() => {})));
  await soon(() => expect(record().serverWait).toBeDefined());
  // After "save" this closing waits for the signing task, which won't end by itself, so it can't
  // be awaited here.
  void closeDocument(id);
  await answerConfirm('save');
  // The first question has to be gone, or the next answer would go to it.
  await soon(() => expect(promptStore.getState().confirm).toBeNull());
  // Finds the first closing still running, gives up the wait for the server, lets that closing end
  // without saving, and asks again from the start.
  const closedAgain = closeDocument(id);
  await answerConfirm('cancel');
  await closedAgain;
  expect(record().dirty).toBe(true);
  // The "save" answered first must not be carried out late, after the signature it waited for was
  // given up.
  expect(await contentOf(handle)).toEqual(before);
});

test('a change made while a closing document is being saved keeps it open', async () => {
  const { id, handle, record } = await openFile('Eilig.pdf', await makeForm());
  const turn = (degree: number) =>
    editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(degree)));
  await turn(90);
  const { openWriter } = handle;
  // The second turn begins when the writer is opened, so the file gets 90 degrees while the
  // document goes on to 180. The mock works once; the next save runs normally.
  vi.spyOn(handle, 'openWriter').mockImplementationOnce(() => {
    void turn(180);
    return openWriter();
  });
  const closed = closeDocument(id);
  await answerConfirm('save');
  // The second question comes because `closeAfterAsking` finds new changes after the save and
  // starts over. Only that round writes the 180 degrees.
  await answerConfirm('save');
  await closed;
  expect(record()).toBeUndefined();
  expect((await PDFDocument.load(await contentOf(handle))).getPage(0).getRotation().angle).toBe(180);
});

test('saving takes along what a field beside the pages reports only when it is left', async () => {
  const { id, handle } = await openFile('Titel.pdf', await makeForm());
  const field = document.body.appendChild(document.createElement('input'));
  field.addEventListener('blur', () => void editDocument(id, 'Titel', (doc) => doc.setTitle(field.value)));
  field.focus();
  // Setting the value from a script fires no event, so leaving the field is the only way the title
  // gets into the document. Saving has to cause that, and give the focus back afterwards.
  field.value = 'Mietvertrag';
  expect(await saveDocument(id)).toBe(true);
  expect((await PDFDocument.load(await contentOf(handle))).getTitle()).toBe('Mietvertrag');
  expect(document.activeElement).toBe(field);
  field.remove();
});

test('work set aside outlives nine other documents, one of the same name, and opens as it was left', async () => {
  const bytes = await makeForm();
  const { id, record } = await openFile('Rechnung.pdf', bytes);
  await typeInto(record().proxy, 'name', 'Grace');
  await Promise.resolve();
  const persist = vi.spyOn(navigator.storage, 'persist');
  const closed = closeDocument(id);
  await answerConfirm('later');
  await closed;
  expect(getDocument(id)).toBeUndefined();
  // Lasting storage is asked for only after the work has been stored, since some browsers put that
  // question to the person.
  expect(persist).toHaveBeenCalled();

  const other = getDocument((await openDocumentBytes('Rechnung.pdf', bytes))!)!;
  for (const name of ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'Rechnung.pdf']) {
    await recentStore.getState().remember({ ...other, name });
  }
  // Nine files were remembered and the latest eight stay, so "a" has dropped out. The work set
  // aside is older than all of them, but doesn't count towards the eight.
  expect(recentNames()).toEqual(['Rechnung.pdf', 'h', 'g', 'f', 'e', 'd', 'c', 'b', '*Rechnung.pdf']);
  await recentStore.getState().clear();
  expect(recentNames()).toEqual(['*Rechnung.pdf']);

  const entry = recentStore.getState().items[0];
  const reopened = (await openRecentEntry(entry))!;
  // The file of the same name is still open and must not be taken for the work that was set aside.
  expect(reopened).not.toBe(other.id);
  expect(await openRecentEntry(entry)).toBe(reopened);
  expect(getDocument(reopened)?.dirty).toBe(true);
  expect(await textOf(getDocument(reopened)!.proxy, 'name')).toBe('Grace');
  expect(await saveDocument(reopened)).toBe(true);
  // Once saved, the work is an ordinary file again, so its starred entry gives way to a plain one.
  await soon(() => expect(recentNames()).toEqual(['Rechnung.pdf']));
});

test.each([
  ['takes the place of its file when that was opened again meanwhile', false],
  ['leaves its file open when a tool has found something in it', true],
])('work set aside %s', async (_, isFound) => {
  const { id, handle, record } = await openFile('Rechnung.pdf', await makeForm());
  await typeInto(record().proxy, 'name', 'Grace');
  const closed = closeDocument(id);
  await answerConfirm('later');
  await closed;
  // The same handle makes this the very file that the work came from, here in its old state
  // without "Grace".
  const again = (await openDocumentBytes('Rechnung.pdf', await contentOf(handle), { handle }))!;
  const found = (documentId: string) => (isFound && documentId === again ? {} : undefined);
  registerFinding({ found, title: '', text: '', take: async () => true });
  const reopened = (await openRecentEntry(recentStore.getState().items[0]))!;
  // The untouched copy closes when the work is opened. With a finding it stays, because closing it
  // would lose what the tool has found.
  expect(!!getDocument(again)).toBe(isFound);
  expect(await textOf(getDocument(reopened)!.proxy, 'name')).toBe('Grace');
});

test.each([
  ['a browser that clears its storage', true, false, true],
  ['one that has granted to keep it', true, true, false],
  ['any other', false, false, false],
])('setting work aside in %s', async (_, clears, isGranted, isSaid) => {
  // A global `GestureEvent` is enough for the program to count the browser among those that clear
  // their storage.
  if (clears) vi.stubGlobal('GestureEvent', class {});
  vi.spyOn(navigator.storage, 'persist').mockResolvedValue(isGranted);
  const { id } = await openFile('Akte.pdf', await makeForm());
  documentStore.getState().patch(id, { dirty: true });
  const closed = closeDocument(id);
  await soon(() => expect(promptStore.getState().confirm).not.toBeNull());
  // Searches the whole question, so the warning may stand in any part of it.
  expect(JSON.stringify(promptStore.getState().confirm).includes('sieben Tage')).toBe(isSaid);
  await answerConfirm('discard');
  await closed;
  vi.unstubAllGlobals();
});

test('documents opened at once are listed newest first, however long their pictures take', async () => {
  const { record } = await openFile('eins.pdf', await makeForm());
  // Its page fails after 100 ms, so the first document is ready well after the second. The list
  // has to follow the order of the calls, not of the pictures.
  const slow = { numPages: 1, getPage: () => new Promise((_, fail) => setTimeout(fail, 100)) };
  const { remember } = recentStore.getState();
  await Promise.all([
    remember({ ...record(), proxy: slow as unknown as PDFDocumentProxy }),
    remember({ ...record(), name: 'zwei.pdf' }),
  ]);
  expect(recentNames()).toEqual(['zwei.pdf', 'eins.pdf']);
});

test('work set aside before the picture of its file is drawn takes the place of that file', async () => {
  const { record } = await openFile('Antrag.pdf', await makeForm());
  const { remember, keepUnsaved } = recentStore.getState();
  const drawing = new Promise((resolve) => setTimeout(resolve, 100));
  // Started but not awaited: the entry waits for its picture while the unsaved work of the same
  // file is stored. When the picture is done, the plain entry must not appear beside the starred
  // one.
  const remembered = remember(record(), record().bytes, drawing);
  await keepUnsaved('aside', record(), record().bytes);
  await remembered;
  expect(recentNames()).toEqual(['*Antrag.pdf']);
});

/** As another window does that the system has stopped in the middle of a write. Gives the way to end it. */
async function blockStore(): Promise<() => void> {
  const opening = indexedDB.open('parvela', 1);
  await new Promise((resolve) => opening.addEventListener('success', resolve));
  // A transaction that may write keeps all others on the same store waiting until it ends.
  const values = opening.result.transaction('values', 'readwrite').objectStore('values');
  let isBlocked = true;
  // A transaction stays open as long as each answer brings a new request, so this loop holds the
  // store until `isBlocked` is false.
  const goOn = () => {
    if (isBlocked) values.get('').onsuccess = goOn;
  };
  goOn();
  return () => {
    isBlocked = false;
    opening.result.close();
  };
}

test('a document reaches its file although the store of the browser does not answer', async () => {
  const { id, handle, record } = await openFile('Antrag.pdf', await makeForm());
  const release = await blockStore();
  await editDocument(id, 'Seite einfügen', (doc) => void doc.addPage());
  const pages = record().proxy.numPages;
  // Awaited while the store is still blocked: the way to the file must not depend on the device
  // store.
  expect(await saveDocument(id)).toBe(true);
  release();
  expect((await PDFDocument.load(await contentOf(handle))).getPageCount()).toBe(pages);
  // What was held up runs after the release, and must leave no recovery record of a document that
  // is saved.
  await soon(async () => expect(await storeKeys(`session:${id}`)).toEqual([]));
});

test('while the store of the browser does not answer, a document set aside stays open, and can be saved or discarded', async () => {
  const { id, handle, record } = await openFile('Antrag.pdf', await makeForm());
  const { id: other } = await openFile('Brief.pdf', await makeForm());
  // Stored before the block begins, so the second document has an entry that discarding will have
  // to delete.
  await recentStore.getState().keepUnsaved('aside', getDocument(other)!, getDocument(other)!.bytes);
  documentStore.getState().patch(other, { dirty: true, recentId: 'aside' });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const release = await blockStore();
  await editDocument(id, 'Seite einfügen', (doc) => void doc.addPage());
  const pages = record().proxy.numPages;
  const closed = closeDocument(id);
  await answerConfirm('later');
  await closed;
  const { tone, action } = toastStore.getState().toasts.at(-1)!;
  expect(tone).toBe('error');
  // The button in the message saves the document as a file, which has to work while the store is
  // still silent.
  action!.run();
  await expect.poll(() => record().dirty, { timeout: 15_000 }).toBe(false);
  expect((await PDFDocument.load(await contentOf(handle))).getPageCount()).toBe(pages);
  // Discarding tries to delete the stored entry, but waits for it only for a limited time, so the
  // document can still close.
  const discarded = closeDocument(other);
  await answerConfirm('discard');
  await discarded;
  expect(getDocument(other)).toBeUndefined();
  release();
  // Nothing of it arrives later.
  await soon(() => expect(recentNames()).toEqual(['Antrag.pdf']));
});

test('a document that the device cannot keep stays open', async () => {
  const { id, record } = await openFile('Scan.pdf', await makeForm());
  documentStore.getState().patch(id, { dirty: true });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Deleting still works here, so `keepForLater` gets past its first step and fails only when the
  // work is written. It then reports the error and returns false, which ends the closing before
  // the document is removed.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('Quota', 'QuotaExceededError');
  });
  const closed = closeDocument(id);
  await answerConfirm('later');
  await closed;
  expect(record()).toMatchObject({ dirty: true });
  expect(toastStore.getState().toasts.at(-1)?.tone).toBe('error');
});
