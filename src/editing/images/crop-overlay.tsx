/** Lies over a whole image while a part of it is chosen. */

import { Crop, Maximize } from 'lucide-react';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { clamp } from '../../formats/arithmetic.ts';
import { Button } from '../../ui/controls/button.tsx';
import { useSecondFinger } from '../../ui/use-second-finger.ts';
import type { ScreenBox } from './image-geometry.ts';
import { BarBeside } from './image-toolbar.tsx';

/** Pixels: shorter ways don't begin a new area. */
const SHORTEST_DRAG = 3;
/** Pixels: smaller areas can't be taken. */
const SMALLEST = 4;

interface CropOverlayProps {
  viewId: string;
  /** The whole image, in the scrolled content of the view. */
  box: ScreenBox;
  /** What is visible now, inside the box. */
  initial: ScreenBox;
  isCropped: boolean;
  /** The area inside the box; null shows the whole image again. */
  onApply: (area: ScreenBox | null) => void;
  onCancel: () => void;
}

const scaled = ({ left, top, width, height }: ScreenBox, across: number, down: number): ScreenBox => ({
  left: left * across,
  top: top * down,
  width: width * across,
  height: height * down,
});

export function CropOverlay({ viewId, box, initial, isCropped, onApply, onCancel }: CropOverlayProps) {
  // As shares of the image, whose size changes when the person zooms or turns the phone.
  const [shares, setShares] = useState(() => scaled(initial, 1 / box.width, 1 / box.height));
  const area = scaled(shares, box.width, box.height);
  const setArea = (next: ScreenBox) => setShares(scaled(next, 1 / box.width, 1 / box.height));
  const [before, setBefore] = useState<ScreenBox | null>(null);
  const start = useRef<[x: number, y: number] | null>(null);
  const ref = useRef<HTMLButtonElement>(null);
  useEffect(() => ref.current?.focus({ preventScroll: true }), []);

  const pointIn = ({ currentTarget, clientX, clientY }: PointerEvent<HTMLElement>): [number, number] => {
    const { left, top, width, height } = currentTarget.getBoundingClientRect();
    return [
      clamp(((clientX - left) * box.width) / width, 0, box.width),
      clamp(((clientY - top) * box.height) / height, 0, box.height),
    ];
  };
  const drag = (event: PointerEvent<HTMLElement>) => {
    if (!start.current) return;
    const [ax, ay] = start.current;
    const [bx, by] = pointIn(event);
    const [width, height] = [Math.abs(bx - ax), Math.abs(by - ay)];
    if (Math.max(width, height) < SHORTEST_DRAG) return;
    setArea({ left: Math.min(ax, bx), top: Math.min(ay, by), width, height });
  };
  const end = () => {
    start.current = null;
    setBefore(null);
  };
  useSecondFinger(before !== null, () => {
    setShares(before!);
    end();
  });

  const canApply = area.width >= SMALLEST && area.height >= SMALLEST;
  return (
    <>
      <button
        ref={ref}
        type="button"
        aria-label="Ausschnitt aufziehen. Eingabe übernimmt, Escape bricht ab."
        className="pv-image-control pv-crop"
        style={box}
        onPointerDown={(event) => {
          if (event.button !== 0 || !event.isPrimary) return;
          event.currentTarget.setPointerCapture(event.pointerId);
          start.current = pointIn(event);
          setBefore(shares);
        }}
        onPointerMove={drag}
        onPointerUp={end}
        onPointerCancel={end}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' && event.key !== 'Escape') return;
          event.preventDefault();
          event.stopPropagation();
          if (event.key === 'Escape') onCancel();
          else if (canApply) onApply(area);
        }}
      >
        <span aria-hidden className="pv-crop-area" style={area} />
      </button>
      <BarBeside viewId={viewId} box={box} label="Zuschneiden">
        <Button
          size="sm"
          variant="primary"
          icon={<Crop aria-hidden />}
          disabled={!canApply}
          onClick={() => onApply(area)}
        >
          Zuschneiden
        </Button>
        {isCropped && (
          <Button size="sm" variant="ghost" icon={<Maximize aria-hidden />} onClick={() => onApply(null)}>
            Ganzes Bild zeigen
          </Button>
        )}
        <Button size="sm" variant="ghost" onClick={onCancel}>
          Abbrechen
        </Button>
      </BarBeside>
    </>
  );
}
