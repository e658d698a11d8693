/** Asks for files, a folder or a place to save: with the platform's pickers where there are any, else with a hidden input. */

import { plainFileName } from '../../formats/file-names.ts';
import { listWithMore } from '../../formats/list-text.ts';
import { notify } from '../../ui/notify.ts';
import { desktopBridge } from './desktop/desktop-bridge.ts';
import { desktopFileHandle } from './desktop/desktop-file-handle.ts';
import { type FileHandle, platformFileHandle } from './file-handle.ts';
import { acceptText, FILE_KINDS, type FileKindId, SAVE_PICKER_TYPES } from './file-kinds.ts';

export interface PickedFile {
  file: File;
  /** Only when the source can be written back to. */
  handle?: FileHandle;
}

interface PickOptions {
  multiple?: boolean;
  kinds?: readonly FileKindId[];
}

const DOCUMENT_KINDS: readonly FileKindId[] = ['pdf', 'image', 'xml', 'text', 'office'];

export interface ListedFile {
  /** Relative to the chosen folder, with "/" between the parts. */
  path: string;
  name: string;
  /** Fails when the file is locked or was moved away since the listing. */
  read(): Promise<File>;
}

export interface FolderListing {
  name: string;
  /** Sorted by path. */
  files: ListedFile[];
}

/** The pickers that TypeScript's platform types leave out. */
interface PickerWindow {
  showOpenFilePicker?(options: object): Promise<FileSystemFileHandle[]>;
  showSaveFilePicker?(options: object): Promise<FileSystemFileHandle>;
  showDirectoryPicker?(options: object): Promise<FileSystemDirectoryHandle>;
}

const pickers = (): PickerWindow => window as unknown as PickerWindow;

const isAbort = (error: unknown) => error instanceof DOMException && error.name === 'AbortError';

/** A browser may drop an input that nothing refers to while its dialog is still open; the choice would then be lost. */
const openInputs = new Set<HTMLInputElement>();

/** The chosen files, or null when the person cancels. */
function askWithInput(settings: {
  multiple?: boolean;
  accept?: string;
  webkitdirectory?: boolean;
}): Promise<File[] | null> {
  return new Promise((resolve) => {
    const input = document.createElement('input');
    input.type = 'file';
    Object.assign(input, settings);
    const answer = (files: File[] | null) => {
      openInputs.delete(input);
      resolve(files);
    };
    input.addEventListener('change', () => answer([...(input.files ?? [])]));
    input.addEventListener('cancel', () => answer(null));
    openInputs.add(input);
    input.click();
  });
}

/** Leaves out what can't be read, and says so. Browsers give handles to links, but nothing out of them; an input reads them. */
async function readPicked(handles: readonly FileHandle[]): Promise<PickedFile[]> {
  const files = await Promise.all(
    handles.map(async (handle) => {
      const file = await handle.readFile().catch(() => undefined);
      return file ? { file, handle } : handle.name;
    }),
  );
  const unread = files.filter((file) => typeof file === 'string');
  if (unread.length > 0) {
    const again = unread.length === files.length ? ' Bitte noch einmal auswählen.' : '';
    notify.error(`Nicht lesbar: ${listWithMore(unread)}.${again}`);
  }
  return files.filter((file) => typeof file !== 'string');
}

/** Empty when the person cancels. An empty list of kinds offers every file. */
export async function pickFiles({ multiple = true, kinds = DOCUMENT_KINDS }: PickOptions = {}): Promise<PickedFile[]> {
  const picker = pickers().showOpenFilePicker;
  if (picker) {
    let handles: FileSystemFileHandle[] = [];
    try {
      const types = kinds.length > 0 ? kinds.map((kind) => FILE_KINDS[kind]) : undefined;
      handles = await picker.call(window, { multiple, types });
    } catch (error) {
      if (isAbort(error)) return [];
    }
    const files = await readPicked(handles.map(platformFileHandle));
    if (files.length > 0) return files;
  }
  const files = await askWithInput({ multiple, accept: acceptText(kinds) });
  return (files ?? []).map((file) => ({ file }));
}

const dialogFilters = (kinds: readonly FileKindId[]) =>
  kinds.map((kind) => {
    const endings = Object.values<string[]>(FILE_KINDS[kind].accept).flat();
    return { name: FILE_KINDS[kind].description, extensions: endings.map((ending) => ending.slice(1)) };
  });

/** Files that become documents. In the desktop program, these have to be the host's: see its `chooseFiles`. */
export async function pickDocuments({
  multiple = true,
  kinds = DOCUMENT_KINDS,
}: PickOptions = {}): Promise<PickedFile[]> {
  const bridge = desktopBridge;
  if (!bridge) return pickFiles({ multiple, kinds });
  const filters = [...dialogFilters(kinds), { name: 'Alle Dateien', extensions: ['*'] }];
  const chosen = await bridge.chooseFiles({ multiple, filters });
  return readPicked(chosen.map((file) => desktopFileHandle(bridge, file)));
}

const byPath = (a: ListedFile, b: ListedFile) => a.path.localeCompare(b.path, 'de');

export function folderEntries(folder: FileSystemDirectoryHandle): AsyncIterable<FileSystemHandle> {
  return (folder as unknown as { values(): AsyncIterable<FileSystemHandle> }).values();
}

async function listFolder(folder: FileSystemDirectoryHandle, pattern: RegExp, prefix = ''): Promise<ListedFile[]> {
  const files: ListedFile[] = [];
  for await (const entry of folderEntries(folder)) {
    const path = prefix + entry.name;
    if (entry.kind === 'directory') {
      files.push(...(await listFolder(entry as FileSystemDirectoryHandle, pattern, `${path}/`)));
    } else if (pattern.test(entry.name)) {
      const read = () => (entry as FileSystemFileHandle).getFile();
      files.push({ path: plainFileName(path), name: plainFileName(entry.name), read });
    }
  }
  return files;
}

/** Null when the person cancels or the folder can't be read. */
export async function pickFolder(pattern = /\.pdf$/i): Promise<FolderListing | null> {
  if (hasFolderPicker()) {
    const folder = await pickFolderHandle('read');
    if (!folder) return null;
    try {
      return { name: folder.name, files: (await listFolder(folder, pattern)).sort(byPath) };
    } catch {
      notify.error(`Der Ordner „${folder.name}“ oder etwas darin lässt sich nicht lesen.`);
      return null;
    }
  }
  const chosen = await askWithInput({ webkitdirectory: true });
  if (!chosen) return null;
  const files = chosen
    .filter(({ name }) => pattern.test(name))
    .map((file) => {
      const path = file.webkitRelativePath.split('/').slice(1).join('/') || file.name;
      return { path: plainFileName(path), name: plainFileName(file.name), read: async () => file };
    });
  return { name: chosen[0]?.webkitRelativePath.split('/')[0] ?? '', files: files.sort(byPath) };
}

export function hasFolderPicker(): boolean {
  return !!pickers().showDirectoryPicker;
}

/** A folder to come back to. Null when the person cancels or refuses access. */
export async function pickFolderHandle(mode: 'read' | 'readwrite'): Promise<FileSystemDirectoryHandle | null> {
  return (
    (await pickers()
      .showDirectoryPicker?.({ mode })
      .catch(() => null)) ?? null
  );
}

export function hasSavePicker(): boolean {
  return !!desktopBridge || !!pickers().showSaveFilePicker;
}

/** Null when the person cancels; nothing when there is no save picker or it fails. Needs a click or a key shortly before. */
export async function pickSaveHandle(suggestedName: string): Promise<FileHandle | null | undefined> {
  if (desktopBridge) {
    const place = await desktopBridge.choosePlace({ name: suggestedName, filters: dialogFilters(['pdf']) });
    return place && desktopFileHandle(desktopBridge, place);
  }
  const picker = pickers().showSaveFilePicker;
  if (!picker) return undefined;
  try {
    return platformFileHandle(await picker.call(window, { suggestedName, types: SAVE_PICKER_TYPES }));
  } catch (error) {
    return isAbort(error) ? null : undefined;
  }
}
