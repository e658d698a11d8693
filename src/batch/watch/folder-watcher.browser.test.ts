/*
 * Runs the folder watch against real folders in the browser's private file system, from the naming
 * of written files up to the store. Most tests build a watcher with `setUp`, put files into its
 * input folder and call `tick` by hand, then look at the output folder and the collected events. A
 * file needs two ticks, since it is only taken once two in a row have seen it the same. Pauses are
 * passed by moving the clock, not by waiting.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { platformFileHandle, writeToHandle } from '../../workspace/files/file-handle.ts';
import { folderEntries } from '../../workspace/files/pick-files.ts';
import { type BatchContext, createBatchContext } from '../batch-context.ts';
import type { StepConfig } from '../step-config.ts';
import { FolderWatcher, type WatchEvent } from './folder-watcher.ts';
import { startWatch } from './start-watch.ts';
import { folderAccess } from './watch-folder.ts';
import { watchStore } from './watch-store.ts';

const root = await navigator.storage.getDirectory();
/**
 * A random name keeps each test away from the files of the others.
 */
const newFolder = () => root.getDirectoryHandle(crypto.randomUUID(), { create: true });
/** As short as a file can be that doesn't break off. */
const WHOLE = new TextEncoder().encode('%%EOF');

// The tests set only the date and leave timers real, so awaiting and polling still work. The date
// has to go back, or the next test would start in the future.
afterEach(() => vi.useRealTimers());

/**
 * The watcher isn't started, so no timer runs and files already there count as new. Recognition
 * hands its input back unless `services`, spread last, replaces it; results then have the size of
 * their source.
 */
async function setUp(services: Partial<BatchContext> = {}, step: StepConfig = { id: 'ocr' }) {
  const inputFolder = await newFolder();
  const [input, output] = [folderAccess(inputFolder), folderAccess(await newFolder())];
  const events: WatchEvent[] = [];
  const context = { ...createBatchContext(), ocr: async (bytes: Uint8Array) => bytes, ...services };
  const watch = new FolderWatcher(input, output, [step], context, (event) => events.push(event));
  const written = async () => (await output.list()).map(({ name }) => name);
  // Overwrites the file in place. `input.write` would not do, as it picks a free name instead of
  // replacing.
  const replace = async (name: string, bytes: Uint8Array) =>
    writeToHandle(platformFileHandle(await inputFolder.getFileHandle(name)), bytes);
  return { input, output, events, watch, written, replace };
}

test('a browser that refuses to rename files gets its result all the same', async () => {
  const refuse = vi.fn(() => Promise.reject(new DOMException('', 'NotSupportedError')));
  // The cast is needed to reach and replace `move` on the prototype. All file handles share it,
  // hence the `finally`.
  const prototype = FileSystemFileHandle.prototype as unknown as { move: unknown };
  const { move } = prototype;
  prototype.move = refuse;
  try {
    const folder = await newFolder();
    await folderAccess(folder).write('a.pdf', WHOLE);
    const names: string[] = [];
    for await (const { name } of folderEntries(folder)) names.push(name);
    // One name means that no unfinished file is left behind; one call means that renaming was
    // tried before the other way was taken.
    expect([names, refuse.mock.calls.length]).toEqual([['a.pdf'], 1]);
  } finally {
    prototype.move = move;
  }
});

test('unfinished files of other programs stay, and an umlaut in two parts is the same name', async () => {
  const folder = await newFolder();
  const other = await folder.getFileHandle('März.pdf.part', { create: true });
  await writeToHandle(platformFileHandle(other), new Uint8Array(3));
  const { write } = folderAccess(folder);
  // Both spellings look alike but differ in code points. The second must count as taken and get a
  // number, in its own spelling.
  expect([await write('März.pdf', WHOLE), await write('März.pdf'.normalize('NFD'), WHOLE)]).toEqual([
    'März.pdf',
    'März (2).pdf'.normalize('NFD'),
  ]);
  // Still the 3 bytes from above, so writing "März.pdf" didn't use the other program's file for
  // its own purposes.
  expect((await other.getFile()).size).toBe(3);
});

test('a result never replaces another file, and a failed file is named once and tried again', async () => {
  let isFull = true;
  const ocr = async (bytes: Uint8Array) => {
    if (isFull) throw new Error('Kein Platz.');
    return bytes;
  };
  const { input, output, events, watch, written } = await setUp({ ocr });
  // Three bytes against the five of `WHOLE`, so that the sizes at the end tell the two files
  // apart.
  await output.write('a.pdf', new Uint8Array(3));
  await input.write('a.pdf', WHOLE);
  const tickTwice = async () => (await watch.tick()) + (await watch.tick());
  // The first pair of ticks tries the file and fails; in the second it rests.
  expect([await tickTwice(), await tickTwice()]).toEqual([1, 0]);
  vi.setSystemTime(Date.now() + 60_000);
  // After a minute it is due and fails again, which sets the next pause to five minutes, the
  // 300,000 milliseconds below.
  expect(await tickTwice()).toBe(1);
  expect(await written()).toEqual(['a.pdf']);
  isFull = false;
  vi.setSystemTime(Date.now() + 300_000);
  expect(await tickTwice()).toBe(1);
  expect((await output.list()).map(({ name, size }) => `${name} ${size}`).sort()).toEqual(['a (2).pdf 5', 'a.pdf 3']);
  // Two failures and one success give two events: the second failure is kept quiet.
  expect(events.map(({ error }) => error)).toEqual(['Kein Platz.', undefined]);
});

test('a new PDF is taken once, when its size stands still', async () => {
  const { input, watch, written, replace } = await setUp();
  await input.write('alt.pdf', WHOLE);
  // A billion milliseconds are over eleven days, so only the ticks called here count. Starting
  // without `existing` marks "alt.pdf" as done.
  await watch.start({ every: 1e9 });
  await input.write('notiz.txt', WHOLE);
  await input.write('SCAN.PDF', WHOLE);
  expect(await watch.tick()).toBe(0);
  await replace('SCAN.PDF', new TextEncoder().encode('longer %%EOF'));
  // The replaced file is a new version: the first tick only sees it, the second takes it, and the
  // last two find it done.
  expect([await watch.tick(), await watch.tick(), await watch.tick(), await watch.tick()]).toEqual([0, 1, 0, 0]);
  expect(await written()).toEqual(['SCAN.PDF']);
  watch.stop();
});

test('a file that breaks off is left alone until its rest has come, or none comes for a minute', async () => {
  const { input, output, events, watch, replace } = await setUp();
  const tickTwice = async () => (await watch.tick()) + (await watch.tick());
  // Eight zero bytes lack the end mark, so both files look as if they were still arriving.
  await input.write('scan.pdf', new Uint8Array(8));
  await input.write('torn.pdf', new Uint8Array(8));
  expect([await tickTwice(), await tickTwice()]).toEqual([0, 0]);
  await replace('scan.pdf', WHOLE);
  // The full file is another version with no pause of its own, so it needn't wait out the minute.
  expect(await tickTwice()).toBe(1);
  vi.setSystemTime(Date.now() + 60_000);
  // The torn file is now taken as it is, and its single note tells of the missing end.
  expect(await tickTwice()).toBe(1);
  expect((await output.list()).map(({ name, size }) => `${name} ${size}`).sort()).toEqual(['scan.pdf 5', 'torn.pdf 8']);
  expect(events.map(({ name, notes }) => [name, notes?.length])).toEqual([
    ['scan.pdf', 0],
    ['torn.pdf', 1],
  ]);
});

test('a folder that stays away is named once, and the watch goes on when it is back', async () => {
  const { input, events, watch, written } = await setUp();
  const { list } = input;
  // Listing fails from here on, and `tick` passes the error on, which is why `later` catches it.
  input.list = () => Promise.reject(new DOMException('', 'NotFoundError'));
  const later = async (minutes: number) => {
    vi.setSystemTime(Date.now() + minutes * 60_000);
    await watch.tick().catch(() => {});
    return events.length;
  };
  // Nothing is said at once; after a minute the folder is named, and nine minutes later it isn't
  // named again.
  expect([await later(0), await later(1), await later(9)]).toEqual([0, 1, 1]);
  input.list = list;
  await input.write('a.pdf', WHOLE);
  await later(0);
  // The first tick after the return only sees the file, the second adds its event to the one about
  // the folder.
  expect(await later(0)).toBe(2);
  expect([await written(), events[0].name]).toEqual([['a.pdf'], input.name]);
});

test('a stop lets the running file end, begins no other, and only then finishes the context', async () => {
  const order: string[] = [];
  const { input, watch, written } = await setUp({
    async ocr(bytes) {
      // Stops in the middle of a file, when the watcher is busy, so finishing the context has to
      // wait for the end of the tick.
      watch.stop();
      order.push('file');
      return bytes;
    },
    finish: () => order.push('finish'),
  });
  for (const name of ['a.pdf', 'b.pdf']) await input.write(name, WHOLE);
  await watch.start({ existing: true, every: 20 });
  // A second "file" would mean that "b.pdf" was begun after the stop.
  await expect.poll(() => order).toEqual(['file', 'finish']);
  expect([(await written()).length, watch.running]).toEqual([1, false]);
});

test('each file gets the date of its own day, and a bad one fails alone', async () => {
  const { input, output, events, watch } = await setUp({}, { id: 'pageNumbers', text: 'Eingang {datum}' });
  const doc = await createPdf();
  doc.addPage();
  await input.write('gut.pdf', await savePdf(doc));
  await input.write('kaputt.pdf', WHOLE);
  // Months count from 0, so this is 5 March. It is set after the context was made, so a date fixed
  // at that time would show.
  vi.setSystemTime(new Date(2031, 2, 5));
  // "kaputt.pdf" has its end mark and so isn't held back as arriving; it fails when the step loads
  // it.
  await watch.tick();
  await watch.tick();
  expect(events.filter(({ error }) => error).map(({ name }) => name)).toEqual(['kaputt.pdf']);
  const proxy = await openRenderDocument(await (await output.list())[0].read());
  expect((await (await proxy.getPage(1)).getTextContent()).items).toMatchObject([{ str: 'Eingang 05.03.2031' }]);
  await proxy.loadingTask.destroy();
});

test('leaving is asked about only while files wait or are being worked on', async () => {
  await startWatch(await newFolder(), await newFolder(), { name: 'Post', steps: [] }, false);
  watchStore.getState().stop();
  // `dispatchEvent` gives false when a listener has prevented the default, which is how a page
  // asks before leaving.
  const isAsked = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  const asked: boolean[] = [];
  const { input, watch } = await setUp({
    async ocr(bytes) {
      asked.push(isAsked());
      return bytes;
    },
  });
  // Without a timer that ticks in between.
  watchStore.setState({ watch });
  await input.write('a.pdf', WHOLE);
  for (let tick = 0; tick < 3; tick++) {
    asked.push(isAsked());
    await watch.tick();
  }
  watchStore.getState().stop();
  // Before the first tick nothing waits; then the file has been seen, then it is being worked on,
  // which `ocr` records, and then it is done.
  expect(asked).toEqual([false, true, true, false]);
});

test('no watch is claimed for one folder on both sides, or for one that is gone', async () => {
  const [input, output] = [await newFolder(), await newFolder()];
  const action = { name: 'Post', steps: [] };
  await startWatch(input, input, action, false);
  // Relies on the store being empty beforehand, which the stop in the test above sees to.
  expect(watchStore.getState().watch).toBeNull();
  // The handle outlives its folder, so the start gets a valid object whose folder can't be listed.
  await root.removeEntry(input.name);
  await startWatch(input, output, action, false);
  expect(watchStore.getState().watch).toBeNull();
});
