/** Waiting for a server that may never answer: the person sees it, can give up, and isn't kept from anything else. */

import { documentStore, getDocument } from './document-store.ts';
import { GivenUpError } from './document-task.ts';

/** Fails with a `GivenUpError` as soon as the person gives up or closes the document. */
export async function waitForServer<Result>(
  id: string,
  label: string,
  ask: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const { patch } = documentStore.getState();
  const left = new AbortController();
  const giveUp = () => left.abort();
  const stopWatching = documentStore.subscribe(() => getDocument(id) || giveUp());
  const abandoned = new Promise<never>((_, fail) => {
    left.signal.addEventListener('abort', () => fail(new GivenUpError()));
  });
  patch(id, { serverWait: { label, giveUp } });
  try {
    return await Promise.race([ask(left.signal), abandoned]);
  } finally {
    stopWatching();
    patch(id, { serverWait: undefined });
  }
}
