/** A folder as the watch sees it: the PDFs directly in it, and a way to write one. */

import { uniqueNamer } from '../../formats/file-names.ts';
import { platformFileHandle, writeToHandle } from '../../workspace/files/file-handle.ts';
import { readFileBytes } from '../../workspace/files/files.ts';
import { folderEntries } from '../../workspace/files/pick-files.ts';

export interface WatchedFile {
  name: string;
  size: number;
  /** In milliseconds. */
  modified: number;
  /** Fails when the file has changed since the listing. */
  read(): Promise<Uint8Array>;
}

export interface WatchFolder {
  name: string;
  list(): Promise<WatchedFile[]>;
  /** Gives the name of the new file, with a number where that name is taken. */
  write(name: string, bytes: Uint8Array): Promise<string>;
}

/** Tells one version of a file from the next. */
export function watchFileKey({ name, size, modified }: WatchedFile): string {
  return `${name}|${size}|${modified}`;
}

function watchedFile(file: File): WatchedFile {
  const read = () =>
    readFileBytes(file).catch((cause) => {
      throw new Error('Die Datei ließ sich nicht lesen.', { cause });
    });
  return { name: file.name, size: file.size, modified: file.lastModified, read };
}

/** The platform's types don't know of renaming. */
type Movable = FileSystemFileHandle & { move?(name: string): Promise<void> };

async function writeOrRemove(folder: FileSystemDirectoryHandle, name: string, bytes: Uint8Array): Promise<Movable> {
  const file = await folder.getFileHandle(name, { create: true });
  try {
    await writeToHandle(platformFileHandle(file), bytes);
    return file;
  } catch (error) {
    await folder.removeEntry(name).catch(() => {});
    throw error;
  }
}

/** Whole or not at all: where files can be renamed, programs that watch the folder never see half of one. */
async function writeNewFile(
  folder: FileSystemDirectoryHandle,
  name: string,
  part: string,
  bytes: Uint8Array,
): Promise<void> {
  const file = await writeOrRemove(folder, part, bytes);
  try {
    await file.move!(name);
  } catch {
    // Some browsers rename files in their own storage only, others none.
    await folder.removeEntry(part).catch(() => {});
    await writeOrRemove(folder, name, bytes);
  }
}

export function folderAccess(folder: FileSystemDirectoryHandle): WatchFolder {
  return {
    name: folder.name,
    async list() {
      const files: WatchedFile[] = [];
      for await (const entry of folderEntries(folder)) {
        if (entry.kind !== 'file' || !/\.pdf$/i.test(entry.name)) continue;
        // One file that is locked, or was just moved away, must not hold up the others.
        const file = await (entry as FileSystemFileHandle).getFile().catch(() => undefined);
        if (file) files.push(watchedFile(file));
      }
      return files;
    },
    async write(name, bytes) {
      try {
        const taken: string[] = [];
        for await (const entry of folderEntries(folder)) taken.push(entry.name);
        const freeName = uniqueNamer(taken);
        const free = freeName(name);
        // Browsers and other programs name their unfinished files the same way.
        await writeNewFile(folder, free, freeName(`${free}.part`), bytes);
        return free;
      } catch (cause) {
        throw new Error(`Das Ergebnis ließ sich nicht in „${folder.name}“ schreiben.`, { cause });
      }
    },
  };
}
