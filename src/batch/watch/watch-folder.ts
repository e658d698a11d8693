/** A folder as the watch sees it: the PDFs directly in it, and a way to write one. */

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
  /** Replaces a file of that name. */
  write(name: string, bytes: Uint8Array): Promise<void>;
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
        await writeToHandle(platformFileHandle(await folder.getFileHandle(name, { create: true })), bytes);
      } catch (cause) {
        throw new Error(`Das Ergebnis ließ sich nicht in „${folder.name}“ schreiben.`, { cause });
      }
    },
  };
}
