/** What all text editors on a page share: a turned sheet for the text, an upright toolbar, and the press outside that ends them. */

import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react';
import { ABOVE_TEXT, scrollParent } from '../../viewer/overlays/keep-in-view.ts';
import { caretRangeAt } from '../../viewer/selection/selection.ts';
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
  /** The toolbar stands right of the text, or above it where there is no room, and comes only when it is needed. */
  toolbarBeside?: boolean;
  /** The place that the text belongs in, in pixels like `left` and `top`. A press there only moves the caret. */
  room?: { left: number; top: number; width: number; height: number };
  onPressOutside: () => void;
  onCancel: () => void;
}

/** Elements outside of an editor that belong to it. */
const BELONGING = '[role="menu"], [role="listbox"], [role="dialog"], [role="alertdialog"], [data-draft-props]';

/** A press beside the editor ends it before anything else hears of the press. */
export function usePressOutside(frameRef: RefObject<HTMLElement | null>, onPress: () => void): void {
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

const textBoxIn = (sheet: HTMLElement) => sheet.querySelector<HTMLElement>('[contenteditable]');

/** Letters mean the text, also when a colour was chosen last. */
function isTypedOnControl({ key, ctrlKey, metaKey, altKey, target }: KeyboardEvent): boolean {
  const isLetter = [...key].length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey;
  return isLetter && (target as Element).matches('button, input[type="color"]');
}

/** Puts the caret where the text is nearest to a press beside it. */
function moveCaret(sheet: HTMLElement, clientX: number, clientY: number): void {
  const box = textBoxIn(sheet);
  if (!box) return;
  const { left, right, top, bottom } = box.getBoundingClientRect();
  const between = (value: number, from: number, to: number) => Math.min(Math.max(value, from + 1), to - 1);
  const caret = caretRangeAt({ clientX: between(clientX, left, right), clientY: between(clientY, top, bottom) });
  box.focus({ preventScroll: true });
  if (!caret || !box.contains(caret.startContainer)) return;
  getSelection()?.removeAllRanges();
  getSelection()?.addRange(caret);
}

/** Pixels between text and toolbar. */
const GAP = 8;
const GAP_BESIDE = 14;

/** Where a toolbar goes that must leave the text free, and the next line of a form too: beside, else above, else below. */
function placeBeside(bar: HTMLElement, sheet: DOMRect, frame: DOMRect): void {
  const view = scrollParent(bar)?.getBoundingClientRect();
  const { offsetWidth, offsetHeight } = bar;
  const fitsBeside = !view || sheet.right + GAP_BESIDE + offsetWidth + GAP <= view.right;
  const above = sheet.top - ABOVE_TEXT - offsetHeight;
  const isAbove = !view || above > view.top + GAP;
  bar.style.left = `${(fitsBeside ? sheet.right + GAP_BESIDE : sheet.left) - frame.left}px`;
  bar.style.top = `${(fitsBeside ? sheet.top - 4 : isAbove ? above : sheet.bottom + GAP) - frame.top}px`;
}

export function EditorFrame({
  left,
  top,
  turn,
  rise,
  children,
  toolbar,
  toolbarBeside = false,
  room,
  onPressOutside,
  onCancel,
}: EditorFrameProps) {
  const frameRef = useRef<HTMLDivElement>(null);
  const sheetRef = useRef<HTMLDivElement>(null);
  const toolbarRef = useRef<HTMLDivElement>(null);
  usePressOutside(frameRef, onPressOutside);

  const place = () => {
    const frame = frameRef.current!.getBoundingClientRect();
    const sheet = sheetRef.current!.getBoundingClientRect();
    const bar = toolbarRef.current!;
    if (toolbarBeside) placeBeside(bar, sheet, frame);
    else {
      bar.style.left = `${sheet.left - frame.left}px`;
      bar.style.top = `${sheet.bottom - frame.top + GAP}px`;
    }
  };
  const keepInside = useToolbarPlacement(toolbarRef, sheetRef, { startsAway: toolbarBeside, place });
  // Letters come faster than all its buttons are drawn.
  const controls = useDeferredValue(toolbar, null);

  const latest = useRef(keepInside);
  latest.current = keepInside;
  useLayoutEffect(() => latest.current());
  useEffect(() => {
    const resizing = new ResizeObserver(() => latest.current());
    resizing.observe(sheetRef.current!);
    return () => resizing.disconnect();
  }, []);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only hears the keys of the controls inside
    <div
      ref={frameRef}
      className="pv-text-edit pv-editor-frame absolute"
      style={{ left, top }}
      // Between the controls there is nothing that could take the keys from the text.
      onMouseDown={(event) => {
        if (!(event.target as Element).closest('[contenteditable], input, select, button')) event.preventDefault();
      }}
      onKeyDown={(event) => {
        if (event.key === 'Escape') onCancel();
        else if (isTypedOnControl(event)) textBoxIn(sheetRef.current!)?.focus({ preventScroll: true });
      }}
    >
      {room && (
        <div
          aria-hidden
          className="absolute cursor-text"
          style={{ ...room, left: room.left - left, top: room.top - top }}
          onMouseDown={(event) => moveCaret(sheetRef.current!, event.clientX, event.clientY)}
        />
      )}
      <div
        ref={sheetRef}
        className={TEXT_SHEET}
        style={{ top: -rise, transformOrigin: `0 ${rise}px`, transform: turn ? `rotate(${turn}rad)` : undefined }}
      >
        {children}
      </div>
      <div ref={toolbarRef} role="toolbar" aria-label="Text formatieren" className="pv-text-bar">
        {controls}
      </div>
    </div>
  );
}
