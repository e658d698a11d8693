/**
 * The photos of a scan that isn't a document yet, kept on the device: phones end a page while its camera is open, and
 * these lie nowhere else.
 */

import { storeGet, storeKeys, storePut, storeTakesBlobs, storeWrite } from '../../workspace/documents/device-store.ts';
import { holdDocument } from '../../workspace/documents/recovery/hold-document.ts';
import { saveSession } from '../../workspace/documents/recovery/session.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import type { Photo } from './scan-pages.ts';

const KEY = 'scan';
/** Photos as the camera gave them. Finding the sheet on them takes seconds. */
const UNREAD_KEY = 'photos';
/** A page that is being reloaded may hold its photos for a moment longer. */
const CLOSING_TIME = 2000;

/** As bytes: in private windows, some browsers keep no Blobs. */
interface KeptPhoto extends Omit<Photo, 'jpeg'> {
  jpeg: Uint8Array<ArrayBuffer>;
}

interface UnreadPhotos {
  files: { name: string; data: Blob | Uint8Array<ArrayBuffer> }[];
  /** How often reading them has begun. */
  attempts: number;
}

/** A photo that is too large for the device ends the page each time. */
const MOST_ATTEMPTS = 3;

let attempts = 0;
let held: Promise<boolean> | undefined;

/** Another window may be scanning as well; its photos are its own. */
async function isHere(patience = 0): Promise<boolean> {
  held ??= holdDocument(KEY, patience);
  const isHeld = await held;
  if (!isHeld) held = undefined;
  return isHeld;
}

export async function hasKeptPhotos(): Promise<boolean> {
  const keys = await Promise.all([KEY, UNREAD_KEY].map(storeKeys));
  return keys.flat().length > 0 && isHere(CLOSING_TIME);
}

interface LeftPhotos {
  photos: Photo[];
  unread: File[];
  /** Names of those that can't be read here. */
  unreadable: string[];
}

export async function keptPhotos(): Promise<LeftPhotos> {
  const left: LeftPhotos = { photos: [], unread: [], unreadable: [] };
  if (!(await hasKeptPhotos())) return left;
  const photos = (await storeGet<KeptPhoto[]>(KEY)) ?? [];
  left.photos = photos.map((photo) => ({ ...photo, jpeg: new Blob([photo.jpeg], { type: 'image/jpeg' }) }));
  const unread = await storeGet<UnreadPhotos>(UNREAD_KEY);
  if (!unread) return left;
  attempts = unread.attempts;
  if (attempts < MOST_ATTEMPTS) {
    left.unread = unread.files.map(({ name, data }) => new File([data], name));
  } else {
    left.unreadable = unread.files.map(({ name }) => name);
    await keepPhotos(left.photos);
  }
  return left;
}

let lastWrite: Promise<unknown> = Promise.resolve();

/** One after another: reading the photos takes longer than deleting them. */
function inTurn(task: () => Promise<void>): Promise<void> {
  const write = lastWrite.then(task);
  lastWrite = write.catch(() => {});
  return write;
}

/** All that are read; none once they are thrown away. */
export const keepPhotos = (photos: readonly Photo[]) => inTurn(() => writePhotos(photos));

/** Until `keepPhotos` is given what was read of them. */
export const keepUnread = (files: readonly File[]) => inTurn(() => writeUnread(files));

/**
 * They are in a document now. It has to lie on the device before they go: making it takes much memory, and that is when
 * phones end a page.
 */
export function replacePhotos(): Promise<void> {
  lastWrite = lastWrite.then(() => saveSession()).catch(console.error);
  return keepPhotos([]);
}

async function writeUnread(files: readonly File[]): Promise<void> {
  if (!settingsStore.getState().keepLocal || !(await isHere())) return;
  const asBlobs = await storeTakesBlobs();
  const kept = files.map(async (file) => {
    return { name: file.name, data: asBlobs ? file : new Uint8Array(await file.arrayBuffer()) };
  });
  attempts += 1;
  await storePut(UNREAD_KEY, { files: await Promise.all(kept), attempts } satisfies UnreadPhotos);
}

async function writePhotos(photos: readonly Photo[]): Promise<void> {
  const isKept = photos.length > 0 && settingsStore.getState().keepLocal;
  if (!(await isHere())) return;
  attempts = 0;
  if (!isKept) return storeWrite({ delete: [KEY, UNREAD_KEY] });
  const kept = photos.map(async ({ jpeg, width, height, corners }): Promise<KeptPhoto> => {
    return { jpeg: new Uint8Array(await jpeg.arrayBuffer()), width, height, corners };
  });
  await storeWrite({ put: { [KEY]: await Promise.all(kept) }, delete: [UNREAD_KEY] });
}
