/** The small bar of actions above what is selected on a page. */

import type { ReactNode } from 'react';
import { Tooltip } from '../../ui/controls/tooltip.tsx';

interface SelectionBarProps {
  /** Top centre of the selection, in the coordinates of the view's overlay. */
  x: number;
  y: number;
  children: ReactNode;
}

export function SelectionBar({ x, y, children }: SelectionBarProps) {
  return (
    <div
      role="toolbar"
      aria-label="Auswahl"
      // A press would otherwise take the selection away before the button's action sees it.
      onPointerDown={(event) => event.preventDefault()}
      onMouseDown={(event) => event.preventDefault()}
      className="pv-selection-bar absolute flex w-max -translate-x-1/2 translate-y-[calc(-100%-10px)] items-center gap-0.5 rounded-full border border-line bg-surface p-1 text-ink shadow-pop"
      style={{ left: x, top: y }}
    >
      {children}
    </div>
  );
}

interface SelectionBarButtonProps {
  /** Accessible name and tooltip. */
  label: string;
  onClick: () => void;
  /** The icon. */
  children: ReactNode;
}

export function SelectionBarButton({ label, onClick, children }: SelectionBarButtonProps) {
  return (
    <Tooltip label={label} side="top">
      <button
        type="button"
        aria-label={label}
        onClick={onClick}
        className="inline-flex size-9 items-center justify-center rounded-full transition hover:bg-hover [&_svg]:size-[18px]"
      >
        {children}
      </button>
    </Tooltip>
  );
}
