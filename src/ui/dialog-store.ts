/** The one global dialog that is open, if any. Which view each id shows is the frame's affair. */

import { createStore } from './create-store.ts';

export type DialogId =
  'shortcuts' | 'about' | 'merge' | 'settings' | 'invoice' | 'actions' | 'scan' | 'cloud' | 'account' | 'responses';

interface DialogState {
  current: DialogId | null;
  /** Where in the dialog to start, for instance a section of the settings. */
  at?: string;
  open: (id: DialogId, at?: string) => void;
  close: () => void;
}

export const dialogStore = createStore<DialogState>((set) => ({
  current: null,
  at: undefined,
  open: (current, at) => set({ current, at }),
  close: () => set({ current: null }),
}));
