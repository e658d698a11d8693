/** The quiet texts of a panel or dialog. */

import type { ComponentProps, ReactNode } from 'react';
import { classes } from './classes.ts';

/** Explains the controls beside it. */
export function Hint({ styleClass, ...rest }: Omit<ComponentProps<'p'>, 'className'> & { styleClass?: string }) {
  return <p {...rest} className={classes('text-caption text-muted', styleClass)} />;
}

/** Stands in for content that is still being read. */
export function Waiting({ children }: { children: ReactNode }) {
  return (
    <p role="status" className="px-4 py-10 text-center text-label text-muted">
      {children}
    </p>
  );
}
