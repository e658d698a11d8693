/** Stands above the entries of a list that belong together, such as those of one page. */

import type { ReactNode } from 'react';

export function ListHeading({ level = 3, id, children }: { level?: 3 | 4; id?: string; children: ReactNode }) {
  const Heading = `h${level}` as const;
  return (
    <Heading id={id} className="flex justify-between px-2 pt-3 pb-1 text-caption font-bold text-muted tabular-nums">
      {children}
    </Heading>
  );
}
