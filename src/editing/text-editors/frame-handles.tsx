/** The frame around text that is being edited, with handles to move it and to give it a width. */

import { GripVertical, Move } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, type PointerEvent, type ReactNode, useRef, useState } from 'react';
import { formatMm } from '../../forms/slots/slot-texts.ts';
import { useSecondFinger } from '../../ui/use-second-finger.ts';
import { CLICK_SLOP } from '../../viewer/placing/placement-mode.ts';
import { pressAgain } from './waiting-presses.ts';

/** They let pointers through, so nothing else finds them. */
function isOverPlace({ clientX: x, clientY: y }: MouseEvent): boolean {
  const places = [...document.querySelectorAll('.pv-slot')].map((place) => place.getBoundingClientRect());
  return places.some(({ left, right, top, bottom }) => x > left && x < right && y > top && y < bottom);
}

/** The handles lie over the next places of a form, and who only taps or clicks there means these. */
function tapThrough(handle: Element, { clientX, clientY }: MouseEvent): void {
  const below = document.elementsFromPoint(clientX, clientY).find((element) => !handle.contains(element));
  if (below && !below.closest('.pv-text-edit')) pressAgain(below, { clientX, clientY });
}

/**
 * Pointer handlers that report how far a pressed pointer has moved since its last event, in pixels. `isMeant` says whether
 * a mere click is for the handle.
 */
function useDragDelta(
  onDrag: (dx: number, dy: number) => void,
  onEnd: () => void,
  isMeant: (click: MouseEvent) => boolean,
) {
  const [isDragging, setDragging] = useState(false);
  const last = useRef([0, 0]);
  const start = useRef([0, 0]);
  const moveTo = (x: number, y: number) => {
    const [lastX, lastY] = last.current;
    last.current = [x, y];
    onDrag(x - lastX, y - lastY);
  };
  const end = () => {
    setDragging(false);
    onEnd();
  };
  useSecondFinger(isDragging, () => {
    // Any move, even one of nothing, takes the text out of its place in a form.
    if (last.current !== start.current) moveTo(start.current[0], start.current[1]);
    end();
  });
  return {
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      event.preventDefault();
      event.stopPropagation();
      if (!event.isPrimary) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      start.current = [event.clientX, event.clientY];
      last.current = start.current;
      setDragging(true);
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      if (isDragging && event.isPrimary) moveTo(event.clientX, event.clientY);
    },
    onPointerUp: end,
    onPointerCancel: end,
    onClick: (event: MouseEvent<HTMLElement>) => {
      const isTap = (event.nativeEvent as globalThis.PointerEvent).pointerType === 'touch';
      const moved = Math.hypot(event.clientX - start.current[0], event.clientY - start.current[1]);
      // Keys press buttons too.
      if (event.detail > 0 && moved <= CLICK_SLOP && (isTap || !isMeant(event))) tapThrough(event.currentTarget, event);
    },
  };
}

interface FrameHandlesProps {
  /** Screen pixels per point. */
  scale: number;
  /** Direction of the text on the screen, radians. */
  turn: number;
  /** Points. */
  width: number;
  /** Smallest width in points. */
  min?: number;
  /** The text stands in a cell or another place of a form, with more of them beside it. */
  isInPlace?: boolean;
  /** Pixels on the screen. */
  onMove: (dx: number, dy: number) => void;
  onWidth: (width: number) => void;
  children: ReactNode;
}

const ARROWS: Record<string, [dx: number, dy: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** Direction of an arrow key on the screen, null for other keys. */
export function arrowStep({ key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>): [dx: number, dy: number] | null {
  const step = ARROWS[key];
  const length = shiftKey ? 5 : 1;
  return step ? [step[0] * length, step[1] * length] : null;
}

export function FrameHandles({
  scale,
  turn,
  width,
  min = 20,
  isInPlace,
  onMove,
  onWidth,
  children,
}: FrameHandlesProps) {
  const [hint, setHint] = useState('');
  const dragged = useRef(width);
  const setWidth = (points: number) => onWidth(Math.max(min, points));
  const endHint = () => setHint('');
  const move = (dx: number, dy: number) => {
    setHint('Verschieben');
    onMove(dx, dy);
  };
  const widen = (dx: number, dy: number) => {
    if (!hint) dragged.current = width;
    dragged.current += (dx * Math.cos(turn) + dy * Math.sin(turn)) / scale;
    setHint(`${formatMm(Math.max(min, dragged.current))} breit`);
    setWidth(dragged.current);
  };
  const moving = useDragDelta(move, endHint, () => true);
  // It reaches into the next cell of a table, whose place isn't marked while an edit swaps the pages.
  const widening = useDragDelta(widen, endHint, (click) => !isInPlace && !isOverPlace(click));

  return (
    <>
      <div className="pv-text-frame" />
      {children}
      <button
        type="button"
        aria-label="Verschieben (Pfeiltasten)"
        title="Ziehen zum Verschieben"
        className="pv-text-handle pv-text-move"
        {...moving}
        onKeyDown={(event) => {
          const step = arrowStep(event);
          if (!step) return;
          event.preventDefault();
          event.stopPropagation();
          onMove(step[0] * scale, step[1] * scale);
        }}
      >
        <Move size={14} aria-hidden />
      </button>
      <button
        type="button"
        aria-label={`Breite ändern, jetzt ${formatMm(width)} (Pfeiltasten)`}
        title="Ziehen, um die Breite zu ändern; der Text bricht darin um"
        className="pv-text-handle pv-text-width"
        {...widening}
        onKeyDown={(event) => {
          const [dx, dy] = arrowStep(event) ?? [0, 0];
          if (!dx || dy) return;
          event.preventDefault();
          event.stopPropagation();
          setWidth(width + 2 * dx);
        }}
      >
        <GripVertical size={10} aria-hidden />
      </button>
      {hint && <span className="pv-text-hint">{hint}</span>}
    </>
  );
}
