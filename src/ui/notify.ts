/** Short notices ("toasts"): anyone raises them through `notify`, `toasts.tsx` shows them. */

import { createStore } from './create-store.ts';

const MAX_TOASTS = 4;

export type ToastTone = 'info' | 'ok' | 'error';

interface ToastAction {
  label: string;
  run: () => void;
}

export interface ToastItem {
  id: number;
  tone: ToastTone;
  text: string;
  action?: ToastAction;
}

interface ToastState {
  /** Oldest first, at most four. */
  toasts: ToastItem[];
  push: (toast: Omit<ToastItem, 'id'>) => void;
  dismiss: (id: number) => void;
}

let lastId = 0;

export const toastStore = createStore<ToastState>((set) => ({
  toasts: [],
  push: (toast) => {
    lastId += 1;
    const item = { ...toast, id: lastId };
    set(({ toasts }) => ({ toasts: [...toasts, item].slice(-MAX_TOASTS) }));
  },
  dismiss: (id) => set(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) })),
}));

const raise = (tone: ToastTone) => (text: string, action?: ToastAction) =>
  toastStore.getState().push({ tone, text, action });

export const notify = { info: raise('info'), ok: raise('ok'), error: raise('error') };
