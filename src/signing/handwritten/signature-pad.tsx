/** The surface to sign on with mouse, finger or pen. */

import { type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react';
import type { Point } from '../../pdf/geometry/matrix.ts';

const PAD_SIZE = { width: 560, height: 200 };

type PadEvent = PointerEvent<HTMLCanvasElement>;

interface SignaturePadProps {
  ink: string;
  canvas: RefObject<HTMLCanvasElement | null>;
  /** What was drawn on it before the program ended, as a picture. */
  drawn?: string;
  /** The pad is no longer empty. */
  onInk: () => void;
  onStroke: (surface: HTMLCanvasElement) => void;
}

function pointOn(canvas: HTMLCanvasElement, { clientX, clientY }: { clientX: number; clientY: number }): Point {
  const { left, top, width, height } = canvas.getBoundingClientRect();
  return [((clientX - left) / width) * PAD_SIZE.width, ((clientY - top) / height) * PAD_SIZE.height];
}

export function SignaturePad({ ink, canvas, drawn, onInk, onStroke }: SignaturePadProps) {
  // Fixed, because a new size would wipe the canvas.
  const [ratio] = useState(() => Math.min(2, window.devicePixelRatio || 1));
  const stroke = useRef<{ pointerId: number; last: Point; middle: Point }>(undefined);

  const penOf = (surface: HTMLCanvasElement) => {
    const pen = surface.getContext('2d')!;
    pen.setTransform(ratio, 0, 0, ratio, 0, 0);
    pen.beginPath();
    return Object.assign(pen, { lineCap: 'round', lineJoin: 'round', strokeStyle: ink, fillStyle: ink });
  };
  const press = (event: PadEvent) => {
    if (event.button !== 0 || stroke.current) return;
    const { currentTarget: surface, pointerId } = event;
    surface.setPointerCapture(pointerId);
    const point = pointOn(surface, event);
    stroke.current = { pointerId, last: point, middle: point };
    const pen = penOf(surface);
    pen.arc(...point, 1.4, 0, 2 * Math.PI);
    pen.fill();
    onInk();
  };
  const move = (event: PadEvent) => {
    const { currentTarget: surface, pointerId, pointerType, pressure } = event;
    if (stroke.current?.pointerId !== pointerId) return;
    const { last, middle } = stroke.current;
    const point = pointOn(surface, event);
    const nextMiddle: Point = [(last[0] + point[0]) / 2, (last[1] + point[1]) / 2];
    const pen = penOf(surface);
    pen.lineWidth = 1.6 + 2.4 * (pointerType === 'pen' && pressure ? pressure : 0.5);
    pen.moveTo(...middle);
    pen.quadraticCurveTo(...last, ...nextMiddle);
    pen.stroke();
    stroke.current = { pointerId, last: point, middle: nextMiddle };
  };
  const release = ({ currentTarget: surface, pointerId }: PadEvent) => {
    if (stroke.current?.pointerId !== pointerId) return;
    stroke.current = undefined;
    onStroke(surface);
  };
  const [before] = useState(drawn);
  useEffect(() => {
    if (!before) return;
    const picture = new Image();
    picture.onload = () => {
      const pen = canvas.current?.getContext('2d');
      pen?.resetTransform();
      pen?.drawImage(picture, 0, 0, pen.canvas.width, pen.canvas.height);
    };
    picture.src = before;
  }, [before, canvas]);

  useEffect(() => {
    const surface = canvas.current!;
    // The browser would take the end of a quick stroke for a swipe, and the next tap for stopping that.
    const keepStill = (event: TouchEvent) => event.preventDefault();
    surface.addEventListener('touchstart', keepStill, { passive: false });
    return () => surface.removeEventListener('touchstart', keepStill);
  }, [canvas]);

  return (
    <canvas
      ref={canvas}
      role="img"
      aria-label="Fläche zum Unterschreiben"
      width={Math.round(PAD_SIZE.width * ratio)}
      height={Math.round(PAD_SIZE.height * ratio)}
      // The white is only behind the canvas. Painted into it, it would cover the text below the signature.
      // On a phone held sideways, the whole of it has to fit above the buttons.
      className="mx-auto block aspect-[560/200] w-full max-w-[90dvh] cursor-crosshair touch-none rounded-field border border-line-strong bg-white"
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={release}
    />
  );
}
