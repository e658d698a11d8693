/** The one place on a page that is highlighted for a moment, after a panel has jumped to it. */

import { createStore } from '../../ui/create-store.ts';

interface FlashTarget {
  docId: string;
  /** 1-based. */
  page: number;
  /** x1, y1, x2, y2 in PDF units. */
  rect: [number, number, number, number];
}

interface FlashState {
  /** `at` is when it was shown, in milliseconds. */
  flash: (FlashTarget & { at: number }) | null;
  show: (target: FlashTarget) => void;
  clear: () => void;
}

export const flashStore = createStore<FlashState>((set) => ({
  flash: null,
  show: (target) => set({ flash: { ...target, at: Date.now() } }),
  clear: () => set({ flash: null }),
}));
