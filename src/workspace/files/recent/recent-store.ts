/**
 * The recently opened documents, kept on the device. The list lies under one key, the bytes of each document under a
 * key of their own. An entry that holds unsaved work stays until that work is saved, discarded or removed by hand.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { createStore } from '../../../ui/create-store.ts';
import { recoveryKeys, type StoreChange, storeGet, storeUpdate } from '../../documents/device-store.ts';
import { isConfidential, makeDocumentId, type OpenDocument } from '../../documents/document-store.ts';
import { settingsStore } from '../../settings/settings.ts';
import { type KeptFile, keptFile } from '../kept-file.ts';
import { bytesForStore, readStoredBytes, type StoredBytes } from '../stored-bytes.ts';

const LIST_KEY = 'recent';
const bytesKey = (id: string) => `recent:${id}`;

/** Entries with unsaved work don't count. */
const RECENT_LIMIT = 8;
/** The largest saved document that is kept: 30 MiB. */
const RECENT_MAX_BYTES = 30 * 1024 * 1024;

const THUMBNAIL_WIDTH = 240;

/** Open it with `openRecentEntry`, which finds its bytes. */
export interface RecentEntry extends KeptFile {
  id: string;
  name: string;
  /** Milliseconds since the epoch. */
  at: number;
  /** Bytes. */
  size: number;
  pages: number;
  /** The first page as a data URL. */
  thumb: string | null;
  /** Holds changes that were never saved. */
  unsaved?: true;
}

interface RecentState {
  /** Newest first. */
  items: RecentEntry[];
  /** False until the list was read once. */
  loaded: boolean;
  load(): Promise<void>;
  /**
   * Puts a document on the list as it lies in its file; `bytes` are those of the file. Its picture follows after
   * `drawing`: the entry must not wait for it, or it would come after whatever already replaced or forbade it.
   */
  remember(record: OpenDocument, bytes?: Uint8Array, drawing?: Promise<unknown>): Promise<void>;
  /** Keeps a document's unsaved state as the entry `id`, in place of the one it came from. Fails when the device can't store it. */
  keepUnsaved(id: string, record: OpenDocument, bytes: Uint8Array): Promise<void>;
  /** Removes entries with their bytes. */
  forget(...entries: Pick<RecentEntry, 'id'>[]): Promise<void>;
  /** Entries with unsaved work stay: each goes by its own button. */
  clear(): Promise<void>;
}

async function renderRecentThumbnail({ proxy }: { proxy: PDFDocumentProxy }): Promise<string | null> {
  try {
    // Loaded late because it brings the rendering engine, which the home screen doesn't need.
    const { withPageCanvas } = await import('../../../pdf/raster/page-canvas.ts');
    const size = { width: THUMBNAIL_WIDTH, rounding: 'nearest' } as const;
    return await withPageCanvas(await proxy.getPage(1), size, ({ canvas }) => canvas.toDataURL('image/jpeg', 0.72));
  } catch {
    return null;
  }
}

function makeEntry({ name, proxy, handle }: OpenDocument, bytes: Uint8Array, id: string): RecentEntry {
  return { id, name, at: Date.now(), size: bytes.length, pages: proxy.numPages, thumb: null, ...keptFile(handle) };
}

/** The list with the new entry in front and without what it replaces or pushes out. */
function addRecentEntry(items: readonly RecentEntry[], entry: RecentEntry, limit = RECENT_LIMIT): RecentEntry[] {
  let saved = entry.unsaved ? 0 : 1;
  const kept = items.filter((item) => {
    if (item.id === entry.id) return false;
    if (item.unsaved) return true;
    if (item.name === entry.name) return false;
    saved += 1;
    return saved <= limit;
  });
  return [entry, ...kept];
}

export const recentStore = createStore<RecentState>((set) => {
  /** Other windows change the list too, so every change starts from what is stored. */
  const change = async (
    next: (items: RecentEntry[]) => RecentEntry[],
    also: Pick<StoreChange<never>, 'put' | 'delete'> = {},
  ) => {
    const items = await storeUpdate<RecentEntry[]>(LIST_KEY, (current = []) => {
      const value = next(current);
      const gone = current.filter(({ id }) => !value.some((item) => item.id === id));
      return { value, put: also.put, delete: [...gone.map(({ id }) => bytesKey(id)), ...(also.delete ?? [])] };
    });
    set({ items: items ?? [], loaded: true });
  };
  const add = (entry: RecentEntry, bytes: StoredBytes, origin?: OpenDocument) =>
    change((items) => addRecentEntry(items, entry).filter(({ id }) => id === entry.id || id !== origin?.recentId), {
      put: { [bytesKey(entry.id)]: bytes },
      // In one step with the recovery record, or a crash now would bring the document back twice.
      delete: origin && recoveryKeys(origin.id),
    });
  return {
    items: [],
    loaded: false,
    load: async () => {
      const items = await storeGet<RecentEntry[]>(LIST_KEY).catch(() => undefined);
      set((state) => ({ items: items ?? state.items, loaded: true }));
    },
    remember: async (record, bytes = record.bytes, drawing) => {
      if (!settingsStore.getState().showRecent || isConfidential(record)) return;
      if (bytes.length > RECENT_MAX_BYTES) return;
      const entry = makeEntry(record, bytes, makeDocumentId());
      await add(entry, bytes);
      await drawing;
      const thumb = await renderRecentThumbnail(record);
      if (thumb) await change((items) => items.map((item) => (item.id === entry.id ? { ...item, thumb } : item)));
    },
    keepUnsaved: async (id, record, bytes) => {
      const thumb = await renderRecentThumbnail(record);
      const entry: RecentEntry = { ...makeEntry(record, bytes, id), thumb, unsaved: true };
      await add(entry, await bytesForStore(bytes), record);
    },
    forget: (...entries) => change((items) => items.filter((item) => !entries.some(({ id }) => id === item.id))),
    clear: () => change((items) => items.filter(({ unsaved }) => unsaved)),
  };
});

export async function readRecentBytes({ id }: RecentEntry): Promise<Uint8Array | undefined> {
  const stored = await storeGet<StoredBytes>(bytesKey(id));
  return stored && readStoredBytes(stored);
}
