/**
 * The name of a control, shown while the pointer or the keyboard focus rests on it. A control only carries its tooltip's
 * text; one `TooltipProvider` shows them all, so that windows full of buttons open quickly.
 */

import { Tooltip as Primitive } from '@base-ui/react/tooltip';
import { cloneElement, type ReactElement, type ReactNode, useEffect, useState } from 'react';
import { Shortcut } from './shortcut-badge.tsx';
import { watchTippedControls } from './tipped-controls.ts';

export type Side = 'top' | 'right' | 'bottom' | 'left';

interface TooltipProps {
  label: string;
  /** A key combination such as "Strg+Z". */
  shortcut?: string;
  side?: Side;
  /** The HTML element that the tooltip belongs to. */
  children: ReactElement;
}

export function Tooltip({ label, shortcut, side, children }: TooltipProps) {
  const texts = { 'data-tip': label, 'data-tip-keys': shortcut, 'data-tip-side': side };
  return cloneElement(children, texts);
}

/** Put once around the program. */
export function TooltipProvider({ children }: { children: ReactNode }) {
  return (
    <>
      {children}
      <ShownTooltip />
    </>
  );
}

function ShownTooltip() {
  const [control, setControl] = useState<HTMLElement | null>(null);
  useEffect(() => watchTippedControls(setControl), []);
  if (!control) return null;
  const { tip, tipKeys, tipSide } = control.dataset;
  return (
    <Primitive.Root open>
      <Primitive.Portal>
        <Primitive.Positioner
          anchor={control}
          side={(tipSide as Side | undefined) ?? 'bottom'}
          sideOffset={6}
          collisionPadding={8}
          className="pointer-events-none z-50"
        >
          <Primitive.Popup className="pv-tooltip pv-popup flex max-w-72 items-center gap-2 rounded-field bg-ink px-2.5 py-1.5 text-caption font-medium text-surface shadow-pop">
            {tip}
            {tipKeys && <Shortcut tone="inverse">{tipKeys}</Shortcut>}
          </Primitive.Popup>
        </Primitive.Positioner>
      </Primitive.Portal>
    </Primitive.Root>
  );
}
