/** A word or a number on a small tinted pill. */

import type { ReactNode } from 'react';
import { classes } from './classes.ts';
import { TONES, type Tone } from './tones.ts';

export function Badge({ tone = 'neutral', children }: { tone?: Tone; children: ReactNode }) {
  const { ink, ground } = TONES[tone];
  return (
    <span
      className={classes('inline-block rounded-full px-2 py-0.5 text-caption font-semibold tabular-nums', ink, ground)}
    >
      {children}
    </span>
  );
}
