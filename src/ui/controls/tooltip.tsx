/** The name of a control, shown while the pointer or the keyboard focus rests on it. */

import { Tooltip as Primitive } from '@base-ui/react/tooltip';
import type { ReactElement, ReactNode } from 'react';
import { Shortcut } from './shortcut-badge.tsx';

export type Side = 'top' | 'right' | 'bottom' | 'left';

interface TooltipProps {
  label: ReactNode;
  /** A key combination such as "Strg+Z". */
  shortcut?: string;
  side?: Side;
  /** The one element the tooltip belongs to. */
  children: ReactElement;
}

/** Put once around the program: after the first tooltip the neighbours' come without delay. */
export function TooltipProvider({ children }: { children: ReactNode }) {
  return (
    <Primitive.Provider delay={400} timeout={200}>
      {children}
    </Primitive.Provider>
  );
}

export function Tooltip({ label, shortcut, side = 'bottom', children }: TooltipProps) {
  return (
    <Primitive.Root>
      <Primitive.Trigger render={children} />
      <Primitive.Portal>
        <Primitive.Positioner side={side} sideOffset={6} collisionPadding={8} className="z-50">
          <Primitive.Popup className="pv-tooltip pv-popup flex max-w-72 items-center gap-2 rounded-field bg-ink px-2.5 py-1.5 text-caption font-medium text-surface shadow-pop">
            {label}
            {shortcut && <Shortcut tone="inverse">{shortcut}</Shortcut>}
          </Primitive.Popup>
        </Primitive.Positioner>
      </Primitive.Portal>
    </Primitive.Root>
  );
}
