/** Lets the window answer in the middle of long work. */

/** Half a frame: clicks and scrolling stay smooth. */
const SLICE = 12;

let resumed = 0;

/** For loops so hot that even awaiting `breathe` counts. */
export function isPauseDue(): boolean {
  return performance.now() - resumed >= SLICE;
}

/** Costs nothing until the slice is used up. Not a timer, because hidden windows wait a second for each. */
export async function breathe(): Promise<void> {
  if (!isPauseDue()) return;
  const { port1, port2 } = new MessageChannel();
  await new Promise((done) => {
    port1.onmessage = done;
    port2.postMessage(null);
  });
  port1.close();
  resumed = performance.now();
}

/** Awaited for each page of a long look through a document. It lets the window answer, and throws when nobody waits. */
export type PageStep = (pageIndex: number) => Promise<void>;

/** Maps a long list without holding the window. */
export async function mapBreathing<Item, Result>(
  items: readonly Item[],
  map: (item: Item, index: number) => Result,
): Promise<Result[]> {
  const results: Result[] = [];
  for (const [index, item] of items.entries()) {
    results.push(map(item, index));
    if (isPauseDue()) await breathe();
  }
  return results;
}

/** Waits, and fails with the signal's reason when the wait was called off meanwhile. */
export async function delay(milliseconds: number, signal?: AbortSignal): Promise<void> {
  await new Promise((done) => setTimeout(done, milliseconds));
  signal?.throwIfAborted();
}
