/** Which files are on their way to becoming documents. Converting a long one takes seconds, and people want to see it. */

import { createStore } from '../../ui/create-store.ts';

/** The names, the one that was begun last at the end. */
export const openingStore = createStore<{ names: readonly string[] }>(() => ({ names: [] }));

/** `name` counts as being opened until the work ends, however it ends. */
export async function whileOpening<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  openingStore.setState(({ names }) => ({ names: [...names, name] }));
  try {
    return await work();
  } finally {
    openingStore.setState(({ names }) => ({ names: names.toSpliced(names.lastIndexOf(name), 1) }));
  }
}
