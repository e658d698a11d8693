/** A titled part of the start page. */

import { type ReactNode, useId } from 'react';

interface HomeSectionProps {
  title: string;
  text?: string;
  /** Stands at the right of the title. */
  action?: ReactNode;
  children: ReactNode;
}

export function HomeSection({ title, text, action, children }: HomeSectionProps) {
  const titleId = useId();
  return (
    <section aria-labelledby={titleId}>
      <header className="mb-4 flex items-end justify-between gap-4">
        <div>
          <h2 id={titleId} className="text-h2">
            {title}
          </h2>
          {text && <p className="mt-0.5 text-label text-muted">{text}</p>}
        </div>
        {action}
      </header>
      {children}
    </section>
  );
}
