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
  /** Stays until the person acts on it or closes it. */
  lasting?: boolean;
}

interface ToastState {
  /** Oldest first, at most four besides those that last. */
  toasts: ToastItem[];
  /** Gives its id. */
  push: (toast: Omit<ToastItem, 'id'>) => number;
  dismiss: (id: number) => void;
}

let lastId = 0;

export const toastStore = createStore<ToastState>((set) => ({
  toasts: [],
  push: (toast) => {
    lastId += 1;
    const item = { ...toast, id: lastId };
    set(({ toasts }) => {
      const passing = [...toasts, item].filter(({ lasting }) => !lasting).slice(-MAX_TOASTS);
      return { toasts: [...toasts, item].filter((each) => each.lasting || passing.includes(each)) };
    });
    return item.id;
  },
  dismiss: (id) => set(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) })),
}));

/** Of one kind, as for each of many files: more at once would push each other away. */
export const MOST_NOTICES = 3;

const raise = (tone: ToastTone) => (text: string, action?: ToastAction) => {
  toastStore.getState().push({ tone, text, action });
};

const noticesAbout = new Map<string, number>();

/**
 * What is wrong with something that can be corrected. The next text about it takes its place, and null takes it away.
 * `lasting`: the person may not see it at once.
 */
export function notifyFault(subject: string, text: string | null, { lasting }: { lasting?: boolean } = {}): void {
  const { push, dismiss } = toastStore.getState();
  dismiss(noticesAbout.get(subject) ?? 0);
  noticesAbout.delete(subject);
  if (text) noticesAbout.set(subject, push({ tone: 'error', text, lasting }));
}

export const notify = {
  info: raise('info'),
  ok: raise('ok'),
  error: raise('error'),
  /** Stays until the person acts on it or closes it. Gives its id. */
  lasting: (text: string, action?: ToastAction) =>
    toastStore.getState().push({ tone: 'info', text, action, lasting: true }),
};
