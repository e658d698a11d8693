/**
 * The photos of a scan that isn't a document yet, kept on the device: phones end a page while its camera is open, and
 * these lie nowhere else.
 */

import { storeDelete, storeGet, storePut } from '../../workspace/documents/device-store.ts';
import { holdDocument } from '../../workspace/documents/recovery/hold-document.ts';
import { saveSession } from '../../workspace/documents/recovery/session.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import type { Photo } from './scan-pages.ts';

const KEY = 'scan';
/** A page that is being reloaded may hold its photos for a moment longer. */
const CLOSING_TIME = 2000;

/** As bytes: in private windows, some browsers keep no Blobs. */
interface KeptPhoto extends Omit<Photo, 'jpeg'> {
  jpeg: Uint8Array<ArrayBuffer>;
}

let held: Promise<boolean> | undefined;

/** Another window may be scanning as well; its photos are its own. */
async function isHere(): Promise<boolean> {
  held ??= holdDocument(KEY, CLOSING_TIME);
  const isHeld = await held;
  if (!isHeld) held = undefined;
  return isHeld;
}

export async function keptPhotos(): Promise<Photo[]> {
  const photos = await storeGet<KeptPhoto[]>(KEY);
  if (!photos || !(await isHere())) return [];
  return photos.map((photo) => ({ ...photo, jpeg: new Blob([photo.jpeg], { type: 'image/jpeg' }) }));
}

let lastWrite: Promise<unknown> = Promise.resolve();

/** None once they are thrown away. One after another: reading the photos takes longer than deleting them. */
export function keepPhotos(photos: readonly Photo[]): Promise<void> {
  const write = lastWrite.then(() => writePhotos(photos));
  lastWrite = write.catch(() => {});
  return write;
}

/**
 * They are in a document now. It has to lie on the device before they go: making it takes much memory, and that is when
 * phones end a page.
 */
export function replacePhotos(): Promise<void> {
  lastWrite = lastWrite.then(() => saveSession()).catch(console.error);
  return keepPhotos([]);
}

async function writePhotos(photos: readonly Photo[]): Promise<void> {
  const isKept = photos.length > 0 && settingsStore.getState().keepLocal;
  if (!(await isHere())) return;
  if (!isKept) return storeDelete(KEY);
  const kept = photos.map(async ({ jpeg, width, height, corners }): Promise<KeptPhoto> => {
    return { jpeg: new Uint8Array(await jpeg.arrayBuffer()), width, height, corners };
  });
  await storePut(KEY, await Promise.all(kept));
}
