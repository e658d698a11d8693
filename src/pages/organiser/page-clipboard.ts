/**
 * The copied pages: one clipboard for all documents, in whichever window of the program they are open. Else a window
 * would paste what it had copied itself some time ago.
 */

import { bytesForStore, readStoredBytes, type StoredBytes } from '../../workspace/files/stored-bytes.ts';
import type { CopiedPages } from './page-edits.ts';

/** Large ones as a Blob: the other windows share it, and need no memory for them until they paste. */
interface SharedPages extends Omit<CopiedPages, 'bytes' | 'cut'> {
  bytes: StoredBytes;
}

interface Copy {
  /** When it was begun, on the device's clock. The latest one counts. */
  at: number;
  pages: SharedPages;
}

const QUESTION = 'what is copied?';

/** Milliseconds. Whoever pastes right after opening the organiser waits for the other windows that long. */
const ANSWER_WAIT = 1000;

type ReadPages = () => Promise<CopiedPages | undefined>;

let answer: (read?: ReadPages) => void;
const answered = new Promise<ReadPages | undefined>((resolve) => {
  answer = resolve;
  setTimeout(resolve, ANSWER_WAIT);
});

let latest: { at: number; read: ReadPages } = { at: 0, read: async () => (await answered)?.() };
/** Where this window copied last. Only it answers, as copies may be large. */
let own: Copy | undefined;

const otherWindows = new BroadcastChannel('parvela.pages');
otherWindows.addEventListener('message', ({ data }: MessageEvent<typeof QUESTION | Copy>) => {
  if (data === QUESTION) {
    if (own) otherWindows.postMessage(own);
  } else if (data.at > latest.at) {
    const { at, pages } = data;
    latest = { at, read: async () => ({ ...pages, bytes: await readStoredBytes(pages.bytes) }) };
    answer(latest.read);
    own = undefined;
  }
});
otherWindows.postMessage(QUESTION);

/** A promise, so that pasting right after copying waits for the copy. */
export const copiedPages: ReadPages = () => latest.read();

async function share(at: number, { cut, ...pages }: CopiedPages): Promise<void> {
  // The browser may put a Blob on the disk, where those of a protected document have no place.
  const bytes = pages.origin.isConfidential ? pages.bytes : await bytesForStore(pages.bytes);
  // Only this window can move pages back into the document they were cut from.
  const copy: Copy = { at, pages: { ...pages, bytes } };
  if (latest.at === at) own = copy;
  otherWindows.postMessage(copy);
}

/** Without a result, what was copied before stays. */
export function keepCopied(copying: Promise<CopiedPages | undefined>): void {
  const { read: before } = latest;
  const at = Date.now();
  const pages = copying.then((copied) => {
    if (copied) share(at, copied).catch(console.error);
    return copied ?? before();
  });
  latest = { at, read: () => pages };
}
