/** The bar above a tool that takes the place of the pages. */

import type { ReactNode } from 'react';

interface ViewHeaderProps {
  title: string;
  /** A line below the title. */
  status?: ReactNode;
  /** Stand after the title, and in a row of their own where the window is narrow. */
  tools?: ReactNode;
  /** Stand at the right end, the one that leaves the tool last. */
  children: ReactNode;
}

export function ViewHeader({ title, status, tools, children }: ViewHeaderProps) {
  return (
    <div className="relative flex min-h-14 shrink-0 flex-wrap items-center gap-x-2 border-b border-line bg-surface px-3 py-1.5 md:px-4">
      <div className="min-w-0 flex-1 md:w-48 md:flex-none">
        <h2 className="truncate text-body leading-tight font-bold">{title}</h2>
        {status}
      </div>
      {tools && (
        <div className="flex items-center justify-between gap-0.5 overflow-x-auto max-md:order-last max-md:mt-1 max-md:w-full">
          {tools}
        </div>
      )}
      <div className="ml-auto flex shrink-0 items-center gap-2">{children}</div>
    </div>
  );
}
