/** Copies of what was saved, kept on the device per file name: the last ten. Never for protected documents. */

import { bytesEqual } from '../../../formats/bytes.ts';
import { blobHolds } from '../../../formats/large-blob.ts';
import { createStore } from '../../../ui/create-store.ts';
import { bytesForStore, type StoredBytes, storedSize } from '../../files/stored-bytes.ts';
import { storeGet, storeUpdate } from '../device-store.ts';

const MAX_VERSIONS = 10;
/** All versions of one name together: 150 MiB. */
const VERSIONS_MAX_BYTES = 150 * 1024 * 1024;

export interface SavedVersion {
  /** Milliseconds since the epoch. */
  at: number;
  bytes: StoredBytes;
}

/** Names that differ only in case or outer blanks share their versions. */
function versionKey(name: string): string {
  return `fassungen:${name.trim().toLowerCase()}`;
}

/** Drops the oldest above the limits. The newest always stays. */
export function capVersions(versions: readonly SavedVersion[], maxBytes = VERSIONS_MAX_BYTES): SavedVersion[] {
  const kept = versions.slice(-MAX_VERSIONS);
  let size = kept.reduce((sum, { bytes }) => sum + storedSize(bytes), 0);
  while (kept.length > 1 && size > maxBytes) size -= storedSize(kept.shift()!.bytes);
  return kept;
}

const isSame = ({ bytes: kept }: SavedVersion, bytes: Uint8Array) =>
  kept instanceof Blob ? blobHolds(kept, bytes) : bytesEqual(kept, bytes);

type VersionsByName = Record<string, SavedVersion[]>;

interface VersionState {
  /** By version key, oldest first, as last read or written. */
  byName: VersionsByName;
  load(name: string): Promise<void>;
  /** Fails when the device can't store it. */
  keep(name: string, bytes: Uint8Array): Promise<void>;
  /** Without a time all versions of the name. */
  forget(name: string, at?: number): Promise<void>;
}

export const versionStore = createStore<VersionState>((set) => {
  const publish = (key: string, versions: SavedVersion[] = []) =>
    set(({ byName }) => ({ byName: { ...byName, [key]: versions } }));
  const change = async (name: string, next: (versions: SavedVersion[]) => SavedVersion[]) => {
    const key = versionKey(name);
    const versions = await storeUpdate<SavedVersion[]>(key, (current = []) => {
      const value = next(current);
      return { value: value.length > 0 ? value : undefined };
    });
    publish(key, versions);
  };
  const add = async (name: string, bytes: Uint8Array) => {
    const newest = (await storeGet<SavedVersion[]>(versionKey(name)))?.at(-1);
    if (newest && (await isSame(newest, bytes))) return;
    const kept = await bytesForStore(bytes);
    await change(name, (versions) => {
      // The time is also what a version is known by.
      const at = Math.max(Date.now(), (versions.at(-1)?.at ?? 0) + 1);
      return capVersions([...versions, { at, bytes: kept }]);
    });
  };
  /** Saving a large one takes a while: the last one kept is the newest all the same, and what is forgotten stays so. */
  let last: Promise<unknown> = Promise.resolve();
  const inTurn = (step: () => Promise<void>) => {
    const done = last.then(step);
    last = done.catch(() => {});
    return done;
  };
  return {
    byName: {},
    load: async (name) => {
      const key = versionKey(name);
      publish(key, await storeGet<SavedVersion[]>(key).catch(() => undefined));
    },
    keep: (name, bytes) => inTurn(() => add(name, bytes)),
    forget: (name, at) =>
      inTurn(() => change(name, (versions) => (at === undefined ? [] : versions.filter((v) => v.at !== at)))),
  };
});

export function listVersions(byName: VersionsByName, name: string): SavedVersion[] {
  return byName[versionKey(name)] ?? [];
}
