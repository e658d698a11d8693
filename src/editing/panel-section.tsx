/** A titled part of the edit panel. */

import { type ReactNode, useId } from 'react';

/**
 * Draws a section named by its own heading; the id from useId keeps that link unique when several
 * sections are shown.
 */
export function PanelSection({ title, children }: { title: string; children: ReactNode }) {
  const titleId = useId();
  return (
    <section aria-labelledby={titleId} className="flex flex-col gap-3 border-t border-line px-4 py-5">
      <h3 id={titleId} className="text-label font-bold">
        {title}
      </h3>
      {children}
    </section>
  );
}
