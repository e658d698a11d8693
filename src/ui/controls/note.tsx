/** A tinted box for what must not be overlooked: a result, a state, a warning. */

import type { LucideIcon } from 'lucide-react';
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { classes } from './classes.ts';
import { TONES, type Tone } from './tones.ts';

interface NoteProps extends Pick<ComponentPropsWithRef<'div'>, 'role' | 'ref' | 'children'> {
  tone?: Tone;
  /** By default the tone's own; a neutral note has none. */
  icon?: LucideIcon;
  title?: ReactNode;
  /** A small button below the text. */
  action?: ReactNode;
}

export function Note({ tone = 'neutral', icon, title, action, children, ...rest }: NoteProps) {
  const { ink, ground } = TONES[tone];
  const Icon = icon ?? (tone === 'neutral' ? undefined : TONES[tone].Icon);
  return (
    <div {...rest} className={classes('flex gap-2.5 rounded-panel p-3', ground)}>
      {Icon && <Icon aria-hidden className={classes('mt-px size-4.5 shrink-0', ink)} />}
      <div className="flex min-w-0 flex-1 flex-col gap-0.5 wrap-anywhere">
        {title && <p className="text-label font-bold">{title}</p>}
        {children && <div className={classes('text-caption', title ? 'text-muted' : 'font-medium')}>{children}</div>}
        {action && <div className="mt-2">{action}</div>}
      </div>
    </div>
  );
}
