/** Knows the state that a document's file holds: whoever has undone everything since then has nothing to save. */

import type { Protection } from '../../pdf/encryption/protection-record.ts';

export interface SavedState {
  /** Of the bytes. Not held: a large file goes with the undo steps that lead back to it. */
  memory: WeakRef<ArrayBufferLike>;
  length: number;
  /** Key of the typed and drawn input that the file holds besides; empty for none. */
  input: string;
  protection?: Protection;
}

/** What of a document's record counts here. */
interface Contents {
  bytes: Uint8Array;
  protection?: Protection;
}

export function savedState({ bytes, protection }: Contents, input = ''): SavedState {
  return { memory: new WeakRef(bytes.buffer), length: bytes.length, input, protection };
}

/** Key of the input that the file holds besides the document's bytes; nothing when it holds others. */
export function savedInput({ bytes, protection, saved }: Contents & { saved?: SavedState }): string | undefined {
  const isSame =
    saved?.memory.deref() === bytes.buffer && saved.length === bytes.length && saved.protection === protection;
  return isSame ? saved.input : undefined;
}
