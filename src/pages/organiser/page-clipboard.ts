/**
 * The copied pages: one clipboard for all documents, in whichever window of the program they are open. Else a window
 * would paste what it had copied itself some time ago.
 */

import type { CopiedPages } from './page-edits.ts';

interface Copy {
  /** When it was begun, on the device's clock. The latest one counts. */
  at: number;
  pages: CopiedPages;
}

const QUESTION = 'what is copied?';

/** Milliseconds. Whoever pastes right after opening the organiser waits for the other windows that long. */
const ANSWER_WAIT = 1000;

let answer: (pages?: CopiedPages) => void;
const answered = new Promise<CopiedPages | undefined>((resolve) => {
  answer = resolve;
  setTimeout(resolve, ANSWER_WAIT);
});

let latest = { at: 0, pages: answered };
/** Where this window copied last. Only it answers, as copies may be large. */
let own: Copy | undefined;

const otherWindows = new BroadcastChannel('parvela.pages');
otherWindows.addEventListener('message', ({ data }: MessageEvent<typeof QUESTION | Copy>) => {
  if (data === QUESTION) {
    if (own) otherWindows.postMessage(own);
  } else if (data.at > latest.at) {
    latest = { at: data.at, pages: Promise.resolve(data.pages) };
    answer(data.pages);
    own = undefined;
  }
});
otherWindows.postMessage(QUESTION);

/** A promise, so that pasting right after copying waits for the copy. */
export const copiedPages = (): Promise<CopiedPages | undefined> => latest.pages;

/** Without a result, what was copied before stays. */
export function keepCopied(copying: Promise<CopiedPages | undefined>): void {
  const { pages: before } = latest;
  const at = Date.now();
  const pages = copying.then((copied) => {
    if (!copied) return before;
    // Only this window can move pages back into the document they were cut from.
    const copy = { at, pages: { ...copied, cut: undefined } };
    if (latest.at === at) own = copy;
    otherWindows.postMessage(copy);
    return copied;
  });
  latest = { at, pages };
}
