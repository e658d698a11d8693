/** How much of a document's past is kept. */

import type { UndoEntry } from './document-store.ts';
import { ownBytes } from './earlier-bytes.ts';

/** The most bytes that one document's earlier states may take: 400 MiB. */
const UNDO_BUDGET = 400 * 1024 * 1024;

/** Drops the oldest entries above the budget, which shared bytes fill once. The newest always stays, even alone above it. */
export function capUndoHistory(entries: readonly UndoEntry[], budget = UNDO_BUDGET): UndoEntry[] {
  let first = entries.length;
  let size = 0;
  const counted = new Set<ArrayBufferLike>();
  while (first > 0) {
    for (const { buffer, length } of ownBytes(entries[first - 1].bytes)) {
      if (!counted.has(buffer)) size += length;
      counted.add(buffer);
    }
    if (size > budget && first < entries.length) break;
    first -= 1;
  }
  return entries.slice(first);
}

/** The same memory as another object: whatever was derived from the bytes hangs on the old one, and goes with it. */
export function withoutCaches(bytes: Uint8Array): Uint8Array {
  return bytes.subarray();
}
