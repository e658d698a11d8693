/** One card of the gallery. */

import { type ReactNode, useId } from 'react';

export function Section({ title, wide, children }: { title: string; wide?: boolean; children: ReactNode }) {
  // Gives each card an id of its own, however many are on the page. Through it the heading names
  // the section, which makes it a region.
  const titleId = useId();
  return (
    <section
      aria-labelledby={titleId}
      className={`min-w-0 rounded-panel border border-line bg-surface p-5 sm:p-6 ${wide ? 'lg:col-span-2' : ''}`}
    >
      <h2 id={titleId} className="mb-5 text-h2">
        {title}
      </h2>
      {children}
    </section>
  );
}
