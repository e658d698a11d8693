/** The small keycap that shows a key combination. */

import type { ReactNode } from 'react';
import { formatShortcut } from '../shortcut.ts';
import { classes } from './classes.ts';

const TONES = {
  default: 'border border-line-strong bg-sunken text-muted',
  inverse: 'bg-surface/16 text-surface',
};

interface ShortcutProps {
  /** A key combination ("Strg+Z") is written as this device's keyboard names it; anything else is shown as it is. */
  children: ReactNode;
  tone?: keyof typeof TONES;
}

export function Shortcut({ children, tone = 'default' }: ShortcutProps) {
  return (
    <kbd
      translate="no"
      className={classes(
        'inline-flex h-5 min-w-5 shrink-0 items-center justify-center rounded-key px-1.5 font-sans text-caption font-semibold whitespace-nowrap',
        TONES[tone],
      )}
    >
      {typeof children === 'string' ? formatShortcut(children) : children}
    </kbd>
  );
}
