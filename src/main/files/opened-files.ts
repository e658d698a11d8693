/** Reads the files that the person opens from outside, and writes back to these and to no others. */

import { readFile } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import type { OpenedFile } from '../../preload/bridge.ts';
import { replaceFile } from './replace-file.ts';

export interface OpenedFiles {
  /** Leaves out what can't be read. */
  read(paths: readonly string[]): Promise<OpenedFile[]>;
  /** Both arguments come from the page. */
  save(path: unknown, bytes: unknown): Promise<true>;
}

export function openedFiles(): OpenedFiles {
  const allowed = new Set<string>();
  return {
    async read(paths) {
      const files: OpenedFile[] = [];
      for (const path of paths.map((given) => resolve(given))) {
        const bytes = await readFile(path).catch(() => null);
        if (!bytes) continue;
        allowed.add(path);
        files.push({ name: basename(path), path, bytes: new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.length) });
      }
      return files;
    },
    async save(path, bytes) {
      if (typeof path !== 'string' || !(bytes instanceof Uint8Array)) throw new Error('Ungültige Anfrage.');
      const file = resolve(path);
      if (!allowed.has(file)) throw new Error('Diese Datei hat Parvela nicht geöffnet.');
      await replaceFile(file, bytes);
      return true;
    },
  };
}
