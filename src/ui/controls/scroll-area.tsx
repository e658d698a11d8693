/** A part of a dialog or panel that scrolls by itself, with the keyboard too when it holds nothing but text. */

import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import { classes } from './classes.ts';

const CONTROLS = 'a[href], button, input, select, textarea, summary, [tabindex]';

interface ScrollAreaProps {
  children: ReactNode;
  styleClass?: string;
  ref?: RefObject<HTMLDivElement | null>;
}

export function ScrollArea({ children, styleClass, ref }: ScrollAreaProps) {
  const ownRef = useRef<HTMLDivElement>(null);
  const area = ref ?? ownRef;
  // After every drawing: what the area holds decides.
  useEffect(() => {
    // The next frame lays the window out anyway; measuring at once would do it twice.
    const frame = requestAnimationFrame(() => {
      const { current } = area;
      if (!current) return;
      const needsFocus = !current.querySelector(CONTROLS) && current.scrollHeight > current.clientHeight;
      if (needsFocus) current.tabIndex = 0;
      // Without it, the area would lose a focus that it has.
      else if (document.activeElement !== current) current.removeAttribute('tabindex');
    });
    return () => cancelAnimationFrame(frame);
  });
  return (
    <div
      ref={area}
      className={classes(
        'min-h-0 flex-1 overflow-y-auto overscroll-contain wrap-break-word -outline-offset-2',
        styleClass,
      )}
    >
      {children}
    </div>
  );
}
