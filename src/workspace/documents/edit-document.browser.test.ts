/*
 * Opens generated forms in the document store and drives them as a user would: input goes into the
 * engine's annotation storage, then edits, signing, undo and redo run on it. Results are read from
 * the stored record, from saved bytes that are opened again, and from the toasts and questions
 * shown. An edit that asks a question stays pending until the test resolves the prompt, so such
 * edits are started first and awaited after the answer. Documents and toasts live in stores that
 * all tests share and that are emptied after each one.
 */
import { degrees, type PDFDocument } from '@cantoo/pdf-lib';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { isEncryptedPdf } from '../../pdf/document.ts';
import { encryptWithPassword } from '../../pdf/encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../../pdf/encryption/protection-record.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { ONLY_FIELDS } from '../../pdf/xfa/hidden-pages.ts';
import { makeXfaForm } from '../../pdf/xfa/xfa-fixture.ts';
import { xfaInputs } from '../../pdf/xfa/xfa-inputs.ts';
import { toastStore } from '../../ui/notify.ts';
import { promptStore } from '../../ui/prompt-store.ts';
import { openDocumentBytes } from '../files/open-document.ts';
import { closeDocument } from '../files/saving/close-document.ts';
import { documentStore, getDocument } from './document-store.ts';
import { runReadingTask, type TaskContext } from './document-task.ts';
import { commitAnnotations, currentBytes, editDocument, replaceDocumentBytes } from './edit-document.ts';
import { draw, fieldsOf, makeForm, textOf, typeInto } from './fixtures/form.ts';
import { soon } from './fixtures/soon.ts';
import { onDraftChange } from './open-drafts.ts';
import { signDocument } from './sign-document.ts';
import { canRedo, canUndo, notifyUndoable, redoEdit, undoEdit } from './undo.ts';

const rotate = (doc: PDFDocument) => doc.getPage(0).setRotation(degrees(90));

/**
 * `record` looks the document up at each call, because an edit puts other bytes and another proxy
 * in place of the ones before. A record held across an edit would describe the old state.
 */
async function openForm(options?: Parameters<typeof makeForm>[0]) {
  const id = (await openDocumentBytes('Antrag.pdf', await makeForm(options)))!;
  return { id, record: () => getDocument(id)! };
}

const rotationOf = async (id: string) => (await getDocument(id)!.proxy.getPage(1)).rotate;
/**
 * Goes through the written file and a second opening of it, so a value that merely sits in the
 * storage of the open view does not count as saved.
 */
const savedText = async (id: string) => textOf(await openRenderDocument(await currentBytes(getDocument(id)!)), 'name');

// Some tests compare the whole list of toasts, so a notice left by the test before would make them
// fail.
afterEach(() => {
  documentStore.setState({ docs: [], active: null });
  toastStore.setState({ toasts: [] });
});

test('an edit is undone and redone, with what was typed before it', async () => {
  const { id, record } = await openForm();
  const opened = record().bytes;
  await typeInto(record().proxy, 'name', 'Grace');
  expect(await editDocument(id, 'Seite drehen', rotate)).toBe(true);
  expect(record()).toMatchObject({ version: 1, dirty: true, busy: null, redo: [] });
  expect(await rotationOf(id)).toBe(90);
  expect(await savedText(id)).toBe('Grace');
  // The same object, not just equal bytes: with no input pending after the edit, nothing is
  // written anew.
  expect(await currentBytes(record())).toBe(record().bytes);

  await undoEdit(id);
  expect(await rotationOf(id)).toBe(0);
  expect(await savedText(id)).toBe('Grace');
  // The typed name follows behind the opened bytes, which stay as they were at the start of the
  // file. The version goes from 1 to 2 here, not back to 0, as undo is a change like others.
  expect(record().bytes.subarray(0, opened.length)).toEqual(opened);
  expect(record()).toMatchObject({ version: 2, undo: [], redo: [{ label: 'Seite drehen' }] });
  expect(toastStore.getState().toasts.at(-1)?.text).toBe('Rückgängig: Seite drehen');

  await redoEdit(id);
  expect(await rotationOf(id)).toBe(90);
  expect(record()).toMatchObject({ undo: [{ label: 'Seite drehen' }], redo: [] });
});

test.each([
  ['with a line break before its header', (file: string) => `\n${file}`],
  ['whose list of objects is lost', (file: string) => file.replace(/startxref\s+\d+/, 'startxref\n7')],
])('entries into a file %s are where other readers find them', async (_, damage) => {
  // Latin-1 maps each byte to one character and back, so the file can be damaged as text without
  // altering the rest of its bytes.
  const id = (await openDocumentBytes('Antrag.pdf', encodeLatin1(damage(decodeLatin1(await makeForm())))))!;
  await typeInto(getDocument(id)!.proxy, 'name', 'Grace');
  expect(await savedText(id)).toBe('Grace');
  const saved = decodeLatin1(await currentBytes(getDocument(id)!));
  // Offsets in a PDF are counted from its start. A line break before the header shifts them all by
  // one, so the saved file has to begin with the header itself.
  expect(saved.startsWith('%PDF-')).toBe(true);
  // An appended section names the list of objects before it with `/Prev`. If the broken 7 were
  // carried over, readers following it would miss the older objects.
  expect(saved).not.toMatch(/\/Prev 7\b/);
});

const addNote = (doc: PDFDocument) => {
  const note = doc.context.obj({ Type: 'Annot', Subtype: 'Text', Rect: [10, 10, 30, 30] });
  doc.getPage(0).node.addAnnot(doc.context.register(note));
};

test('what was typed between two steps stays when both are undone', async () => {
  const { id, record } = await openForm();
  await editDocument(id, 'Seite drehen', rotate);
  await typeInto(record().proxy, 'name', 'Grace');
  draw(record(), 'a', 40);
  await editDocument(id, 'Notiz', addNote);
  const seen = [];
  // Three undos take back the note, the drawing and the rotation, since the drawing is a step of
  // its own. The redos and the second round of undos pass through the same states, and the name
  // has to be there after all nine steps.
  for (const step of [undoEdit, undoEdit, undoEdit, redoEdit, redoEdit, redoEdit, undoEdit, undoEdit, undoEdit]) {
    await step(id);
    seen.push(await savedText(id));
  }
  expect(new Set(seen)).toEqual(new Set(['Grace']));
  expect(await rotationOf(id)).toBe(0);
  // No step is left to undo, yet the document stays dirty: the typed name is still in it and is no
  // step.
  expect(record()).toMatchObject({ undo: [], dirty: true });
});

test('what is drawn is one comment in all files that are saved of it', async () => {
  const { record } = await openForm();
  draw(record(), 'a', 40);
  // Finds the name of the annotation, 36 characters long, in the raw bytes. It has to be given
  // once and kept with the drawing; a name made at each saving would turn one comment into
  // different ones across copies.
  const nameIn = async () => /\/NM \(([\w-]{36})\)/.exec(decodeLatin1(await currentBytes(record())))?.[1];
  const name = await nameIn();
  expect(name).toBeTruthy();
  await typeInto(record().proxy, 'name', 'Grace');
  expect(await nameIn()).toBe(name);
  expect(decodeLatin1(await currentBytes(record()))).toMatch(/\/CreationDate \(D:\d{14}Z\)/);
});

test('things drawn one after another are undone one after another, before and after the edit that wrote them', async () => {
  const { id, record } = await openForm();
  const drawings = async () => {
    const { proxy } = record();
    const saved = await openRenderDocument(await currentBytes(record()));
    expect(await savedText(id)).toBe('Grace');
    expect(proxy.annotationStorage.size).toBeLessThan(4);
    return (await (await saved.getPage(1)).getAnnotations()).filter(({ subtype }) => subtype === 'Ink').length;
  };
  await typeInto(record().proxy, 'name', 'Grace');
  draw(record(), 'a', 40);
  draw(record(), 'b', 80);
  await editDocument(id, 'Notiz', addNote);
  draw(record(), 'c', 120);
  expect(canUndo(record())).toBe(true);
  const labels = [];
  // Three drawings and a note make four steps. Undo takes c and leaves 2, takes the note and still
  // leaves 2, then takes b and a. Redo runs through the same counts in reverse, with 2 appearing
  // twice again because the note is no ink.
  for (const left of [2, 2, 1, 0]) {
    await undoEdit(id);
    expect(await drawings()).toBe(left);
    labels.push(toastStore.getState().toasts.at(-1)?.text);
  }
  const [drawn, note] = ['Rückgängig: Zeichnen', 'Rückgängig: Notiz'];
  expect(labels).toEqual([drawn, note, drawn, drawn]);
  expect(canUndo(record())).toBe(false);
  for (const there of [1, 2, 2, 3]) {
    await redoEdit(id);
    expect(await drawings()).toBe(there);
  }
  await undoEdit(id);
  // Something new drawn after an undo starts another course of events, so the undone drawing can
  // no longer be redone.
  draw(record(), 'd', 160);
  expect(canRedo(record())).toBe(false);
});

test('what is typed while an edit runs, and into the old view after it, arrives', async () => {
  const { id, record } = await openForm();
  const old = record().proxy;
  await typeInto(old, 'name', 'A');
  await editDocument(id, 'Seite drehen', async (doc) => {
    rotate(doc);
    // Typed after the edit has begun on the document with 'A' in it, so the later value has to be
    // carried over to the new view.
    await typeInto(old, 'name', 'Ab');
  });
  expect(await savedText(id)).toBe('Ab');
  const [{ id: field }] = (await fieldsOf(old, 'name')).slice(-1);
  old.annotationStorage.setValue(field, { value: 'Abc' });
  // Two values in a row into a view already replaced: the last one has to win. They arrive with a
  // delay, hence the repeated check below.
  old.annotationStorage.setValue(field, { value: 'Abcd' });
  await soon(async () => expect(await savedText(id)).toBe('Abcd'));
  await undoEdit(id);
  expect(await rotationOf(id)).toBe(0);
  expect(await savedText(id)).toBe('Abcd');
  await redoEdit(id);
  expect(await rotationOf(id)).toBe(90);
  expect(await savedText(id)).toBe('Abcd');
});

test('a copy that is still being written when an edit has long replaced the document gets done', async () => {
  const { id, record } = await openForm();
  await typeInto(record().proxy, 'name', 'Grace');
  const { proxy } = record();
  let goOn = () => {};
  const isSlow = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const read = proxy.getMetadata.bind(proxy);
  // Holds back the first call alone, which stops the copy halfway through writing; later calls
  // read at once. `read` is bound to the proxy because it is called here without it.
  proxy.getMetadata = vi.fn(read).mockImplementationOnce(() => isSlow.then(read));
  const copy = currentBytes(record());
  await expect.poll(() => proxy.getMetadata).toHaveBeenCalled();
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await replaceDocumentBytes(id, await makeForm({ pages: 2 }), 'Seite einfügen', record().bytes);
  // A minute passes for all that waits on `setTimeout`. If the replaced proxy were destroyed after
  // a fixed delay, the copy still reading from it would fail.
  await vi.advanceTimersByTimeAsync(60_000);
  goOn();
  expect(await textOf(await openRenderDocument(await copy), 'name')).toBe('Grace');
  // Waiting for the copy must not turn into keeping the old proxy: once the copy is done, it has
  // to be released.
  await expect.poll(() => proxy.loadingTask.destroyed).toBe(true);
});

test('edits asked for at once run one after another, and a failed one changes nothing', async () => {
  const { id, record } = await openForm({ pages: 3 });
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Three pages lose index 2 and then index 1, which leaves one. Had both removals started from
  // the same bytes, the later result would replace the earlier and two pages would remain.
  const results = await Promise.all([
    editDocument(id, 'Seite löschen', (doc) => doc.removePage(2)),
    editDocument(id, 'Seite drehen', () => {
      throw new Error('Die Seite fehlt.');
    }),
    editDocument(id, 'Seite löschen', (doc) => doc.removePage(1)),
  ]);
  error.mockRestore();
  expect(results).toEqual([true, undefined, true]);
  expect(record().proxy.numPages).toBe(1);
  expect(record().undo.map(({ label }) => label)).toEqual(['Seite löschen', 'Seite löschen']);
  // Two edits succeeded, so the version is 2: the failed one neither counts nor leaves the
  // document busy.
  expect(record()).toMatchObject({ version: 2, busy: null });
  expect(toastStore.getState().toasts.map(({ text }) => text)).toEqual([
    'Seite drehen hat nicht geklappt. Die Seite fehlt.',
  ]);
});

test('a document certified against comments asks before the first one', async () => {
  // With 3 the comment goes in without a question, with 2 below the question comes first.
  const free = await openForm({ certified: 3 });
  expect(await editDocument(free.id, 'Notiz', addNote, { append: true })).toBe(true);

  const { id, record } = await openForm({ certified: 2 });
  const comment = async (answer: string) => {
    // Not awaited yet, since the edit waits for the answer that is given two lines on.
    const edit = editDocument(id, 'Notiz', addNote, { append: true });
    await soon(() => expect(promptStore.getState().confirm?.title).toBe('Zertifiziertes Dokument kommentieren?'));
    promptStore.getState().confirm!.resolve(answer);
    return edit;
  };
  expect(await comment('cancel')).toBeUndefined();
  expect(record().version).toBe(0);
  expect(await comment('change')).toBe(true);
  // No answer is given here. After the consent above the edit has to run through by itself,
  // otherwise this line would wait until the test times out.
  expect(await editDocument(id, 'Notiz', addNote, { append: true })).toBe(true);
});

test('a signed document asks before it is written anew, and takes comments without a question', async () => {
  const { id, record } = await openForm({ signed: true });
  const { bytes } = record();
  const declined = editDocument(id, 'Seite drehen', rotate);
  await soon(() => expect(promptStore.getState().confirm?.title).toBe('Signiertes Dokument ändern?'));
  // While the question is open, the document is not marked as busy.
  expect(record().busy).toBeNull();
  promptStore.getState().confirm!.resolve('cancel');
  expect(await declined).toBeUndefined();
  expect(record().bytes).toBe(bytes);

  expect(await editDocument(id, 'Notiz', addNote, { append: true })).toBe(true);
  // A signature covers ranges of bytes in the file, so the comment has to be added behind them
  // with everything before left unchanged.
  expect(record().bytes.subarray(0, bytes.length)).toEqual(bytes);
  const subtypes = (await (await record().proxy.getPage(1)).getAnnotations()).map(({ subtype }) => subtype);
  expect(subtypes).toContain('Text');
});

test('a change that waited while the document was signed asks like one made afterwards', async () => {
  const { id, record } = await openForm();
  const signed = await makeForm({ signed: true });
  const signing = signDocument(id, async () => signed);
  // Asked for while the document is still unsigned. The question has to depend on the bytes
  // present when the edit gets its turn, not on those at the time of the call.
  const turning = editDocument(id, 'Seite drehen', rotate);
  await signing;
  await soon(() => expect(promptStore.getState().confirm?.title).toBe('Signiertes Dokument ändern?'));
  promptStore.getState().confirm!.resolve('cancel');
  expect(await turning).toBeUndefined();
  expect(record().bytes).toBe(signed);
});

test('looking at a form leaves it clean, input makes it dirty, and a chosen button is no input', async () => {
  const { id, record } = await openForm();
  const storage = record().proxy.annotationStorage;
  const [group, , notChosen] = await fieldsOf(record().proxy, 'wahl');
  // Drawing the chosen button enters this for its neighbour, and in some files for the group around them.
  for (const field of [group, notChosen]) storage.setValue(field.id, { value: false });
  // Changes of the storage are taken note of in a microtask. Without this pause the check for a
  // clean document would pass before anything could have made it dirty.
  await Promise.resolve();
  expect(record().dirty).toBe(false);
  // False says that there was nothing to write; the button chosen further down gives true and a
  // step to undo.
  expect(await commitAnnotations(id)).toBe(false);

  storage.setValue(notChosen.id, { value: true });
  await Promise.resolve();
  expect(record().dirty).toBe(true);
  expect(await commitAnnotations(id)).toBe(true);
  expect(record().undo.map(({ label }) => label)).toEqual(['Anmerkungen']);
  expect((await fieldsOf(record().proxy, 'wahl')).at(-1)!.value).toBe(notChosen.exportValues);
});

test('typing into a form that came back with entries is reported for its draft', async () => {
  const bytes = await makeForm();
  // Opened once just to learn the engine's key of the field, which is the same for the second
  // opening of the same bytes.
  const { proxy } = getDocument((await openDocumentBytes('Vorher.pdf', bytes))!)!;
  const [{ id: key }] = await fieldsOf(proxy, 'name');
  const id = (await openDocumentBytes('Antrag.pdf', bytes, { dirty: true, fields: [[key, { value: 'Grace' }]] }))!;
  const reported: string[] = [];
  onDraftChange((documentId) => reported.push(documentId));
  await typeInto(getDocument(id)!.proxy, 'name', 'Grace Hopper');
  // Exactly one report, and for the document typed into. Entries that came along at opening are
  // set before and are not reported.
  expect(reported).toEqual([id]);
});

test('a file that only restricts its use is signed without its encryption; a set protection has to go first', async () => {
  const restricted = { ownerPassword: 'geheim', permissions: DEFAULT_PERMISSIONS };
  // With an owner password alone the file opens without asking for one, so its encryption can be
  // dropped before signing.
  const id = (await openDocumentBytes('Antrag.pdf', await encryptWithPassword(await makeForm(), restricted)))!;
  const sign = vi.fn(async (bytes: Uint8Array) => bytes);
  expect(await signDocument(id, sign)).toBe(true);
  expect(await isEncryptedPdf(sign.mock.calls[0][0])).toBe(false);

  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Now the protection is one set on the document itself. Signing has to stop before `sign` is
  // called, which is why the count stays at one.
  documentStore.getState().patch(id, { protection: restricted });
  expect(await signDocument(id, sign)).toBeUndefined();
  expect(sign).toHaveBeenCalledOnce();
  vi.restoreAllMocks();
});

test('an XFA form keeps what is typed through edits and undo, and refuses what nobody would see on it', async () => {
  const id = (await openDocumentBytes('Antrag.pdf', await makeXfaForm()))!;
  const record = () => getDocument(id)!;
  // Fetches the proxy at each call, so a value typed from within an edit goes into the view open
  // at that moment.
  const type = (input: number, value: string) => {
    const { proxy } = record();
    proxy.annotationStorage.setValue(xfaInputs(proxy)[input].attributes!.dataId!, { value });
  };
  const saved = async () =>
    xfaInputs(await openRenderDocument(await currentBytes(record()))).map(({ attributes }) => attributes!.value);

  type(1, 'Ada');
  const writeTitle = (doc: PDFDocument) => {
    doc.setTitle('Neu');
    type(0, 'Ulm');
  };
  expect(await editDocument(id, 'Eigenschaften', writeTitle)).toBe(true);
  expect(await saved()).toEqual(['Ulm', 'Ada']);
  type(1, 'Grace');
  await undoEdit(id);
  // Undo takes back the title but not 'Grace', which was typed after the edit and belongs to no
  // step.
  expect(await saved()).toEqual(['Ulm', 'Grace']);

  for (const change of [
    rotate,
    (doc: PDFDocument) => doc.getPage(0).drawText('Hier'),
    (doc: PDFDocument) => doc.addPage(),
  ]) {
    expect(await editDocument(id, 'Seite ändern', change)).toBeUndefined();
    expect(toastStore.getState().toasts.at(-1)?.text).toBe(`Seite ändern hat nicht geklappt. ${ONLY_FIELDS}`);
  }
  // One edit and one undo make version 2. The three refused changes add neither a version nor a
  // step.
  expect(record()).toMatchObject({ version: 2, undo: [] });

  await editDocument(id, 'Eigenschaften', (doc) => doc.setTitle('Neu'));
  type(0, 'Bonn');
  await editDocument(id, 'Eigenschaften', (doc) => doc.setTitle('Neuer'));
  type(1, 'Ada');
  // One entry was typed between the two edits and one after both. Going back before either edit
  // has to keep both.
  await undoEdit(id);
  await undoEdit(id);
  expect(await saved()).toEqual(['Bonn', 'Ada']);
});

/** Goes on until it is stopped. */
async function endless(_: unknown, { onProgress }: TaskContext) {
  // The loop has no exit of its own, so the run settles only because closing the document ends it
  // from outside. The timeout lets other code have its turn in between.
  while (true) {
    onProgress(1, 4);
    await new Promise((resolve) => setTimeout(resolve));
  }
}

test.each([
  { work: 'an edit', start: (id: string) => editDocument(id, 'Taggen', endless), isAsked: true },
  { work: 'an export', start: (id: string) => runReadingTask(id, 'Exportieren', endless), isAsked: false },
])('closing the document ends $work, and says so unless it has asked', async ({ start, isAsked }) => {
  const { id, record } = await openForm();
  const running = start(id);
  // Progress of 1 out of 4 is stored as 0.25, which shows that the work is under way before the
  // document is closed.
  await expect.poll(() => record().progress).toBe(0.25);
  const closed = closeDocument(id);
  if (isAsked) {
    await expect.poll(() => promptStore.getState().confirm).toBeTruthy();
    promptStore.getState().confirm!.resolve('discard');
  }
  await closed;
  expect([await running, record()]).toEqual([undefined, undefined]);
  const said = isAsked ? [] : ['„Exportieren“ ist abgebrochen, weil Antrag.pdf geschlossen ist.'];
  expect(toastStore.getState().toasts.map(({ text }) => text)).toEqual(said);
});

test('an edit whose document is closed under it is not reported as done', async () => {
  const { id } = await openForm();
  // The callback itself succeeds, but the document is gone when its result is due, so the edit
  // must not return true.
  expect(await editDocument(id, 'Seite drehen', () => documentStore.getState().remove(id))).toBeUndefined();
});

test('a notice takes back its own step, and is gone once another follows', async () => {
  const { id } = await openForm();
  const offered = () => toastStore.getState().toasts.filter(({ action }) => action?.label === 'Rückgängig');
  await editDocument(id, 'Drehen', rotate);
  notifyUndoable(id, 'Gedreht.');
  const [{ action }] = offered();
  await editDocument(id, 'Seite anhängen', (doc) => doc.addPage());
  expect(offered()).toEqual([]);
  // The button may be pressed while the notice is on its way out.
  action!.run();
  notifyUndoable(id, 'Angehängt.');
  offered()[0].action!.run();
  // Of 'Drehen' and 'Seite anhängen' just the second is undone. Had the old button worked too, the
  // rotation would be missing here.
  await soon(() => expect(getDocument(id)?.undo.map(({ label }) => label)).toEqual(['Drehen']));
  expect(await rotationOf(id)).toBe(90);
});
