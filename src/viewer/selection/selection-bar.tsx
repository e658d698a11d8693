/** The small bar of actions above what is selected on a page. */

import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { Tooltip } from '../../ui/controls/tooltip.tsx';
import { standAbove } from '../overlays/keep-in-view.ts';

interface SelectionBarProps {
  /** Top centre of the selection, in the coordinates of the view's overlay. */
  x: number;
  y: number;
  /** Of the selection. */
  height: number;
  children: ReactNode;
}

export function SelectionBar({ x, y, height, children }: SelectionBarProps) {
  const ref = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it stands elsewhere then
  useLayoutEffect(() => standAbove(ref.current!, height), [x, y, height]);
  return (
    <div
      ref={ref}
      role="toolbar"
      aria-label="Auswahl"
      // A press would otherwise take the selection away before the button's action sees it.
      onPointerDown={(event) => event.preventDefault()}
      onMouseDown={(event) => event.preventDefault()}
      className="pv-selection-bar absolute flex w-max items-center gap-0.5 rounded-full border border-line bg-surface p-1 text-ink shadow-pop"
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
