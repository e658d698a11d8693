/** What somebody should know before a document leaves their hands. */

import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';

export function Caution({ children }: { children: ReactNode }) {
  return (
    <p className="flex gap-2 rounded-field bg-warn-soft p-2.5 text-caption font-medium text-warn">
      <TriangleAlert aria-hidden className="mt-px size-4 shrink-0" />
      <span className="min-w-0">{children}</span>
    </p>
  );
}
