/** The frame of a sidebar or tool panel: a header that stays and content that scrolls. */

import { X } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { IconButton } from './icon-button.tsx';
import { ScrollArea } from './scroll-area.tsx';

interface SidePanelProps {
  title: string;
  onClose: () => void;
  /** Controls in the header, before the close button. */
  actions?: ReactNode;
  /** Stays below the content. */
  footer?: ReactNode;
  children?: ReactNode;
}

export function SidePanel({ title, onClose, actions, footer, children }: SidePanelProps) {
  const titleId = useId();
  return (
    <section
      aria-labelledby={titleId}
      className="pv-side-panel flex h-full min-h-0 min-w-0 flex-col bg-surface text-ink"
    >
      <header className="flex h-12 shrink-0 items-center gap-1 border-b border-line pr-2 pl-4">
        <h2 id={titleId} className="min-w-0 flex-1 truncate text-body font-bold">
          {title}
        </h2>
        {actions}
        <IconButton size="sm" label="Seitenleiste schließen" onClick={onClose}>
          <X aria-hidden />
        </IconButton>
      </header>
      <ScrollArea styleClass="relative">{children}</ScrollArea>
      {footer}
    </section>
  );
}
