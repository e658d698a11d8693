/** What all text editors on a page share: a turned sheet for the text, an upright toolbar, and the press outside that ends them. */

import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { TEXT_SHEET } from './leaving-text.ts';
import { useToolbarPlacement } from './toolbar-placement.ts';
import './text-editors.css';

interface EditorFrameProps {
  /** Pixels in the scrolled content of the view: the point around which the sheet is turned. */
  left: number;
  top: number;
  /** Radians, with the clock. */
  turn: number;
  /** How far the sheet's upper edge lies above that point. */
  rise: number;
  children: ReactNode;
  toolbar: ReactNode;
  /** The toolbar stands right of the text and comes only when it is needed. */
  toolbarBeside?: boolean;
  onPressOutside: () => void;
  onCancel: () => void;
}

/** Elements outside of an editor that belong to it. */
const BELONGING = '[role="menu"], [role="listbox"], [role="dialog"], [role="alertdialog"], [data-draft-props]';

/** A press beside the editor ends it before anything else hears of the press. */
function usePressOutside(frameRef: RefObject<HTMLElement | null>, onPress: () => void): void {
  const latest = useRef(onPress);
  latest.current = onPress;
  useEffect(() => {
    const isOutside = ({ target, clientX, clientY }: PointerEvent) => {
      if (!(target instanceof Element) || frameRef.current?.contains(target) || target.closest(BELONGING)) return false;
      // A scroll bar takes presses in the name of what it scrolls.
      const { left, top } = target.getBoundingClientRect();
      const { clientWidth, clientHeight, clientLeft, clientTop, scrollHeight, scrollWidth } = target;
      const scrolls = scrollHeight > clientHeight || scrollWidth > clientWidth;
      const isOnBar = clientX - left - clientLeft > clientWidth || clientY - top - clientTop > clientHeight;
      return !(scrolls && clientWidth > 0 && isOnBar);
    };
    // A finger that scrolls presses too; only one that is lifted on the spot has pressed something.
    let finger: number | null = null;
    const down = (event: PointerEvent) => {
      if (!isOutside(event)) return;
      if (event.pointerType === 'touch') finger = event.pointerId;
      else latest.current();
    };
    const up = (event: PointerEvent) => {
      if (event.pointerId === finger) latest.current();
      finger = null;
    };
    const cancel = () => {
      finger = null;
    };
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    document.addEventListener('pointerdown', down, options);
    document.addEventListener('pointerup', up, options);
    document.addEventListener('pointercancel', cancel, options);
    return () => listening.abort();
  }, [frameRef]);
}

/** Pixels between text and toolbar. */
const GAP = 8;

export function EditorFrame({
  left,
  top,
  turn,
  rise,
  children,
  toolbar,
  toolbarBeside = false,
  onPressOutside,
  onCancel,
}: EditorFrameProps) {
  const frameRef = useRef<HTMLDivElement>(null);
  const sheetRef = useRef<HTMLDivElement>(null);
  const toolbarRef = useRef<HTMLDivElement>(null);
  usePressOutside(frameRef, onPressOutside);

  const keepInside = useToolbarPlacement(toolbarRef, sheetRef, { startsAway: toolbarBeside });

  useLayoutEffect(() => {
    const place = () => {
      const frame = frameRef.current!.getBoundingClientRect();
      const sheet = sheetRef.current!.getBoundingClientRect();
      const bar = toolbarRef.current!;
      bar.style.left = `${toolbarBeside ? sheet.right - frame.left + 14 : sheet.left - frame.left}px`;
      bar.style.top = `${toolbarBeside ? sheet.top - frame.top - 4 : sheet.bottom - frame.top + GAP}px`;
      keepInside();
    };
    place();
    const resizing = new ResizeObserver(place);
    resizing.observe(sheetRef.current!);
    return () => resizing.disconnect();
  });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only hears the keys of the controls inside
    <div
      ref={frameRef}
      className="pv-text-edit pv-editor-frame absolute"
      style={{ left, top }}
      onKeyDown={(event) => {
        if (event.key === 'Escape') onCancel();
      }}
    >
      <div
        ref={sheetRef}
        className={TEXT_SHEET}
        style={{ top: -rise, transformOrigin: `0 ${rise}px`, transform: turn ? `rotate(${turn}rad)` : undefined }}
      >
        {children}
      </div>
      <div ref={toolbarRef} role="toolbar" aria-label="Text formatieren" className="pv-text-bar">
        {toolbar}
      </div>
    </div>
  );
}
