/** The folder watch that runs, if any. It outlives the dialog and ends with the page. */

import { createStore } from '../../ui/create-store.ts';
import type { FolderWatcher, WatchEvent } from './folder-watcher.ts';

interface WatchState {
  watch: FolderWatcher | null;
  /** The name of its action. */
  preset: string;
  /** Newest first. */
  log: WatchEvent[];
  stop: () => void;
}

export const watchStore = createStore<WatchState>((set, get) => ({
  watch: null,
  preset: '',
  log: [],
  stop() {
    get().watch?.stop();
    set({ watch: null });
  },
}));
