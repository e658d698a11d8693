/** Small things about files that everyone needs: bytes in, bytes out. */

import { plainFileName } from '../../formats/file-names.ts';

const LINK_LIFETIME = 60_000;

export async function readFileBytes(file: Blob): Promise<Uint8Array> {
  return new Uint8Array(await file.arrayBuffer());
}

/** Hands a file to the browser's downloads. A text is written as UTF-8. */
export function downloadBytes(name: string, data: Uint8Array | Blob | string, type = 'application/pdf'): void {
  const blob = data instanceof Blob ? data : new Blob([data as Uint8Array<ArrayBuffer> | string], { type });
  const url = URL.createObjectURL(blob);
  const link = document.createElement('a');
  link.href = url;
  link.download = plainFileName(name);
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(url), LINK_LIFETIME);
}
