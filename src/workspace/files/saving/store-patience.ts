/** A browser's store may stop answering, say because another window was stopped in the middle of a write. */

/** Milliseconds. */
const STORE_PATIENCE = 5000;

/** True when the device has answered. */
export function isSoonDone(work: Promise<unknown>): Promise<boolean> {
  const tooLate = new Promise<boolean>((resolve) => setTimeout(resolve, STORE_PATIENCE, false));
  return Promise.race([work.then(() => true), tooLate]);
}
