/** The frame of a sidebar or tool panel: a header that stays and content that scrolls. */

import { X } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { classes } from './classes.ts';
import { IconButton } from './icon-button.tsx';
import { keepFocus } from './keep-focus.ts';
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

interface PanelHeaderProps {
  title: string;
  titleId?: string;
  closeLabel: string;
  onClose: () => void;
  /** Stands before the title. */
  lead?: ReactNode;
  /** Controls before the close button. */
  children?: ReactNode;
}

export function PanelHeader({ title, titleId, closeLabel, onClose, lead, children }: PanelHeaderProps) {
  return (
    <header
      className={classes(
        'flex h-12 shrink-0 items-center gap-0.5 border-b border-line pr-1.5',
        lead ? 'pl-1.5' : 'pl-4',
      )}
    >
      {lead}
      <h2 id={titleId} className="min-w-0 flex-1 truncate text-body font-bold">
        {title}
      </h2>
      {children}
      <IconButton size="sm" label={closeLabel} onClick={onClose}>
        <X aria-hidden />
      </IconButton>
    </header>
  );
}

export function SidePanel({ title, onClose, actions, footer, children }: SidePanelProps) {
  const titleId = useId();
  return (
    <section
      ref={keepFocus}
      aria-labelledby={titleId}
      className="pv-side-panel flex h-full min-h-0 min-w-0 flex-col bg-surface text-ink"
    >
      <PanelHeader title={title} titleId={titleId} closeLabel="Seitenleiste schließen" onClose={onClose}>
        {actions}
      </PanelHeader>
      <ScrollArea styleClass="relative scroll-pt-20">{children}</ScrollArea>
      {footer}
    </section>
  );
}
