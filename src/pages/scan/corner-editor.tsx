/** A photo with the sheet's four corners, which move by pointer, touch and arrow keys. */

import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { useSecondFinger } from '../../ui/use-second-finger.ts';
import { CORNER_NAMES, type Corners } from './scan-geometry.ts';
import type { Photo } from './scan-pages.ts';

export interface ScanShot extends Photo {
  /**
   * Stays with the shot when others are removed, so it can be a list key where an index would
   * shift.
   */
  id: number;
  /** Of `jpeg`. */
  url: string;
}

/**
 * Unit steps in photo coordinates, with y growing downwards. Any other key finds no entry and
 * keeps its usual effect.
 */
const ARROWS: Record<string, Point> = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] };

interface Drag {
  /** The corners when it began. */
  before: Corners;
  /** From the pointer to the corner: a finger beside it leaves it in sight. */
  grip: Point;
}

/**
 * Holds no corners of its own: they come in with the shot, in photo pixels, and each change goes
 * out as a complete new set. Only the running drag is state here.
 */
export function CornerEditor({ shot, onChange }: { shot: ScanShot; onChange: (corners: Corners) => void }) {
  const { url, width, height, corners } = shot;
  const frame = useRef<HTMLDivElement>(null);

  const move = (index: number, x: number, y: number) => {
    // A copy, because the array that came in may also be the one a drag keeps for going back.
    const moved: [Point, Point, Point, Point] = [...corners];
    moved[index] = [Math.min(width, Math.max(0, x)), Math.min(height, Math.max(0, y))];
    onChange(moved);
  };
  const [drag, setDrag] = useState<Drag | null>(null);
  // From window to photo pixels: in a frame 400 wide that shows a photo 4000 wide, a pointer 100
  // from the left edge gives x = 1000.
  const pointOf = ({ clientX, clientY }: PointerEvent): Point => {
    const shown = frame.current!.getBoundingClientRect();
    return [((clientX - shown.left) / shown.width) * width, ((clientY - shown.top) / shown.height) * height];
  };
  const press = (index: number, event: PointerEvent) => {
    if (!event.isPrimary || event.button !== 0) return;
    // With the capture, moves still arrive here when the pointer runs ahead of the small button.
    event.currentTarget.setPointerCapture(event.pointerId);
    const [x, y] = pointOf(event);
    // A corner at x = 1000 pressed at 1030 gives a grip of -30. Adding it to each later position
    // keeps the corner from jumping under the pointer.
    setDrag({ before: corners, grip: [corners[index][0] - x, corners[index][1] - y] });
  };
  const follow = (index: number, event: PointerEvent) => {
    // A mouse that merely hovers sends moves too, and so does a pointer other than the captured
    // one.
    if (!drag || !event.currentTarget.hasPointerCapture(event.pointerId)) return;
    const [x, y] = pointOf(event);
    move(index, x + drag.grip[0], y + drag.grip[1]);
  };
  const release = () => setDrag(null);
  // The callback puts back the corners from before the press, so an interrupted drag leaves
  // nothing half moved.
  useSecondFinger(drag !== null, () => {
    onChange(drag!.before);
    release();
  });
  const nudge = (index: number, event: KeyboardEvent) => {
    const arrow = ARROWS[event.key];
    if (!arrow) return;
    event.preventDefault();
    // One percent of the longer side, five with Shift: 40 or 200 pixels for a photo 4000 wide, the
    // same in both directions.
    const step = Math.max(width, height) * (event.shiftKey ? 0.05 : 0.01);
    move(index, corners[index][0] + arrow[0] * step, corners[index][1] + arrow[1] * step);
  };

  return (
    <div className="rounded-panel bg-viewer p-5">
      <div
        ref={frame}
        className="relative mx-auto max-w-full select-none"
        style={{ aspectRatio: `${width} / ${height}`, width: `${(46 * width) / height}dvh` }}
      >
        <img src={url} alt="" draggable={false} className="absolute inset-0 size-full" />
        <svg aria-hidden viewBox={`0 0 ${width} ${height}`} className="absolute inset-0 size-full overflow-visible">
          <polygon
            points={corners.join(' ')}
            vectorEffect="non-scaling-stroke"
            className="fill-focus/15 stroke-focus stroke-2"
          />
        </svg>
        {CORNER_NAMES.map((name, index) => (
          <button
            key={name}
            type="button"
            aria-label={`Ecke ${name}. Mit den Pfeiltasten verschieben.`}
            className="absolute grid size-10 -translate-1/2 cursor-grab touch-none place-items-center rounded-full active:cursor-grabbing"
            style={{ left: `${(100 * corners[index][0]) / width}%`, top: `${(100 * corners[index][1]) / height}%` }}
            onPointerDown={(event) => press(index, event)}
            onPointerMove={(event) => follow(index, event)}
            onPointerUp={release}
            onPointerCancel={release}
            onKeyDown={(event) => nudge(index, event)}
          >
            <span className="size-5 rounded-full border-[3px] border-focus bg-white/70 shadow-chip" />
          </button>
        ))}
      </div>
    </div>
  );
}
