/** The frame around text that is being edited, with handles to move it and to give it a width. */

import { GripVertical, Move } from 'lucide-react';
import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from 'react';
import { formatMm } from '../../forms/slots/slot-texts.ts';

/** Pointer handlers that report how far a pressed pointer has moved since its last event, in pixels. */
function dragDelta(onDrag: (dx: number, dy: number) => void) {
  return {
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      event.preventDefault();
      event.stopPropagation();
      event.currentTarget.setPointerCapture(event.pointerId);
      lastPoint = [event.clientX, event.clientY];
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
      const [x, y] = lastPoint;
      lastPoint = [event.clientX, event.clientY];
      onDrag(event.clientX - x, event.clientY - y);
    },
  };
}

/** Only one thing can be dragged at a time. */
let lastPoint: [x: number, y: number] = [0, 0];

interface FrameHandlesProps {
  /** Screen pixels per point. */
  scale: number;
  /** Direction of the text on the screen, radians. */
  turn: number;
  /** Points. */
  width: number;
  /** Smallest width in points. */
  min?: number;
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

export function FrameHandles({ scale, turn, width, min = 20, onMove, onWidth, children }: FrameHandlesProps) {
  const [hint, setHint] = useState('');
  const dragged = useRef(width);
  const setWidth = (points: number) => onWidth(Math.max(min, points));
  const endHint = { onPointerUp: () => setHint(''), onPointerCancel: () => setHint('') };

  return (
    <>
      <div className="pv-text-frame" />
      {children}
      <button
        type="button"
        aria-label="Verschieben (Pfeiltasten)"
        title="Ziehen zum Verschieben"
        className="pv-text-handle pv-text-move"
        {...dragDelta((dx, dy) => {
          setHint('Verschieben');
          onMove(dx, dy);
        })}
        {...endHint}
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
        {...dragDelta((dx, dy) => {
          if (!hint) dragged.current = width;
          dragged.current += (dx * Math.cos(turn) + dy * Math.sin(turn)) / scale;
          setHint(`${formatMm(Math.max(min, dragged.current))} breit`);
          setWidth(dragged.current);
        })}
        {...endHint}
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
