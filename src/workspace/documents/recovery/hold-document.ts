/** Which window an open document belongs to, so that another one doesn't take its unsaved work for left behind. */

/** True when the lock is this window's until the window is gone, however it goes. */
function holdLock(id: string, patience: number): Promise<boolean> {
  const options = patience ? { signal: AbortSignal.timeout(patience) } : { ifAvailable: true };
  return new Promise((resolve, reject) => {
    navigator.locks
      .request(`parvela.document:${id}`, options, (lock) => {
        resolve(lock !== null);
        return lock ? new Promise(() => {}) : undefined;
      })
      .catch((error: DOMException) => (error.name === 'TimeoutError' ? resolve(false) : reject(error)));
  });
}

/** A window that needs longer for its answer counts as gone: its unsaved work then opens here as a copy. */
const ANSWER_TIME = 1000;

const held = new Set<string>();
const heldElsewhere = new Set<string>();
let otherWindows: { channel: BroadcastChannel; answered: Promise<unknown> } | undefined;

function meetOtherWindows(): typeof otherWindows & object {
  const channel = new BroadcastChannel('parvela.documents');
  channel.addEventListener('message', ({ data }: MessageEvent<'who holds what?' | string[]>) => {
    if (typeof data === 'string') channel.postMessage([...held]);
    else for (const id of data) heldElsewhere.add(id);
  });
  channel.postMessage('who holds what?');
  return { channel, answered: new Promise((resolve) => setTimeout(resolve, ANSWER_TIME)) };
}

/** Pages without a secure connection lack locks; there the windows tell each other. */
async function holdByWord(id: string): Promise<boolean> {
  otherWindows ??= meetOtherWindows();
  await otherWindows.answered;
  if (heldElsewhere.has(id)) return false;
  held.add(id);
  otherWindows.channel.postMessage([id]);
  return true;
}

/**
 * Marks a document as belonging to this window. False when it belongs to another one that keeps it for longer than
 * `patience`, in milliseconds.
 */
export async function holdDocument(id: string, patience = 0): Promise<boolean> {
  if (!navigator.locks) return holdByWord(id);
  // First without a clock: a busy device may take longer than `patience` even to hand over a lock that is free.
  return (await holdLock(id, 0)) || (patience > 0 && holdLock(id, patience));
}
