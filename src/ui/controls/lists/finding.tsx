/** What a check found, as an entry of a list: a sign for how it stands, and what it is about. */

import type { ReactNode } from 'react';
import { classes } from '../classes.ts';
import { Hint } from '../hint.tsx';
import { TONES, type Tone } from '../tones.ts';

/** The first shape of each icon is its outline, the others are the sign inside. */
const FILLED = '[&>:first-child]:fill-current [&>:not(:first-child)]:stroke-surface';

/** `label` is what screen readers say for it. */
export function ToneSign({ tone, label }: { tone: Tone; label?: string }) {
  const { Icon, ink } = TONES[tone];
  return <Icon role="img" aria-label={label} className={classes('mt-0.5 size-4 shrink-0', FILLED, ink)} />;
}

interface FindingProps {
  tone: Tone;
  /** What screen readers say for the sign. */
  label?: string;
  title: ReactNode;
  detail?: string;
  children?: ReactNode;
}

export function Finding({ tone, label, title, detail, children }: FindingProps) {
  return (
    <li className="flex gap-2.5 text-label">
      <ToneSign tone={tone} label={label} />
      <div className="min-w-0 wrap-anywhere">
        <p className="font-medium">{title}</p>
        {detail && <Hint>{detail}</Hint>}
        {children}
      </div>
    </li>
  );
}
