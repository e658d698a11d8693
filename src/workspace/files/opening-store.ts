/** What is on its way to becoming documents. A long file takes seconds to convert, and people want to see it. */

import { createStore } from '../../ui/create-store.ts';

/** Sentences without their end, the one that was begun last at the end. */
export const openingStore = createStore<{ works: readonly string[] }>(() => ({ works: [] }));

/** `text` says what is going on until the work ends, however it ends. */
export async function whileShown<Result>(text: string, work: () => Promise<Result>): Promise<Result> {
  openingStore.setState(({ works }) => ({ works: [...works, text] }));
  try {
    return await work();
  } finally {
    openingStore.setState(({ works }) => ({ works: works.toSpliced(works.lastIndexOf(text), 1) }));
  }
}

export const whileOpening = <Result>(name: string, work: () => Promise<Result>) =>
  whileShown(`${name} wird geöffnet`, work);
