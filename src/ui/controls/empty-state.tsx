/** What stands where there is nothing to show yet. */

import type { ReactNode } from 'react';

interface EmptyStateProps {
  icon?: ReactNode;
  title: ReactNode;
  /** An explaining text. */
  children?: ReactNode;
}

export function EmptyState({ icon, title, children }: EmptyStateProps) {
  return (
    <div className="flex flex-col items-center gap-1 px-6 py-10 text-center">
      {icon && <div className="mb-2 text-faint [&_svg]:size-8">{icon}</div>}
      <p className="text-label font-semibold">{title}</p>
      {children && <div className="max-w-72 text-caption text-balance text-muted">{children}</div>}
    </div>
  );
}
