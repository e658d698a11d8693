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
  /** Absent while they are being copied; null when nothing came of it. */
  pages?: SharedPages | null;
}

const QUESTION = 'what is copied?';

/** Milliseconds. Whoever pastes right after opening the organiser waits for the other windows that long. */
const ANSWER_WAIT = 1000;

/** Milliseconds. Large scans take seconds to copy, but the window that copies may be gone. */
const COPY_WAIT = 30_000;

type ReadPages = () => Promise<CopiedPages | undefined>;

let answer: (read?: ReadPages) => void;
const answered = new Promise<ReadPages | undefined>((resolve) => {
  answer = resolve;
  setTimeout(resolve, ANSWER_WAIT);
});

let latest: { at: number; read: ReadPages } = { at: 0, read: async () => (await answered)?.() };
/** Where this window copied last. Only it answers, as copies may be large. */
let own: Copy | undefined;

/** What another window is copying right now. Pasting waits for it, or it would paste what was copied before. */
let expected: { at: number; before: ReadPages; arrive: (read?: ReadPages) => void } | undefined;

function expectPages(at: number): void {
  const { read: before } = latest;
  const arrived = new Promise<ReadPages | undefined>((arrive) => {
    expected = { at, before, arrive };
    setTimeout(arrive, COPY_WAIT);
  });
  latest = { at, read: async () => (await arrived)?.() };
}

function takePages(at: number, pages: SharedPages | null): void {
  const awaited = expected?.at === at ? expected : undefined;
  if (!awaited && (!pages || at <= latest.at)) return;
  const read: ReadPages = pages
    ? async () => ({ ...pages, bytes: await readStoredBytes(pages.bytes) })
    : awaited!.before;
  awaited?.arrive(read);
  // Something else may have been copied since.
  if (at < latest.at) return;
  latest = { at, read };
  if (!pages) return;
  answer(read);
  own = undefined;
}

const otherWindows = new BroadcastChannel('parvela.pages');
otherWindows.addEventListener('message', ({ data }: MessageEvent<typeof QUESTION | Copy>) => {
  if (data === QUESTION) {
    if (own) otherWindows.postMessage(own);
  } else if (data.pages !== undefined) takePages(data.at, data.pages);
  else if (data.at > latest.at) expectPages(data.at);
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
  otherWindows.postMessage({ at } satisfies Copy);
  const pages = copying.then((copied) => {
    if (copied) share(at, copied).catch(console.error);
    else otherWindows.postMessage({ at, pages: null } satisfies Copy);
    return copied ?? before();
  });
  latest = { at, read: () => pages };
}
