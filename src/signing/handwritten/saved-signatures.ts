/** The pictures of a person's signature and initials. Those to be remembered stay on this device. */

import { onStoredElsewhere, readStoredJson, writeStoredJson } from '../../formats/stored-json.ts';
import { randomUuid } from '../../formats/uuid.ts';
import { createStore } from '../../ui/create-store.ts';

/**
 * These values are stored with each picture and are also the keys of `SIGNATURE_KINDS`. After a
 * rename, pictures stored earlier would match no section.
 */
export type SignatureKind = 'signature' | 'initials';

export interface SavedSignature {
  id: string;
  kind: SignatureKind;
  /** A PNG. */
  dataUrl: string;
  /** Pixels; only their ratio counts. */
  width: number;
  height: number;
  remembered: boolean;
}

const STORAGE_KEY = 'parvela.signatures';
const MAX_ENTRIES = 8;

/**
 * Storage can hold anything, so whatever isn't an array counts as empty, and entries that are
 * null, no PNG or without a positive size are left out.
 */
function readRemembered(): SavedSignature[] {
  const stored = readStoredJson(STORAGE_KEY);
  const isUsable = (entry: SavedSignature | null) =>
    entry && String(entry.dataUrl).startsWith('data:image/png') && entry.width > 0 && entry.height > 0;
  return Array.isArray(stored) ? stored.filter(isUsable) : [];
}

interface SavedSignaturesState {
  /** Newest first. */
  list: SavedSignature[];
  add(entry: Omit<SavedSignature, 'id'>): SavedSignature;
  remove(id: string): void;
}

export const savedSignaturesStore = createStore<SavedSignaturesState>((set, get) => {
  // Every change made here goes through this: memory gets the whole list, storage only the
  // remembered part.
  const keep = (list: SavedSignature[]) => {
    set({ list });
    writeStoredJson(
      STORAGE_KEY,
      list.filter(({ remembered }) => remembered),
    );
  };
  // Pictures that live only in memory survive, the remembered ones are replaced by what is stored.
  // `set` instead of `keep`, so that nothing just read is written back.
  onStoredElsewhere(STORAGE_KEY, () =>
    set({ list: [...get().list.filter(({ remembered }) => !remembered), ...readRemembered()] }),
  );
  return {
    list: readRemembered(),
    add(entry) {
      const saved = { ...entry, id: randomUuid() };
      // The limit counts both kinds together. A ninth picture pushes out the oldest, remembered or
      // not.
      keep([saved, ...get().list].slice(0, MAX_ENTRIES));
      return saved;
    },
    remove: (id) => keep(get().list.filter((entry) => entry.id !== id)),
  };
});
