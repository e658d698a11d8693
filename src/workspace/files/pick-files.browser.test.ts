/*
 * Checks picking files against real browser storage and a real file input. The first test stubs
 * the platform pickers to return handles, one of them made unreadable, and goes on to the hidden
 * input when no handle could be read. The second drives that input through the DevTools protocol.
 */
import { expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { toastStore } from '../../ui/notify.ts';
import { pickFiles, pickFolder } from './pick-files.ts';

/** In the platform's own storage; some can't be read, as links can't. */
async function folderWith(unreadable: string[], ...names: string[]): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle(crypto.randomUUID(), { create: true });
  for (const name of names) await folder.getFileHandle(name, { create: true });
  const { getFile } = FileSystemFileHandle.prototype;
  // Handles share this prototype, so the failure comes when a file is read, not when it is listed.
  // The original is taken beforehand, or the mock would call itself.
  vi.spyOn(FileSystemFileHandle.prototype, 'getFile').mockImplementation(function (this: FileSystemFileHandle) {
    return unreadable.includes(this.name) ? Promise.reject(new DOMException('', 'NotFoundError')) : getFile.call(this);
  });
  return folder;
}

const lastNotice = () => toastStore.getState().toasts.at(-1)?.text;

test('a file that can’t be read is named, and the others open', async () => {
  const folder = await folderWith(['link.pdf'], 'a.pdf', 'link.pdf');
  const handles = await Promise.all(['link.pdf', 'a.pdf'].map((name) => folder.getFileHandle(name)));
  vi.stubGlobal('showOpenFilePicker', async () => handles);
  expect((await pickFiles()).map(({ file }) => file.name)).toEqual(['a.pdf']);
  // One of two handles failed, so the notice doesn't ask to choose again.
  expect(lastNotice()).toBe('Nicht lesbar: link.pdf.');
  vi.stubGlobal('showDirectoryPicker', async () => folder);
  // Listing a folder reads no file, so the unreadable one appears too.
  expect((await pickFolder())?.files.map(({ name }) => name)).toEqual(['a.pdf', 'link.pdf']);

  // An input can read it.
  vi.stubGlobal('showOpenFilePicker', async () => handles.slice(0, 1));
  // Catches the hidden input at its click, which comes only after reading the handles has failed.
  const asked = new Promise<HTMLInputElement>((resolve) => {
    vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
      resolve(this);
    });
  });
  const again = pickFiles();
  (await asked).dispatchEvent(new Event('cancel'));
  expect(await again).toEqual([]);
  expect(lastNotice()).toBe('Nicht lesbar: link.pdf. Bitte noch einmal auswählen.');
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

interface DevTools {
  send(method: string, params?: object): Promise<unknown>;
  on(event: string, listener: (details: { backendNodeId: number }) => void): void;
}

test('a choice arrives after the browser has tidied its memory', async () => {
  // With this picker present, `pickFiles` would not start with the input.
  Reflect.deleteProperty(window, 'showOpenFilePicker');
  const tools = cdp() as unknown as DevTools;
  await tools.send('Page.enable');
  await tools.send('DOM.enable');
  await tools.send('Page.setInterceptFileChooserDialog', { enabled: true });
  const button = document.body.appendChild(document.createElement('button'));
  const picked = new Promise<string[]>((resolve) => {
    button.onclick = async () => resolve((await pickFiles()).map(({ file }) => file.name));
  });
  // Listens before the click, or the event could be missed.
  const opened = new Promise<{ backendNodeId: number }>((resolve) => tools.on('Page.fileChooserOpened', resolve));
  await userEvent.click(button);
  const { backendNodeId } = await opened;
  // By now only `openInputs` holds the input for the page's code; without that, the choice could
  // get lost here.
  await tools.send('HeapProfiler.collectGarbage');
  await tools.send('DOM.setFileInputFiles', { backendNodeId, files: ['/brief.pdf'] });
  expect(await picked).toEqual(['brief.pdf']);
  await tools.send('Page.setInterceptFileChooserDialog', { enabled: false });
  button.remove();
});
