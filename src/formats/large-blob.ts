/** Large files as Blobs, which the browser keeps and writes without further copies in this window. */

import { breathe } from '../pdf/pause.ts';
import { bytesEqual } from './bytes.ts';

const PIECE = 1024 * 1024;

/**
 * `new Blob` would copy everything in one go and hold the window meanwhile. As a stream the browser fetches the bytes
 * piece by piece; they may not change until then.
 */
export function blobInPieces(bytes: Uint8Array, type = ''): Promise<Blob> {
  let at = 0;
  const pieces = new ReadableStream({
    async pull(stream) {
      await breathe();
      if (at >= bytes.length) return stream.close();
      stream.enqueue(bytes.subarray(at, at + PIECE));
      at += PIECE;
    },
  });
  return new Response(pieces, { headers: { 'Content-Type': type } }).blob();
}

/** Reads no further than to the first piece that differs. */
export async function blobHolds(blob: Blob, bytes: Uint8Array): Promise<boolean> {
  if (blob.size !== bytes.length) return false;
  for (let at = 0; at < bytes.length; at += PIECE) {
    const piece = await blob.slice(at, at + PIECE).arrayBuffer();
    if (!bytesEqual(new Uint8Array(piece), bytes.subarray(at, at + PIECE))) return false;
  }
  return true;
}
