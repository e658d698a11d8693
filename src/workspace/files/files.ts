/** Small things about files that everyone needs: bytes in, bytes out. */

import { plainFileName } from '../../formats/file-names.ts';
import { blobInPieces } from '../../formats/large-blob.ts';

const LINK_LIFETIME = 60_000;
const LARGE = 16 * 1024 * 1024;

export async function readFileBytes(file: Blob): Promise<Uint8Array> {
  return new Uint8Array(await file.arrayBuffer());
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
