/** The zlib format by the browser's own code: several times faster than script, but not to be had synchronously. */

import { joinBytes } from './bytes.ts';

async function sendThrough(
  { readable, writable }: CompressionStream | DecompressionStream,
  bytes: Uint8Array,
): Promise<Uint8Array<ArrayBuffer>> {
  const writer = writable.getWriter();
  // A failure shows on the reading side too.
  writer.write(bytes as Uint8Array<ArrayBuffer>).catch(() => {});
  writer.close().catch(() => {});
  const reader = readable.getReader();
  const parts: Uint8Array[] = [];
  for (let next = await reader.read(); !next.done; next = await reader.read()) parts.push(next.value);
  return joinBytes(parts);
}

export const deflate = (bytes: Uint8Array) => sendThrough(new CompressionStream('deflate'), bytes);

/** Strict: also fails for a wrong checksum and for bytes behind the end, which PDF readers put up with. */
export const inflate = (bytes: Uint8Array) => sendThrough(new DecompressionStream('deflate'), bytes);
