/** A titled part of a tool panel, with a line above it unless it comes first. */

import { type ReactNode, useId } from 'react';
import { classes } from './classes.ts';

interface PanelSectionProps {
  title?: string;
  /** False where a panel has the same title: screen readers would list two regions of one name. */
  landmark?: boolean;
  /** Controls at the end of the title's row. */
  actions?: ReactNode;
  children: ReactNode;
  styleClass?: string;
}

export function PanelSection({ title, landmark = true, actions, children, styleClass }: PanelSectionProps) {
  const titleId = useId();
  return (
    <section
      aria-labelledby={title && landmark ? titleId : undefined}
      className={classes('flex flex-col gap-3 border-line px-4 py-5 not-first:border-t', styleClass)}
    >
      {title && (
        <div className="flex items-center gap-1">
          <h3 id={titleId} className="min-w-0 flex-1 text-label font-bold">
            {title}
          </h3>
          {actions && <div className="-my-2 flex items-center gap-1">{actions}</div>}
        </div>
      )}
      {children}
    </section>
  );
}

/** The end of a tool panel, with its main button: it stays in sight while the panel scrolls. */
export function PanelFooter({ children }: { children: ReactNode }) {
  return (
    <div className="sticky bottom-0 z-1 flex last:mt-auto flex-col gap-3 border-t border-line bg-surface px-4 py-3">
      {children}
    </div>
  );
}
