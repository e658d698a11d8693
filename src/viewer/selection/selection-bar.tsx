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
  byFinger?: boolean;
  children: ReactNode;
}

export function SelectionBar({ x, y, height, byFinger, children }: SelectionBarProps) {
  const ref = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it stands elsewhere then
  useLayoutEffect(() => standAbove(ref.current!, height, byFinger), [x, y, height, byFinger]);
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

const BUTTON = 'inline-flex h-9 items-center justify-center rounded-full transition hover:bg-hover [&_svg]:size-[18px]';

export function SelectionBarButton({ label, onClick, children }: SelectionBarButtonProps) {
  return (
    <Tooltip label={label} side="top">
      <button type="button" aria-label={label} onClick={onClick} className={`${BUTTON} w-9`}>
        {children}
      </button>
    </Tooltip>
  );
}

/** The only one in its bar, with its name in sight. */
export function SelectionBarAction({ label, onClick, children }: SelectionBarButtonProps) {
  return (
    <button type="button" onClick={onClick} className={`${BUTTON} gap-2 px-4 text-label font-medium`}>
      {children}
      {label}
    </button>
  );
}
