/**
 * Reads the files that the person opens from outside, and reads again or writes back these and no others. Each gets a
 * ticket, by which the interface can name it after the next start: the host itself keeps no list of what was opened.
 */

import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { readFile, realpath, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import type { FileMarks, HostFile, OpenedFile } from '../../preload/bridge.ts';
import { fewAtOnce } from './few-at-once.ts';
import { replaceFile } from './replace-file.ts';

export interface OpenedFiles {
  /** Leaves out what can't be read. */
  read(paths: readonly string[]): Promise<OpenedFile[]>;
  /** Paths that the person chose in a dialog, to read or to write. */
  admit(paths: readonly string[]): Promise<HostFile[]>;
  /** Arguments come from the page, as those of `save` do. Fails with the system's error. */
  reread(path: unknown, ticket: unknown): Promise<OpenedFile>;
  look(path: unknown, ticket: unknown): Promise<FileMarks>;
  save(path: unknown, bytes: unknown): Promise<true>;
}

const KEY_BYTES = 32;

/** Made at the first start. Without a place to keep it, tickets end with the program. */
function ticketKey(file: string): Buffer {
  try {
    const kept = readFileSync(file);
    if (kept.length === KEY_BYTES) return kept;
  } catch {}
  const key = randomBytes(KEY_BYTES);
  try {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, key, { mode: 0o600 });
  } catch {}
  return key;
}

async function readMarks(path: string): Promise<FileMarks> {
  const { mtimeMs, size } = await stat(path);
  return { modified: Math.floor(mtimeMs), size };
}

/** Of a file that isn't there yet: where it will be. */
async function placeOf(path: string): Promise<string> {
  const inFolder = async () => join(await realpath(dirname(path)), basename(path));
  return realpath(path)
    .catch(inFolder)
    .catch(() => path);
}

async function readWhole(path: string): Promise<Omit<OpenedFile, 'ticket'>> {
  // The time first: what is written in between then counts as newer.
  const { modified } = await readMarks(path);
  const bytes = await readFile(path);
  return {
    name: basename(path),
    path,
    bytes: new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.length),
    modified,
    place: await placeOf(path),
  };
}

export function openedFiles(keyFile: string): OpenedFiles {
  const allowed = new Set<string>();
  const key = ticketKey(keyFile);
  const ticketFor = (path: string) => createHmac('sha256', key).update(path).digest('base64url');
  const isTicketFor = (path: string, ticket: unknown) => {
    const [own, given] = [ticketFor(path), String(ticket)].map((text) => Buffer.from(text));
    return own.length === given.length && timingSafeEqual(own, given);
  };
  const checkTicket = (path: unknown, ticket: unknown): string => {
    if (typeof path !== 'string') throw new Error('Ungültige Anfrage.');
    if (!isTicketFor(path, ticket)) throw new Error('Diese Datei hat Parvela nicht geöffnet.');
    return path;
  };
  const read = async (path: string): Promise<OpenedFile> => ({ ...(await readWhole(path)), ticket: ticketFor(path) });
  // The runtime has four threads for files. The others are left for saving.
  const inTurn = fewAtOnce(2);
  const running = new Map<string, Promise<OpenedFile>>();
  /** Once for all who ask meanwhile: impatient people open a file again. */
  const readOnce = (path: string) => {
    const reading = running.get(path) ?? inTurn(() => read(path)).finally(() => running.delete(path));
    running.set(path, reading);
    return reading;
  };
  return {
    async read(paths) {
      const files: OpenedFile[] = [];
      for (const path of paths.map((given) => resolve(given))) {
        const file = await readOnce(path).catch(() => null);
        if (!file) continue;
        allowed.add(path);
        files.push(file);
      }
      return files;
    },
    admit: (paths) =>
      Promise.all(
        paths.map(async (given) => {
          const path = resolve(given);
          allowed.add(path);
          return { path, ticket: ticketFor(path), place: await placeOf(path) };
        }),
      ),
    async reread(path, ticket) {
      const file = checkTicket(path, ticket);
      // Also when it is gone: saving may write it anew.
      allowed.add(file);
      return readOnce(file);
    },
    look: async (path, ticket) => readMarks(checkTicket(path, ticket)),
    async save(path, bytes) {
      if (typeof path !== 'string' || !(bytes instanceof Uint8Array)) throw new Error('Ungültige Anfrage.');
      const file = resolve(path);
      if (!allowed.has(file)) throw new Error('Diese Datei hat Parvela nicht geöffnet.');
      await replaceFile(file, bytes);
      return true;
    },
  };
}
