/** Details that show on request. */

import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';

/**
 * The browser keeps the open state in the `details` element, so no React state is needed, and the
 * children are rendered even while they are folded away.
 */
export function Disclosure({ summary, children }: { summary: string; children: ReactNode }) {
  return (
    <details className="group">
      <summary className="flex w-fit list-none items-center gap-1 rounded-field py-1 font-semibold [&::-webkit-details-marker]:hidden">
        <ChevronRight aria-hidden className="size-4 text-muted transition group-open:rotate-90" />
        {summary}
      </summary>
      {children}
    </details>
  );
}
