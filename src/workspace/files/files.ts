/** Small things about files that everyone needs: bytes in, bytes out. */

import { plainFileName } from '../../formats/file-names.ts';
import { blobInPieces } from '../../formats/large-blob.ts';

const LINK_LIFETIME = 60_000;
const LARGE = 16 * 1024 * 1024;
const PIECE = 4 * 1024 * 1024;

/** A large file piece by piece: the browser hands it over in one go, holds the window for it, and keeps it twice meanwhile. */
export async function readFileBytes(file: Blob): Promise<Uint8Array> {
  if (file.size <= LARGE) return new Uint8Array(await file.arrayBuffer());
  const bytes = new Uint8Array(file.size);
  for (let at = 0; at < bytes.length; at += PIECE) {
    bytes.set(new Uint8Array(await file.slice(at, at + PIECE).arrayBuffer()), at);
  }
  return bytes;
}

/** Hands a file to the browser's downloads: at once, but for a large one. A text is written as UTF-8. */
export async function downloadBytes(
  name: string,
  data: Uint8Array | Blob | string,
  type = 'application/pdf',
): Promise<void> {
  let blob: Blob;
  if (data instanceof Blob) blob = data;
  else if (data instanceof Uint8Array && data.length > LARGE) blob = await blobInPieces(data, type);
  else blob = new Blob([data as Uint8Array<ArrayBuffer> | string], { type });
  const url = URL.createObjectURL(blob);
  const link = document.createElement('a');
  link.href = url;
  link.download = plainFileName(name);
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(url), LINK_LIFETIME);
}
