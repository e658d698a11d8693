/** Small things about files that everyone needs: bytes in, bytes out. */

import { plainFileName } from '../../formats/file-names.ts';
import { blobInPieces } from '../../formats/large-blob.ts';
import { breathe } from '../../pdf/pause.ts';
import { notify } from '../../ui/notify.ts';

const LINK_LIFETIME = 60_000;
const LARGE = 16 * 1024 * 1024;

/** By what was read from them. */
const files = new WeakMap<Uint8Array, Blob>();

export async function readFileBytes(file: Blob): Promise<Uint8Array> {
  const bytes = file.size > LARGE ? await readInPieces(file) : new Uint8Array(await file.arrayBuffer());
  files.set(bytes, file);
  return bytes;
}

/** The browser would hand over a large file in one go, hold the window for it, and keep it twice meanwhile. */
async function readInPieces(file: Blob): Promise<Uint8Array> {
  const bytes = new Uint8Array(file.size);
  const reader = file.stream().getReader();
  let end = 0;
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    bytes.set(piece.value, end);
    end += piece.value.length;
    await breathe();
  }
  if (end < bytes.length) throw new Error('Die Datei ließ sich nicht ganz lesen.');
  return bytes;
}

/**
 * The file from which the bytes were read, as long as nobody has written to it since. The browser copies it without taking
 * the window's time.
 */
export async function unchangedFile(bytes: Uint8Array): Promise<Blob | undefined> {
  const file = files.get(bytes);
  // The browser gives nothing out of a file that has changed.
  const isReadable = await file
    ?.slice(0, 1)
    .arrayBuffer()
    .catch(() => undefined);
  return isReadable && file;
}

/**
 * Hands a file to the browser's downloads: at once, but for a large one. A text is written as UTF-8. Wait for it before
 * you report anything: it fails, with a sentence for the person, when there is no file to hand out.
 */
export async function downloadBytes(
  name: string,
  data: Uint8Array | Blob | string,
  type = 'application/pdf',
): Promise<void> {
  let url: string;
  try {
    let blob: Blob;
    if (data instanceof Blob) {
      blob = data;
      // One for which the browser had no room looks like any other until it is read.
      await blob.slice(0, 1).arrayBuffer();
    } else if (data instanceof Uint8Array && data.length > LARGE) blob = await blobInPieces(data, type);
    else blob = new Blob([data as Uint8Array<ArrayBuffer> | string], { type });
    url = URL.createObjectURL(blob);
  } catch (cause) {
    throw new Error('Die Datei ließ sich nicht herunterladen. Vielleicht ist der Speicher voll.', { cause });
  }
  const link = document.createElement('a');
  link.href = url;
  link.download = plainFileName(name);
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(url), LINK_LIFETIME);
}

/** For buttons outside a task, which would report the failure. True once the file is on its way. */
export async function offerDownload(...file: Parameters<typeof downloadBytes>): Promise<boolean> {
  try {
    await downloadBytes(...file);
    return true;
  } catch (error) {
    console.error(error);
    notify.error(`${file[0]}: ${(error as Error).message}`);
    return false;
  }
}
