/** The trusted list that is kept on this device. It is unpacked only once somebody needs it. */

import { createStore } from '../../ui/create-store.ts';
import { storeDelete, storeGet, storePut } from '../../workspace/documents/device-store.ts';
import { decodeMaybeGzip, parseTrustList, type TrustList } from './trust-list.ts';

const TRUST_LIST_KEY = 'vertrauensliste';
const TRUST_LIST_PATH = '/trust/vertrauensliste.json.gz';

interface TrustListState {
  status: 'unknown' | 'loading' | 'ready' | 'none';
  store: TrustList | null;
  /** Whether the program ships a list; null until that is known. */
  bundled: boolean | null;
  init(): Promise<void>;
  importBytes(bytes: Uint8Array): Promise<TrustList>;
  loadBundled(): Promise<TrustList>;
  clear(): Promise<void>;
}

/** Milliseconds. The list has some megabytes. */
const PATIENCE = 60_000;

/** Servers answer for a missing file with the program's own page. */
const isFile = ({ ok, headers }: Response) => ok && !headers.get('content-type')?.includes('text/html');

export const trustListStore = createStore<TrustListState>((set, get) => {
  /** Rises whenever the person chooses, so that a slow start doesn't bring back what was there before. */
  let choices = 0;
  const hold = (store: TrustList | null) => set({ store, status: store ? 'ready' : 'none' });
  return {
    status: 'unknown',
    store: null,
    bundled: null,
    async init() {
      if (get().status !== 'unknown') return;
      set({ status: 'loading' });
      void fetch(TRUST_LIST_PATH, { method: 'HEAD', signal: AbortSignal.timeout(PATIENCE) })
        .then(isFile, () => false)
        .then((bundled) => set({ bundled }));
      const before = choices;
      const stored = await storeGet<string>(TRUST_LIST_KEY)
        .then((text) => (text === undefined ? null : parseTrustList(text)))
        .catch(() => null);
      if (choices === before) hold(stored);
    },
    async importBytes(bytes) {
      const text = await decodeMaybeGzip(bytes);
      const list = parseTrustList(text);
      await storePut(TRUST_LIST_KEY, text);
      choices++;
      hold(list);
      return list;
    },
    async loadBundled() {
      set({ status: 'loading' });
      try {
        const answer = await fetch(TRUST_LIST_PATH, { signal: AbortSignal.timeout(PATIENCE) }).catch(() => undefined);
        if (!answer || !isFile(answer)) throw new Error('Die mitgelieferte Vertrauensliste fehlt.');
        return await get().importBytes(new Uint8Array(await answer.arrayBuffer()));
      } catch (error) {
        hold(get().store);
        throw error;
      }
    },
    async clear() {
      choices++;
      await storeDelete(TRUST_LIST_KEY).catch(() => {});
      hold(null);
    },
  };
});
