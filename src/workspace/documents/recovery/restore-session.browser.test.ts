/*
 * These browser tests check that unsaved documents survive the death of a window. A test opens a
 * program window for a random profile, changes documents in it, and ends it with kill; another
 * window with the same profile then calls restoreSession, and the test compares what is open
 * there. The profile is what the windows share, so a random one keeps the tests out of each
 * other's records. What reaches the device is watched through the put, get and delete methods on
 * the DeviceValues prototype, where the keys begin with session:, draft: or whole:. Many tests
 * make those methods throw, or hold an edit back with a promise that never settles, to stop the
 * program at an exact moment.
 */
import { expect, test, vi } from 'vitest';
import { bytesEqual } from '../../../formats/bytes.ts';
import { draw, textOf, typeInto } from '../fixtures/form.ts';
import { openWindow, type ProgramWindow } from '../fixtures/window.ts';
import { enteredFields } from '../pending-input.ts';

/**
 * One string per open document, in the order of the store, so that a single comparison covers
 * names, order, page counts and duplicates. A form from makeForm has one page, so after one
 * addPage it reads "Antrag.pdf: 2".
 */
const pagesOf = ({ documentStore }: ProgramWindow) =>
  documentStore.getState().docs.map(({ name, proxy }) => `${name}: ${proxy.numPages}`);

/**
 * Opens a window and waits until its restore is through. Tests that need something to happen
 * before or during the restore call openWindow themselves and run restoreSession later.
 */
async function startWindow(profile: string, options?: Parameters<typeof openWindow>[1]): Promise<ProgramWindow> {
  const started = await openWindow(profile, options);
  await started.restoreSession();
  return started;
}

test('unsaved work comes back once, and not while its window is open', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm()))!;
  await a.addPage(id);
  await a.saveSession();

  // The first window is still alive here, so its work belongs to it and must not show up in a
  // second one.
  const b = await startWindow(profile);
  expect(pagesOf(b)).toEqual([]);
  a.kill();
  // Both windows start at the same time and compete for the same record. Which of them gets it
  // doesn't matter, so the two lists are joined: one entry in total means it was neither lost nor
  // opened twice.
  const [c, d] = await Promise.all([startWindow(profile), startWindow(profile)]);
  expect([...pagesOf(c), ...pagesOf(d)]).toEqual(['Antrag.pdf: 2']);
  const [restored] = [c, d].flatMap(({ documentStore }) => documentStore.getState().docs);
  // The restored document has to count as unsaved still, since its file never received the added
  // page.
  expect(restored.dirty).toBe(true);
  for (const open of [b, c, d]) open.kill();
  // Nothing has changed since, so nothing was written anew, and it is still there.
  const e = await startWindow(profile);
  expect(pagesOf(e)).toEqual(['Antrag.pdf: 2']);
  e.kill();
});

test('until the last document is back, the program says that more is coming, and not for those of another window', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  for (const name of ['Antrag.pdf', 'Brief.pdf'])
    await a.addPage((await a.openDocumentBytes(name, await a.makeForm()))!);
  await a.saveSession();
  // Runs the restore and notes which messages stand in the openingStore at the moment a document
  // is added, plus how often that store changes. The length check leaves out changes to documents
  // that are already open.
  const saidAtEach = async (restoring: ProgramWindow) => {
    const said: string[] = [];
    restoring.documentStore.subscribe(({ docs }, before) => {
      if (docs.length > before.docs.length) said.push(...restoring.openingStore.getState().works);
    });
    const works = vi.fn();
    restoring.openingStore.subscribe(works);
    await restoring.restoreSession();
    expect(restoring.openingStore.getState().works).toEqual([]);
    restoring.kill();
    return { said, changes: works.mock.calls.length };
  };
  // The window that owns both documents is still open, so nothing comes back and no message may
  // appear, not even briefly.
  expect(await saidAtEach(await openWindow(profile))).toEqual({ said: [], changes: 0 });
  a.kill();
  const text = 'Ungespeicherte Änderungen werden zurückgeholt';
  // The text is there at both additions, the last one included. Two changes in all means that it
  // is set once and cleared once, not anew for each document.
  expect(await saidAtEach(await openWindow(profile))).toEqual({ said: [text, text], changes: 2 });
});

test('whoever is at work in what is already back keeps it in front while more comes', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  for (const name of ['Antrag.pdf', 'Brief.pdf'])
    await a.addPage((await a.openDocumentBytes(name, await a.makeForm()))!);
  await a.saveSession();
  a.kill();
  // Runs the given work as soon as the document store changes for the first time, in the middle of
  // the restore, and returns the name of the document in front at the end. The listener removes
  // itself first, so that changes caused by the work can't call it again.
  const frontAfter = async (work: (b: ProgramWindow) => void) => {
    const b = await openWindow(profile);
    const stop = b.documentStore.subscribe(() => {
      stop();
      work(b);
    });
    await b.restoreSession();
    const { docs, active } = b.documentStore.getState();
    b.kill();
    return docs.find(({ id }) => id === active)?.name;
  };
  // Left alone, the restore ends with Brief.pdf in front. A key press right after the first
  // arrival is enough to keep Antrag.pdf there instead.
  expect(await frontAfter(() => {})).toBe('Brief.pdf');
  expect(await frontAfter(({ window }) => window.dispatchEvent(new Event('keydown')))).toBe('Antrag.pdf');
});

test('the document that was in front before is in front again', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  for (const name of ['Antrag.pdf', 'Brief.pdf', 'Vertrag.pdf'])
    await a.addPage((await a.openDocumentBytes(name, await a.makeForm()))!);
  // The middle one of three is neither the first nor the last to come back, so a restore that
  // merely leaves one end of the list in front would fail.
  a.documentStore.getState().activate(a.documentStore.getState().docs[1].id);
  await a.saveSession();
  a.kill();
  const b = await startWindow(profile);
  const { docs, active } = b.documentStore.getState();
  b.kill();
  expect(docs).toHaveLength(3);
  expect(docs.find(({ id }) => id === active)?.name).toBe('Brief.pdf');
});

test('a document opened before the watching began is kept, listed, left to its window, and stays in front', async () => {
  const profile = crypto.randomUUID();
  // The document is opened before restoreSession runs, so it is already there when the watching
  // begins and no later event announces it.
  const a = await openWindow(profile);
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm()))!;
  await a.restoreSession();
  await expect.poll(() => a.recentStore.getState().items).toHaveLength(1);
  await a.addPage(id);
  await a.saveSession();
  const b = await startWindow(profile);
  expect(pagesOf(b)).toEqual([]);
  b.kill();
  a.kill();
  const c = await openWindow(profile);
  // The same order again, but now with a record to restore: the older work is added behind the
  // document that was opened first and doesn't take the front from it.
  const opened = await c.openDocumentBytes('Brief.pdf', await c.makeForm());
  await c.restoreSession();
  expect(pagesOf(c)).toEqual(['Brief.pdf: 1', 'Antrag.pdf: 2']);
  expect(c.documentStore.getState().active).toBe(opened);
  c.kill();
});

test('unsaved work takes the place of its file, when that was opened first, but not of new work in it', async () => {
  const profile = crypto.randomUUID();
  const name = `${profile}.pdf`;
  const a = await startWindow(profile);
  await a.addPage((await a.openFile(name))!);
  await a.saveSession();
  a.kill();
  const b = await openWindow(profile);
  // The file on the disk has one page and the record has two. The copy opened here is unchanged,
  // so the restored one replaces it, and the active id has to point to the document that remains.
  await b.openFile(name);
  await b.restoreSession();
  expect(pagesOf(b)).toEqual([`${name}: 2`]);
  const { docs, active } = b.documentStore.getState();
  expect(active).toBe(docs[0].id);
  b.kill();
  const c = await openWindow(profile);
  await c.openFile(name);
  // The typed name makes this copy carry work of its own. Replacing it would lose that, so both
  // stay open, with one page and with two.
  await typeInto(c.documentStore.getState().docs[0].proxy, 'name', 'Grace');
  await c.restoreSession();
  expect(pagesOf(c)).toEqual([`${name}: 1`, `${name}: 2`]);
  c.kill();
});

test('without a secure connection a second window leaves the first one’s work alone as well', async () => {
  const profile = crypto.randomUUID();
  // Browsers offer Web Locks only in secure contexts, so here the question of which window owns a
  // record has to be settled without them. The steps are those of the first test: nothing while
  // the owner lives, everything after it has ended.
  const a = await startWindow(profile, { secure: false });
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm()))!;
  await a.addPage(id);
  await a.saveSession();
  const b = await startWindow(profile, { secure: false });
  expect(pagesOf(b)).toEqual([]);
  b.kill();
  a.kill();
  const c = await startWindow(profile, { secure: false });
  expect(pagesOf(c)).toEqual(['Antrag.pdf: 2']);
  c.kill();
});

test('large work that was set aside comes back byte for byte', async () => {
  const a = await startWindow(crypto.randomUUID());
  const id = (await a.openDocumentBytes('Scan.pdf', await a.makeForm({ ballast: 9_000_000 }), { dirty: true }))!;
  // The bytes are fetched before the document leaves the store, as they are what the reopened
  // entry is compared with at the end.
  const [{ bytes }] = a.documentStore.getState().docs;
  expect(await a.keepForLater(id)).toBe(true);
  // With the document gone from the store, the contents can come only from what was set aside.
  a.documentStore.getState().remove(id);
  await a.openRecentEntry(a.recentStore.getState().items[0]);
  expect(bytesEqual(a.documentStore.getState().docs[0].bytes, bytes)).toBe(true);
  a.kill();
});

test('work that was set aside waits in the list alone, also when the program ends before its document is closed', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm()))!;
  await a.addPage(id);
  await a.saveSession();
  expect(await a.keepForLater(id)).toBe(true);
  // The window ends without the document having been removed from it, and a session had been saved
  // before. The work must not return twice, as an open document and as a list entry; the entry
  // alone remains.
  a.kill();
  const b = await startWindow(profile);
  expect(pagesOf(b)).toEqual([]);
  expect(b.recentStore.getState().items.filter(({ unsaved }) => unsaved)).toHaveLength(1);
  b.kill();
});

test('work set aside that two windows take up again becomes two entries, and discarding one leaves the other', async () => {
  const profile = crypto.randomUUID();
  const [a, b] = await Promise.all([startWindow(profile), startWindow(profile)]);
  // Opens a changed document, with recentId tied to the list entry that it continues. Without a
  // recentId it is new work.
  const takeUp = async (w: ProgramWindow, recentId?: string) => {
    const id = (await w.openDocumentBytes('Antrag.pdf', await w.makeForm(), { dirty: true, recentId }))!;
    await w.addPage(id);
    return id;
  };
  const unsaved = async () => {
    // The list is loaded again each time, because the other window writes to it too.
    await a.recentStore.getState().load();
    return a.recentStore.getState().items.filter((item) => item.unsaved);
  };
  await a.keepForLater(await takeUp(a));
  const [{ id: entry }] = await unsaved();
  // Both windows take up the same entry. After b has set its copy aside there is one unsaved
  // entry, and it outlives the forgetting of the id that both started from. When a then sets its
  // own copy aside, that makes two.
  const inA = await takeUp(a, entry);
  await b.keepForLater(await takeUp(b, entry));
  expect(await unsaved()).toHaveLength(1);
  // What "Verwerfen" does.
  await a.recentStore.getState().forget({ id: entry });
  expect(await unsaved()).toHaveLength(1);
  await a.keepForLater(inA);
  expect(await unsaved()).toHaveLength(2);
  a.kill();
  b.kill();
});

// A browser drops a write that hasn't had its turn when the page is gone. So the page asks, and the test lets it end.
test('a page that is closed right after an edit asks and starts writing; even a slow start brings it all back', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm()))!;
  // Read anew at each call, since the comparison further down needs the bytes as they are after
  // addPage, not those from the start.
  const record = () => a.documentStore.getState().docs[0];
  await typeInto(record().proxy, 'name', 'Grace');
  await a.addPage(id);
  expect(a.hasUnsavedWork()).toBe(true);
  const put = vi.spyOn(a.DeviceValues.prototype, 'put');
  a.announceEnd();
  // Nothing is awaited between announceEnd and this check, so the write must have been started
  // synchronously. A page that is closing can't count on a later turn.
  expect(put).toHaveBeenCalledWith(expect.objectContaining({ bytes: record().bytes }), `session:${id}`);
  // Stands for the person who is still looking at the question: the writes that were started get
  // time to finish before the window ends.
  await expect.poll(a.hasUnsavedWork).toBe(false);
  a.kill();
  const b = await startWindow(profile, { lockDelay: 2100 });
  expect(pagesOf(b)).toEqual(['Antrag.pdf: 2']);
  expect(await textOf(b.documentStore.getState().docs[0].proxy, 'name')).toBe('Grace');
  b.kill();
});

test('what is typed into a form outlives a crash before the document could be written with it', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm(), { dirty: true }))!;
  // Puts a record without the typed text on the device. From here on the mock refuses this
  // document's session: record, so the text can survive only in its draft: record.
  await a.saveSession();
  const { prototype } = a.DeviceValues;
  const { put } = prototype;
  const draftKept = new Promise<void>((done) => {
    // A plain function and not an arrow, because the real put has to be called on the object store
    // that received the call. The same holds for the other mocks that pass calls on.
    vi.spyOn(prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
      if (key === `session:${id}`) throw new DOMException('Busy', 'AbortError');
      const request = put.call(this, value, key);
      // Waits for the transaction and not for the request: a request that succeeded is still
      // undone if its transaction doesn't complete, and the window is killed right afterwards.
      if (key === `draft:${id}`) this.transaction.addEventListener('complete', () => done());
      return request;
    });
  });
  await typeInto(a.documentStore.getState().docs[0].proxy, 'name', 'Grace');
  await draftKept;
  a.kill();
  const b = await startWindow(profile);
  // The text comes back as pending input of the form, just as it was before the crash, and not as
  // part of the written file.
  expect(enteredFields(b.documentStore.getState().docs[0].proxy)).toEqual([[expect.any(String), { value: 'Grace' }]]);
  b.kill();
});

test('what is typed and drawn is kept before the engine has written it into the file, and comes back once', async () => {
  const profile = crypto.randomUUID();
  // Counts the ink annotations on the first page as the engine reads them from the file, so a
  // stroke counts once it has really been written.
  const drawn = async ({ documentStore }: ProgramWindow) => {
    const [{ proxy }] = documentStore.getState().docs;
    return (await (await proxy.getPage(1)).getAnnotations()).filter(({ subtype }) => subtype === 'Ink').length;
  };
  let a = await startWindow(profile);
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm()))!;
  const [record] = a.documentStore.getState().docs;
  // The engine never finishes writing in this window. Neither the text nor the strokes can get
  // into the bytes, which leaves the draft as the one way for them to survive.
  const written = vi.spyOn(record.proxy, 'saveDocument').mockReturnValue(new Promise(() => {}));
  const { prototype } = a.DeviceValues;
  const { put } = prototype;
  const allKept = new Promise<void>((done) => {
    vi.spyOn(prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
      // The draft is written more than once. The test waits for the one that holds both strokes,
      // or it could end the window with just the first of them kept.
      if (key === `draft:${id}` && value.drawings.length === 2) {
        this.transaction.addEventListener('complete', () => done());
      }
      return put.call(this, value, key);
    });
  });
  await typeInto(record.proxy, 'name', 'Grace');
  draw(record, 'a', 40);
  await expect.poll(() => written).toHaveBeenCalled();
  // The second stroke is drawn while the engine is still busy with the first, so it can't be part
  // of that write and has to reach the draft by itself.
  draw(record, 'b', 140);
  await allKept;
  // The second start finds what the first has written.
  for (let start = 0; start < 2; start++) {
    // The first round restores from the draft and then saves, the second starts from that result.
    // If the draft were applied again on top of it, there would be more than two strokes.
    a.kill();
    a = await startWindow(profile);
    await expect.poll(() => drawn(a)).toBe(2);
    expect(await textOf(a.documentStore.getState().docs[0].proxy, 'name')).toBe('Grace');
    await a.saveSession();
  }
  a.kill();
});

test('typed input is kept in time although the clock of the device is set back', async () => {
  const a = await startWindow(crypto.randomUUID());
  await a.openDocumentBytes('Antrag.pdf', await a.makeForm());
  const [{ proxy }] = a.documentStore.getState().docs;
  await typeInto(proxy, 'name', 'Grace');
  await a.saveSession();
  // The window under test runs in an iframe with globals of its own, so its Date has to be
  // replaced there; the test's own clock goes on as usual.
  const { Date: clock } = document.querySelector('iframe')!.contentWindow as Window & typeof globalThis;
  const now = clock.now();
  // One hour back, and standing still from then on. A program that waits for Date.now to pass an
  // earlier time would wait without end and run into the 60 seconds allowed below.
  vi.spyOn(clock, 'now').mockReturnValue(now - 3_600_000);
  await typeInto(proxy, 'name', 'Grace Hopper');
  // Throws as long as something is unsaved, which makes waitFor try again. One attempt need not be
  // enough.
  const keep = async () => {
    await a.saveSession();
    expect(a.hasUnsavedWork()).toBe(false);
  };
  await vi.waitFor(keep, { timeout: 60_000, interval: 500 });
  a.kill();
});

test.each([
  ['while its edit runs', 'before'],
  ['before the device has the document with it', 'between'],
  ['as soon as it has that', 'after'],
])('text that was taken over is in the document once after a crash %s', async (_, moment) => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm()))!;
  const { put, delete: remove } = a.DeviceValues.prototype;
  // Settles once a value with a non-empty closed list is committed. From then on the text that is
  // being taken over is on the device, whatever becomes of the edit itself.
  const kept = new Promise<void>((done) => {
    vi.spyOn(a.DeviceValues.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
      // In this case the document can no longer be written once the edit has raised its version
      // above 0. The device is left with the older document and the draft beside it.
      if (moment === 'between' && value.bytes?.length && a.documentStore.getState().docs[0].version > 0) {
        throw new DOMException('Busy', 'AbortError');
      }
      const request = put.call(this, value, key);
      if (value.closed?.length) this.transaction.addEventListener('complete', () => done());
      return request;
    });
  });
  // Nothing that tidies up afterwards has its turn any more.
  vi.spyOn(a.DeviceValues.prototype, 'delete').mockImplementation(function (this: IDBObjectStore, key) {
    // The draft therefore still lies there in the "after" case, next to a document that already
    // contains the text. The restore has to notice this and not add it a second time.
    if (key === `draft:${id}`) throw new DOMException('Gone', 'AbortError');
    return remove.call(this, key);
  });
  await typeInto(a.documentStore.getState().docs[0].proxy, 'name', 'Grace');
  // A promise runs its executor at once, so start is already the real resolve function when
  // takeOverPage gets the promise. The edit stays pending until start is called.
  let start = () => {};
  const writing = a.takeOverPage(id, new Promise<void>((resolve) => (start = resolve)));
  await kept;
  await a.saveSession();
  // In the "before" case the edit is never released, and the crash hits it while it is running.
  if (moment !== 'before') {
    start();
    await writing;
    await a.saveSession();
  }
  a.kill();
  const b = await startWindow(profile);
  // The restored document has kept its id. One page from the form, one from the taken over text
  // and one added here make three; text applied twice would show as a fourth.
  await b.addPage(id);
  expect(await textOf(b.documentStore.getState().docs[0].proxy, 'name')).toBe('Grace');
  // One more for the page that was just added.
  expect(pagesOf(b)).toEqual(['Antrag.pdf: 3']);
  await b.saveSession();
  b.kill();
  // A second restart shows that b has settled the matter for good: one more page makes four, and
  // the old draft adds nothing.
  const c = await startWindow(profile);
  await c.addPage(id);
  expect(pagesOf(c)).toEqual(['Antrag.pdf: 4']);
  c.kill();
});

test.each([
  ['the first change', 0, false],
  ['what is changed right after saving', 0, true],
  ['what is changed right after saving a large document', 9_000_000, true],
])('%s comes to the device in one step with its document', async (_, ballast, isSaved) => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openFile(`${profile}.pdf`, ballast))!;
  if (isSaved) {
    await a.addPage(id);
    await a.saveDocument(id);
    // Makes sure of the starting point: after saving there is no session record left that the next
    // change could lean on.
    expect(await a.storeKeys('session:')).toEqual([]);
  }
  const { put } = a.DeviceValues.prototype;
  const kept = new Promise<void>((done) => {
    vi.spyOn(a.DeviceValues.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
      // The window is killed as soon as the transaction with the closed input completes. Had the
      // document been left to a later transaction, the draft would now lie there without anything
      // to apply it to.
      if (value.closed?.length) this.transaction.addEventListener('complete', () => done());
      return put.call(this, value, key);
    });
  });
  void a.takeOverPage(id, new Promise(() => {}));
  await kept;
  a.kill();
  const b = await startWindow(profile);
  // Polled, because the interrupted edit may finish only after restoreSession has returned. An
  // unsaved file gives 1 + 1 = 2 pages, a saved one already had two and gives 3.
  await expect.poll(() => pagesOf(b)).toEqual([`${profile}.pdf: ${isSaved ? 3 : 2}`]);
  b.kill();
});

test('of a saved document only its file stays on the device, until it is closed or something is removed for good', async () => {
  const a = await startWindow(crypto.randomUUID());
  const open = async () => {
    const id = (await a.openFile(`${crypto.randomUUID()}.pdf`, 9_000_000))!;
    await a.addPage(id);
    await a.saveDocument(id);
    return id;
  };
  const [closed, redacted] = [await open(), await open()];
  const left = async () => [...(await a.storeKeys('session:')), ...(await a.storeKeys('whole:'))];
  // The ids are random, so either may come first; sorting the expected keys makes the comparison
  // independent of that. No session: key may be among them, since both documents are saved.
  expect(await left()).toEqual([`whole:${closed}`, `whole:${redacted}`].sort());
  a.documentStore.getState().remove(closed);
  await a.saveSession();
  expect(await left()).toEqual([`whole:${redacted}`]);
  // Closing isn't the only thing that clears the whole file away: replacing the record does so
  // while the document is still open, because its old contents may not stay behind.
  await a.replaceSessionRecord(redacted);
  expect(await left()).toEqual([]);
  a.kill();
});

test('a change is on the device as soon as the document has it, not only at an idle moment', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm()))!;
  // The callback is never called, so whatever waits for an idle moment doesn't happen. The check
  // after the loop shows that the program did ask for one, and that the mock was really in the
  // way.
  const idle = vi.spyOn(a.window, 'requestIdleCallback').mockReturnValue(0);
  for (const pages of [2, 3]) {
    await a.addPage(id);
    // No saveSession here: the write has to come from the program itself after each change.
    await expect.poll(a.hasUnsavedWork).toBe(false);
    expect(a.documentStore.getState().docs[0].proxy.numPages).toBe(pages);
  }
  expect(idle).toHaveBeenCalled();
  a.kill();
  const b = await startWindow(profile);
  expect(pagesOf(b)).toEqual(['Antrag.pdf: 3']);
  b.kill();
});

test('a large document that changes faster than the device takes it comes back in an earlier state', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openDocumentBytes('Scan.pdf', await a.makeForm({ ballast: 9_000_000 }), { dirty: true }))!;
  const { docs, patch } = a.documentStore.getState();
  const { bytes } = docs[0];
  const subarray = bytes.subarray.bind(bytes);
  // Each piece that the device takes finds a newer version.
  bytes.subarray = (...range) => {
    // Every slice raises the version, so by the time a piece is written the document has moved on.
    // A save that insisted on catching up with the newest version would never end.
    patch(id, ({ version }) => ({ version: version + 1 }));
    return subarray(...range);
  };
  await a.saveSession();
  // The window knows that the device lags behind, yet the state that did get there is complete and
  // opens with its one page.
  expect(a.hasUnsavedWork()).toBe(true);
  a.kill();
  const b = await startWindow(profile);
  expect(pagesOf(b)).toEqual(['Scan.pdf: 1']);
  b.kill();
});

test('of a large document the device takes only what has changed, and a crash in between leaves the state before', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openDocumentBytes('Scan.pdf', await a.makeForm({ ballast: 9_000_000 })))!;
  const bytesIn = ({ documentStore }: ProgramWindow) => documentStore.getState().docs[0].bytes;
  /** Keeps the document and gives the sizes of what was written for it since it was opened or kept before. */
  const keep = async (w: ProgramWindow, save = w.saveSession) => {
    await save();
    expect(w.hasUnsavedWork()).toBe(false);
    const put = vi.mocked(w.DeviceValues.prototype.put);
    // Taking the calls out of the list makes each report begin where the last one ended. The
    // drafts are left out because they say nothing about the size of the document's own records.
    const calls = put.mock.calls.splice(0).filter(([, key]) => /^(session|whole):/.test(`${key}`));
    return calls.map(([value]) => value.size ?? value.bytes.length);
  };
  const expectSmall = (sizes: number[]) => {
    // An empty list would pass the loop below without checking anything, so something must have
    // been written at all.
    expect(sizes).not.toEqual([]);
    for (const size of sizes) expect(size).toBeLessThan(40_000);
  };
  vi.spyOn(a.DeviceValues.prototype, 'put');
  await a.addPage(id);
  // The first time the whole document has to go to the device: one value without bytes and one
  // with everything. Later changes build on that.
  expect(await keep(a)).toEqual([0, bytesIn(a).length]);
  await a.addPage(id);
  await a.addPage(id);
  expectSmall(await keep(a));
  // Takes back all three added pages. Going back behind the state kept last must not cost a whole
  // write either. With the page added next there are two, which the next window confirms.
  for (const _ of [1, 2, 3]) await a.undoEdit(id);
  expectSmall(await keep(a));
  await a.addPage(id);
  await typeInto(a.documentStore.getState().docs[0].proxy, 'name', 'Grace');
  expectSmall(await keep(a));
  a.kill();

  const b = await startWindow(profile);
  // Fetched before the spy is set, so that the mock further down can call the real method and not
  // itself.
  const { put } = b.DeviceValues.prototype;
  vi.spyOn(b.DeviceValues.prototype, 'put');
  expect(pagesOf(b)).toEqual(['Scan.pdf: 2']);
  expect(await textOf(b.documentStore.getState().docs[0].proxy, 'name')).toBe('Grace');
  await b.addPage(id);
  expectSmall(await keep(b));
  // What was removed for good may not stay in the whole file either.
  expect(await keep(b, () => b.replaceSessionRecord(id))).toEqual([0, bytesIn(b).length]);
  const kept = bytesIn(b);
  // Other contents have to be written whole.
  b.documentStore.getState().patch(id, { bytes: await b.makeForm({ ballast: 10_000_000 }), version: 99 });
  // Only the whole file is refused, while the smaller session record still fits. New contents can
  // therefore not be kept, and the window has to go on reporting unsaved work.
  vi.spyOn(b.DeviceValues.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    if (key === `whole:${id}`) throw new DOMException('Quota', 'QuotaExceededError');
    return put.call(this, value, key);
  });
  await b.saveSession();
  expect(b.hasUnsavedWork()).toBe(true);
  // There is still room for what builds on the file that lies there.
  b.documentStore.getState().patch(id, { bytes: kept, version: 100 });
  await b.saveSession();
  expect(b.hasUnsavedWork()).toBe(false);
  // Fails again for lack of room. The last good state must remain untouched by this, which is why
  // the next window finds the kept bytes and not a mixture.
  b.documentStore.getState().patch(id, { bytes: await b.makeForm({ ballast: 10_000_000 }), version: 101 });
  await b.saveSession();
  b.kill();

  const c = await startWindow(profile);
  expect(bytesEqual(bytesIn(c), kept)).toBe(true);
  c.kill();
});

test.each([
  ['as it lies on the disk', false],
  ['as it was opened, when another program has changed it', true],
])('a large file that is being changed is kept %s', async (_, isChanged) => {
  const profile = crypto.randomUUID();
  const name = `${profile}.pdf`;
  const a = await startWindow(profile);
  const content = await a.makeForm({ ballast: 17_000_000 });
  const file = await (await navigator.storage.getDirectory()).getFileHandle(name, { create: true });
  const write = async (bytes: Uint8Array) => {
    const writer = await file.createWritable();
    await writer.write(bytes as Uint8Array<ArrayBuffer>);
    await writer.close();
  };
  await write(content);
  const id = (await a.openFile(name))!;
  if (isChanged) {
    // Files tell their times in whole seconds.
    await new Promise((done) => setTimeout(done, 1100));
    // Flipping one bit in each byte changes the contents but not the length, so the size of the
    // file gives no hint that it has changed.
    await write(content.map((byte) => byte ^ 1));
  }
  a.documentStore.getState().patch(id, { dirty: true });
  const put = vi.spyOn(a.DeviceValues.prototype, 'put');
  await a.saveSession();
  const whole = put.mock.calls.find(([, key]) => key === `whole:${id}`)![0];
  // The value may come from the iframe, where File is another constructor than here and instanceof
  // would fail; the tag works across windows. A File means the one on the disk is used, a Blob
  // means a copy of the contents as they were opened.
  expect(Object.prototype.toString.call(whole)).toBe(isChanged ? '[object Blob]' : '[object File]');
  a.kill();
  const b = await startWindow(profile);
  expect(bytesEqual(b.documentStore.getState().docs[0].bytes, content)).toBe(true);
  b.kill();
  // This storage outlives the test, so the file has to be removed by hand.
  await (await navigator.storage.getDirectory()).removeEntry(name);
});

test('the first change of a large file needs only its own bytes on the device, and without one nothing stays there', async () => {
  const profile = crypto.randomUUID();
  const name = `${profile}.pdf`;
  const folder = await navigator.storage.getDirectory();
  const openTool = async () => {
    const window = await startWindow(profile);
    // The file is filled on the first call only. The second call finds it there and opens the same
    // contents again.
    if ((await (await folder.getFileHandle(name, { create: true })).getFile()).size === 0) {
      const writer = await (await folder.getFileHandle(name)).createWritable();
      await writer.write((await window.makeForm({ ballast: 9_000_000 })) as Uint8Array<ArrayBuffer>);
      await writer.close();
    }
    const put = vi.spyOn(window.DeviceValues.prototype, 'put');
    const id = (await window.openFile(name))!;
    // Choosing the tool is enough to have the whole file put on the device, before anything has
    // been changed.
    window.documentStore.getState().patch(id, { tool: 'edit' });
    const keys = () => put.mock.calls.map(([, key]) => key);
    await expect.poll(keys).toContain(`whole:${id}`);
    return { window, id, put };
  };
  const { window: a, id: unchanged } = await openTool();
  a.kill();
  const { window: b, id, put } = await openTool();
  // The one document is the file just opened, so the window that ended without a change left
  // nothing to restore. Its whole: record is gone as well.
  expect(pagesOf(b)).toEqual([`${name}: 1`]);
  expect(await b.storeKeys(`whole:${unchanged}`)).toEqual([]);
  // Forgets the large write made when the tool was chosen, so that just the cost of the change is
  // measured.
  put.mockClear();
  await b.addPage(id);
  await b.saveSession();
  const sizes = put.mock.calls.flatMap(([value, key]) =>
    /^(session|whole):/.test(`${key}`) ? value.bytes.length : [],
  );
  expect(Math.max(...sizes)).toBeLessThan(40_000);
  b.kill();
  const c = await startWindow(profile);
  expect(pagesOf(c)).toEqual([`${name}: 2`]);
  c.kill();
  await folder.removeEntry(name);
});

test('a full device is asked for a large document once more, and not once for every word typed meanwhile', async () => {
  const a = await startWindow(crypto.randomUUID());
  await a.openDocumentBytes('Scan.pdf', await a.makeForm({ ballast: 9_000_000 }), { dirty: true });
  let asked = 0;
  vi.spyOn(a.DeviceValues.prototype, 'put').mockImplementation((_, key) => {
    if (`${key}`.startsWith('session:')) asked += 1;
    throw new DOMException('Quota', 'QuotaExceededError');
  });
  const running = a.saveSession();
  // Lets the first save get under way, so that the eight calls after it meet one that is running.
  // They may share one further attempt, which makes two at most.
  await Promise.resolve();
  await Promise.all([running, ...Array.from({ length: 8 }, () => a.saveSession())]);
  expect(asked).toBeLessThanOrEqual(2);
  a.kill();
});

test('an older record never comes back over the file that was saved after it', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openFile(`${profile}.pdf`))!;
  await a.addPage(id);
  await a.saveSession();
  // The record on the device has two pages when the third is added and saved into the file.
  // Restoring it would bring back the older state over the newer file.
  await a.addPage(id);
  await a.saveDocument(id);
  a.kill();
  const b = await startWindow(profile);
  expect(pagesOf(b)).toEqual([]);
  await b.openFile(`${profile}.pdf`);
  expect(pagesOf(b)).toEqual([`${profile}.pdf: 3`]);
  b.kill();
});

test('a record that cannot be opened is named and kept, and the others come back', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const { patch } = a.documentStore.getState();
  for (const name of ['Eins.pdf', 'Zwei.pdf', 'Drei.pdf']) {
    await a.openDocumentBytes(name, await a.makeForm(), { dirty: true });
  }
  // A hundred zero bytes are no PDF, so this record can be written but not opened.
  patch(a.documentStore.getState().docs[0].id, { bytes: new Uint8Array(100), version: 1 });
  await a.saveSession();
  a.kill();
  // The second start finds the same situation although the action of the error message was run in
  // the first: running it doesn't delete the record.
  for (const _ of [1, 2]) {
    const b = await startWindow(profile);
    expect(pagesOf(b)).toEqual(['Zwei.pdf: 1', 'Drei.pdf: 1']);
    // A download may fail, so the copy stays until the person lets it go.
    b.toastStore
      .getState()
      .toasts.find(({ tone }) => tone === 'error')!
      .action!.run();
    b.kill();
  }
});

test('a record that the device does not give out leaves the others alone', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  for (const name of ['Eins.pdf', 'Zwei.pdf']) await a.openDocumentBytes(name, await a.makeForm(), { dirty: true });
  await a.saveSession();
  a.kill();
  const b = await openWindow(profile);
  const { get } = b.DeviceValues.prototype;
  let broken: unknown;
  vi.spyOn(b.DeviceValues.prototype, 'get').mockImplementation(function (this: IDBObjectStore, key) {
    // Remembers the first session record that is asked for and refuses that one at every further
    // attempt as well, while the others are read normally.
    if (String(key).startsWith('session:')) broken ??= key;
    if (key === broken) throw new DOMException('Failed to read large IndexedDB value', 'DataError');
    return get.call(this, key);
  });
  await b.restoreSession();
  expect(pagesOf(b)).toEqual(['Zwei.pdf: 1']);
  expect(b.toastStore.getState().toasts.some(({ tone }) => tone === 'error')).toBe(true);
  b.kill();
});

const DELETED_DATA =
  'when the browser’s data are deleted, unsaved work is kept anew, and until then the page asks (%d bytes more)';
test.each([0, 9_000_000])(DELETED_DATA, async (ballast) => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm({ ballast })))!;
  await a.addPage(id);
  await a.saveSession();
  expect(a.hasUnsavedWork()).toBe(false);
  await new Promise((done) => {
    // A database can be deleted only after its open connections are closed, so success also means
    // that the window under test let go of it.
    indexedDB.deleteDatabase(`${profile}/parvela`).onsuccess = done;
  });
  // No change and no save in between: the window must notice the loss by itself, and the poll
  // after it shows that it also writes the work again unasked.
  expect(a.hasUnsavedWork()).toBe(true);
  await expect.poll(a.hasUnsavedWork).toBe(false);
  a.kill();
  const b = await startWindow(profile);
  expect(pagesOf(b)).toEqual(['Antrag.pdf: 2']);
  b.kill();
});

test('a device that takes nothing any more makes the page ask before it goes', async () => {
  const a = await startWindow(crypto.randomUUID());
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm()))!;
  await a.addPage(id);
  await a.saveSession();
  expect(a.hasUnsavedWork()).toBe(false);
  const put = vi.spyOn(a.DeviceValues.prototype, 'put').mockImplementation(() => {
    throw new DOMException('Quota', 'QuotaExceededError');
  });
  // Two failures in a row, but one message: the second doesn't add another.
  for (const _ of [1, 2]) {
    await a.addPage(id);
    await a.saveSession();
    expect(a.hasUnsavedWork()).toBe(true);
  }
  const warnings = () => a.toastStore.getState().toasts.map(({ text }) => text.split('.')[0]);
  expect(warnings()).toEqual(['Der Speicher des Browsers ist voll']);
  put.mockRestore();
  // Nothing has been edited since the failure. The save has to try the outstanding work again and
  // take the message back once it succeeds.
  await a.saveSession();
  expect(a.hasUnsavedWork()).toBe(false);
  expect(warnings()).toEqual([]);
  a.kill();
});

test('a document that is too large for the device is said to be at risk once, while others are kept', async () => {
  const a = await startWindow(crypto.randomUUID());
  const [large, small] = [
    (await a.openDocumentBytes('Scan.pdf', await a.makeForm()))!,
    (await a.openDocumentBytes('Antrag.pdf', await a.makeForm()))!,
  ];
  const { put } = a.DeviceValues.prototype;
  vi.spyOn(a.DeviceValues.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    // Both documents are small forms; the mock alone makes one of them too large for the device.
    if (key === `session:${large}`) throw new DOMException('Quota', 'QuotaExceededError');
    return put.call(this, value, key);
  });
  const warnings = () => a.toastStore.getState().toasts.length;
  // The first round brings the warning. The two saves of the other document neither repeat it nor
  // clear it, since the refused one is still at risk.
  for (const id of [large, small, small]) {
    await a.addPage(id);
    await a.saveSession();
    expect(warnings()).toBe(1);
  }
  // Once the document is closed there is nothing left to warn about, although it was never kept.
  a.documentStore.getState().remove(large);
  await a.saveSession();
  expect(warnings()).toBe(0);
  a.kill();
});

test('the device has undone pages at once, and what was on its way after undo comes back into them', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm()))!;
  for (const _ of [1, 2]) await a.addPage(id);
  await a.saveSession();
  const put = vi.spyOn(a.DeviceValues.prototype, 'put');
  for (const _ of [1, 2]) await a.undoEdit(id);
  const [{ bytes }] = a.documentStore.getState().docs;
  // Checked without a saveSession in between, so undoing alone must have written the state with
  // one page. Otherwise a crash now would bring the undone pages back.
  expect(put).toHaveBeenCalledWith(expect.objectContaining({ bytes }), `session:${id}`);
  void a.takeOverPage(id, new Promise(() => {}));
  await expect.poll(() => a.storeKeys('draft:')).toEqual([`draft:${id}`]);
  a.kill();
  const b = await startWindow(profile);
  await expect.poll(() => pagesOf(b)).toEqual(['Antrag.pdf: 2']);
  b.kill();
});

test('undo after a crash waits for what is being written again, or later steps would find other pages', async () => {
  const profile = crypto.randomUUID();
  const a = await startWindow(profile);
  const id = (await a.openDocumentBytes('Antrag.pdf', await a.makeForm()))!;
  // Neither edit ever finishes here, so the device gets the document with one page and the input
  // of both edits.
  for (const _ of [1, 2]) void a.takeOverPage(id, new Promise(() => {}));
  await a.saveSession();
  a.kill();
  const b = await startWindow(profile);
  // Called while the two edits may still be running again. It has to wait for both, giving three
  // pages, and then take one back: two pages and one step to redo.
  await b.undoEdit(id);
  expect(pagesOf(b)).toEqual(['Antrag.pdf: 2']);
  expect(b.documentStore.getState().docs[0].redo).toHaveLength(1);
  b.kill();
});
