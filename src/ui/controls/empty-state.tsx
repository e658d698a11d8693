/** What stands where there is nothing to show yet. */

import type { ReactNode } from 'react';
import { classes } from './classes.ts';

interface EmptyStateProps {
  icon?: ReactNode;
  title: ReactNode;
  /** An explaining text. */
  children?: ReactNode;
  /** A dashed frame, for the place that files are going to fill. */
  framed?: boolean;
}

export function EmptyState({ icon, title, children, framed }: EmptyStateProps) {
  return (
    <div
      className={classes(
        'flex flex-col items-center gap-1 px-6 py-10 text-center',
        framed && 'rounded-panel border border-dashed border-line-strong',
      )}
    >
      {icon && <div className="mb-2 text-faint [&_svg]:size-8">{icon}</div>}
      <p className="max-w-md text-label font-semibold text-balance wrap-anywhere">{title}</p>
      {children && <div className="max-w-72 text-caption text-balance text-muted">{children}</div>}
    </div>
  );
}
