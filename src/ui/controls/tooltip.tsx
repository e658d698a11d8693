/**
 * The name of a control, shown while the pointer or the keyboard focus rests on it. A control only carries its tooltip's
 * text; one `TooltipProvider` shows them all, so that windows full of buttons open quickly.
 */

import { Tooltip as Primitive } from '@base-ui/react/tooltip';
import { cloneElement, type ReactElement, type ReactNode, useEffect, useState } from 'react';
import { Shortcut } from './shortcut-badge.tsx';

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

/** Milliseconds that the pointer rests before a tooltip shows. */
const DELAY = 400;
/** Within this time after a tooltip the neighbours' come without delay. */
const QUICK_AFTER = 200;

/** A control whose menu is open has none: it would cover the menu. */
function tipped(target: EventTarget | null): HTMLElement | null {
  const control = target instanceof Element ? target.closest<HTMLElement>('[data-tip]') : null;
  return control?.hasAttribute('data-popup-open') ? null : control;
}

/** Calls `show` with the control whose tooltip is due, and with null when it has to go. */
function watchControls(show: (control: HTMLElement | null) => void): () => void {
  const closing = new AbortController();
  const listen = <Name extends keyof DocumentEventMap>(name: Name, act: (event: DocumentEventMap[Name]) => void) =>
    document.addEventListener(name, act, { capture: true, passive: true, signal: closing.signal });
  let pointed: HTMLElement | null = null;
  let shown: HTMLElement | null = null;
  let hiddenAt = Number.NEGATIVE_INFINITY;
  let timer = 0;
  let byKeyboard = false;

  const set = (control: HTMLElement | null) => {
    clearTimeout(timer);
    if (control === shown) return;
    if (shown) hiddenAt = performance.now();
    shown = control;
    show(control);
  };

  listen('pointerover', ({ target, pointerType, buttons }) => {
    // Whoever drags something past a control isn't looking for its name.
    if (buttons) return set(null);
    const control = pointerType === 'touch' ? null : tipped(target);
    if (control === pointed) return;
    pointed = control;
    const quick = shown !== null || performance.now() - hiddenAt < QUICK_AFTER;
    set(null);
    if (control) timer = window.setTimeout(() => control.isConnected && set(control), quick ? 0 : DELAY);
  });
  listen('focusin', ({ target }) => {
    const control = tipped(target);
    if (control && control === target && byKeyboard) set(control);
  });
  for (const name of ['pointerdown', 'keydown'] as const) {
    listen(name, () => {
      byKeyboard = name === 'keydown';
      // What is used needs no explanation.
      set(null);
    });
  }
  for (const name of ['focusout', 'wheel'] as const) listen(name, () => set(null));
  // Outside the window no pointer event comes, and coming back to it gives the last control the focus again.
  const leave = () => {
    pointed = null;
    byKeyboard = false;
    set(null);
  };
  document.documentElement.addEventListener('pointerleave', leave, { signal: closing.signal });
  window.addEventListener('blur', leave, { signal: closing.signal });
  return () => {
    closing.abort();
    clearTimeout(timer);
  };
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
  useEffect(() => watchControls(setControl), []);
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
