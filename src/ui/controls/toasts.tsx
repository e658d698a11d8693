/** The notices of `notify`, at the bottom right above everything else. */

import { CircleAlert, CircleCheck, Info, X } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import { type ToastItem, type ToastTone, toastStore } from '../notify.ts';
import { classes } from './classes.ts';

const TOAST_ICONS = { info: Info, ok: CircleCheck, error: CircleAlert };
const ICON_COLORS: Record<ToastTone, string> = { info: 'fill-muted', ok: 'fill-ok', error: 'fill-danger' };
const SHOWN_MS: Record<ToastTone, number> = { info: 5000, ok: 5000, error: 9000 };
/** Letters that one reads in that time; each further one takes its own. */
const SOON_READ = 120;
const LETTER_MS = 60;

function Toast({ item: { id, tone, text, action, lasting } }: { item: ToastItem }) {
  const { dismiss } = toastStore.getState();
  const { length } = text;
  useEffect(() => {
    if (lasting) return;
    const timer = setTimeout(dismiss, SHOWN_MS[tone] + Math.max(0, length - SOON_READ) * LETTER_MS, id);
    return () => clearTimeout(timer);
  }, [dismiss, id, tone, length, lasting]);

  const Icon = TOAST_ICONS[tone];
  return (
    <div
      role={tone === 'error' ? 'alert' : 'status'}
      data-lasting={(lasting && tone === 'info') || undefined}
      className="pv-toast pointer-events-auto flex w-[min(420px,calc(100vw-32px-var(--toasts-aside,0px)))] items-start gap-3 rounded-panel border border-line bg-surface py-2.5 pr-2 pl-4 text-ink shadow-pop"
    >
      <Icon aria-hidden className={classes('mt-1.5 size-5 shrink-0 text-surface', ICON_COLORS[tone])} />
      {/* A long list scrolls, so that the button that closes it stays in sight. Beside a long text there is no room for the action. */}
      <div className="flex min-w-0 flex-1 flex-wrap items-start justify-end gap-x-3">
        <p className="max-h-48 min-w-0 flex-auto overflow-y-auto py-1.5 text-label font-medium wrap-anywhere">{text}</p>
        {action && (
          <button
            type="button"
            onClick={() => {
              dismiss(id);
              action.run();
            }}
            className="min-h-8 shrink-0 rounded-field px-2.5 text-label font-bold text-accent-ink transition hover:bg-hover"
          >
            {action.label}
          </button>
        )}
      </div>
      <button
        type="button"
        aria-label="Hinweis schließen"
        onClick={() => dismiss(id)}
        className="inline-flex size-8 shrink-0 items-center justify-center rounded-field text-muted transition hover:bg-hover hover:text-ink"
      >
        <X aria-hidden className="size-4" />
      </button>
    </div>
  );
}

/** `children` stand below the notices, nearest to the corner. */
export function ToastViewport({ children }: { children?: ReactNode }) {
  const toasts = toastStore((state) => state.toasts);
  return (
    <section
      aria-live="polite"
      aria-label="Hinweise"
      className="pv-toasts pointer-events-none fixed z-60 flex flex-col items-end gap-2"
    >
      {toasts.map((item) => (
        <Toast key={item.id} item={item} />
      ))}
      {children}
    </section>
  );
}
