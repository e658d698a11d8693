/**
 * Gives a file new content so that at every moment the old or the new one stands there whole: written beside it,
 * flushed, then put in its place. Mode and owner stay; links are followed.
 */

import { createHash } from 'node:crypto';
import { constants } from 'node:fs';
import { access, type FileHandle, lstat, open, readFile, readlink, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? '';

/** The folder takes no new files, or the file can't be exchanged: it is mounted by itself, or another program holds it. */
const NEEDS_PLACE = ['EACCES', 'EPERM', 'EROFS', 'EBUSY', 'EXDEV'];

/** On Windows a virus scanner or a search index often holds a file for a moment. */
const BUSY_RETRIES = process.platform === 'win32' ? 8 : 0;

async function followLinks(path: string, depth = 0): Promise<string> {
  const isLink = await lstat(path).then(
    (entry) => entry.isSymbolicLink(),
    () => false,
  );
  if (!isLink || depth > 40) return path;
  return followLinks(resolve(dirname(path), await readlink(path)), depth + 1);
}

/** Always the same for a file, so that the next save clears what a killed one left. */
function temporaryPath(file: string): string {
  const mark = createHash('sha256').update(basename(file)).digest('hex').slice(0, 16);
  return join(dirname(file), `.parvela-${mark}.tmp`);
}

async function keepModeAndOwner(handle: FileHandle, old: { mode: number; uid: number; gid: number }): Promise<void> {
  if (process.platform === 'win32') return;
  let mode = old.mode & 0o777;
  const made = await handle.stat();
  if (made.uid !== old.uid || made.gid !== old.gid) {
    await handle
      .chown(old.uid, old.gid)
      .catch(() => handle.chown(made.uid, old.gid))
      // The group is another one now, and may not read more than everybody.
      .catch(() => {
        mode &= 0o707 | ((mode & 0o007) << 3);
      });
  }
  // Some network drives know no modes.
  await handle.chmod(mode).catch(() => {});
}

/** Network drives may not offer it. Any other failure means that the bytes may not be on the disk. */
async function flush(handle: FileHandle): Promise<void> {
  await handle.sync().catch((error) => {
    if (!['EINVAL', 'ENOTSUP', 'ENOSYS'].includes(codeOf(error))) throw error;
  });
}

async function exchange(from: string, to: string): Promise<void> {
  for (let tries = 0; ; tries++) {
    try {
      await rename(from, to);
      return;
    } catch (error) {
      if (tries >= BUSY_RETRIES || !NEEDS_PLACE.includes(codeOf(error))) throw error;
      await wait(50 * (tries + 1));
    }
  }
}

/** So that the exchange itself outlives a power cut. Not every system lets a folder be flushed. */
async function flushFolder(folder: string): Promise<void> {
  const handle = await open(folder, 'r').catch(() => null);
  await handle?.sync().catch(() => {});
  await handle?.close();
}

async function writeBeside(file: string, bytes: Uint8Array): Promise<void> {
  const old = await stat(file).catch(() => null);
  const temporary = temporaryPath(file);
  await rm(temporary, { force: true });
  // Private until the old file's mode is on it.
  const handle = await open(temporary, 'wx', old ? 0o600 : 0o666);
  try {
    try {
      await handle.writeFile(bytes);
      if (old) await keepModeAndOwner(handle, old);
      await flush(handle);
    } finally {
      await handle.close();
    }
    await exchange(temporary, file);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
  await flushFolder(dirname(file));
}

async function overwrite(file: string, bytes: Uint8Array): Promise<void> {
  const handle = await open(file, 'r+');
  try {
    let written = 0;
    while (written < bytes.length) {
      written += (await handle.write(bytes, written, bytes.length - written, written)).bytesWritten;
    }
    await handle.truncate(bytes.length);
    await flush(handle);
  } finally {
    await handle.close();
  }
}

/** The last resort. When the new content doesn't fit on the disk, the old one is put back. */
async function writeInPlace(file: string, bytes: Uint8Array): Promise<void> {
  const old = await readFile(file);
  try {
    await overwrite(file, bytes);
  } catch (error) {
    await overwrite(file, old).catch(() => {});
    throw error;
  }
}

async function replace(file: string, bytes: Uint8Array): Promise<void> {
  const exists = await stat(file).catch(() => null);
  // Exchanging needs only the folder's permission; a write-protected file stays as it is.
  if (exists) await access(file, constants.W_OK);
  try {
    await writeBeside(file, bytes);
  } catch (error) {
    if (!exists || !NEEDS_PLACE.includes(codeOf(error))) throw error;
    await writeInPlace(file, bytes);
  }
}

const running = new Map<string, Promise<void>>();

/** Fails with the system's error; the file then has its old content. Two calls for one file run one after the other. */
export async function replaceFile(path: string, bytes: Uint8Array): Promise<void> {
  const file = await followLinks(path);
  const turn = (running.get(file) ?? Promise.resolve()).catch(() => {}).then(() => replace(file, bytes));
  running.set(file, turn);
  try {
    await turn;
  } finally {
    if (running.get(file) === turn) running.delete(file);
  }
}

/** Null when no file is being written. */
export function unfinishedWrites(): Promise<unknown> | null {
  return running.size > 0 ? Promise.allSettled(running.values()) : null;
}
