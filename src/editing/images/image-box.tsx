/** The box around one image: drag it, pull its corner, use the keys or the toolbar above it. */

import type { PageViewport } from 'pdfjs-dist';
import { type KeyboardEvent, type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { ImagePlacement } from '../../pdf/content/image-placements.ts';
import { type Matrix, multiplyMatrix, scaleAboutPoint, translateMatrix } from '../../pdf/geometry/matrix.ts';
import { classes } from '../../ui/controls/classes.ts';
import { notify } from '../../ui/notify.ts';
import { useSecondFinger } from '../../ui/use-second-finger.ts';
import { focusPages } from '../../viewer/view-commands.ts';
import { CropOverlay } from './crop-overlay.tsx';
import { cropFromScreen } from './crop-rect.ts';
import { clipToPage, frameCenter, frameViewportBox, type ScreenBox, seenOffset } from './image-geometry.ts';
import { writeMove } from './image-moves.ts';
import { ImageToolbar } from './image-toolbar.tsx';
import { useGhost } from './use-ghost.ts';
import type { PageImages } from './use-page-images.ts';

/** Where a page lies in the scrolled content of its view. */
export interface PagePlace {
  viewport: PageViewport;
  offset: { x: number; y: number };
}

/** Pixels: a shorter way is a click. */
const SHORTEST_DRAG = 2;
const SMALLEST_SCALE = 0.05;

const ARROWS: Record<string, readonly [right: number, up: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, 1],
  ArrowDown: [0, -1],
};

interface Drag {
  kind: 'move' | 'resize';
  pointerId: number;
  startX: number;
  startY: number;
  dx: number;
  dy: number;
}

export interface ImageBoxProps {
  viewId: string;
  /** 1-based. */
  page: number;
  image: ImagePlacement;
  place: PagePlace;
  pageImages: PageImages;
  isSelected: boolean;
  /** The middle of the image to select, or null. */
  select: (at: readonly [x: number, y: number] | null) => void;
}

const dragScale = ({ dx, dy }: Drag, { width, height }: ScreenBox) =>
  Math.max(SMALLEST_SCALE, (width + dx) / width, (height + dy) / height);

export function ImageBox({ viewId, page, image, place, pageImages, isSelected, select }: ImageBoxProps) {
  const { viewport, offset } = place;
  const [drag, setDrag] = useState<Drag | null>(null);
  const [isCropping, setCropping] = useState(false);
  const boxRef = useRef<HTMLButtonElement>(null);
  const box = frameViewportBox(image.frame, viewport);
  const ghost = useGhost(viewId, page, pageImages.isWriting);

  useEffect(() => {
    if (isSelected && !isCropping) boxRef.current?.focus({ preventScroll: true });
  }, [isSelected, isCropping]);

  // Deleted or put down by key, it would take the focus along.
  useLayoutEffect(() => () => void (document.activeElement === boxRef.current && focusPages(viewId)), [viewId]);

  const reframe = (label: string, frame: Matrix, soon = false) => {
    select(frameCenter(frame));
    pageImages.reframe(image, label, frame, soon);
  };

  const press = (event: PointerEvent<HTMLElement>, kind: Drag['kind']) => {
    // A finger may only want to scroll; its tap selects.
    const mayScroll = event.pointerType === 'touch' && !isSelected;
    if (event.button !== 0 || !event.isPrimary || pageImages.isReading || mayScroll) return;
    event.stopPropagation();
    select(frameCenter(image.frame));
    event.currentTarget.setPointerCapture(event.pointerId);
    setDrag({ kind, pointerId: event.pointerId, startX: event.clientX, startY: event.clientY, dx: 0, dy: 0 });
  };
  const move = (event: PointerEvent) => {
    if (drag?.pointerId !== event.pointerId) return;
    const [dx, dy] = [event.clientX - drag.startX, event.clientY - drag.startY];
    if (Math.hypot(dx, dy) > SHORTEST_DRAG) ghost.take(box);
    setDrag({ ...drag, dx, dy });
  };
  const release = () => {
    if (!drag) return;
    setDrag(null);
    const { kind, dx, dy } = drag;
    const corner = viewport.convertToPdfPoint(box.left, box.top) as [number, number];
    if (kind === 'resize') {
      const scale = dragScale(drag, box);
      if (Math.abs(scale - 1) > 0.01) reframe('Bildgröße ändern', scaleAboutPoint(image.frame, scale, corner));
      else ghost.drop();
    } else if (Math.hypot(dx, dy) > SHORTEST_DRAG) {
      const [x, y] = viewport.convertToPdfPoint(box.left + dx, box.top + dy);
      reframe('Bild verschieben', translateMatrix(image.frame, x - corner[0], y - corner[1]));
    } else ghost.drop();
  };
  const cancel = () => {
    setDrag(null);
    ghost.drop();
  };
  useSecondFinger(drag !== null, cancel);

  const remove = () => {
    select(null);
    pageImages.edit(image, 'Bild löschen', { isRemoved: true }, null);
  };

  const pressKey = (event: KeyboardEvent) => {
    const isPlain = isSelected && !event.ctrlKey && !event.metaKey && !event.altKey;
    const step = isPlain ? ARROWS[event.key] : undefined;
    // Whatever else the key does, an undo for instance, finds the move written.
    if (!step && event.key !== 'Shift') void writeMove();
    if (!isPlain || pageImages.isReading) return;
    if (drag) {
      // Let go of now, the image stays where it was.
      if (event.key === 'Escape') cancel();
    } else if (step) {
      const length = event.shiftKey ? 10 : 1;
      const [dx, dy] = seenOffset([step[0] * length, step[1] * length], viewport.rotation);
      ghost.take(box);
      reframe('Bild verschieben', translateMatrix(image.frame, dx, dy), true);
    } else if (event.key === 'Delete' || event.key === 'Backspace') remove();
    else if (event.key === 'Escape') select(null);
    else return;
    event.preventDefault();
    event.stopPropagation();
  };

  const crop = (area: ScreenBox | null) => {
    setCropping(false);
    const rect = area && cropFromScreen(area, frameViewportBox(image.matrix, viewport), image.matrix, viewport);
    const frame = rect ? multiplyMatrix([rect[2], 0, 0, rect[3], rect[0], rect[1]], image.matrix) : image.matrix;
    select(frameCenter(frame));
    const label = rect ? 'Bild zuschneiden' : 'Zuschnitt aufheben';
    pageImages.edit(image, label, { crop: rect }, { ...image, clip: rect, frame });
    // An identity card that is cropped to its name would still go out whole.
    if (rect) notify.info('Der abgeschnittene Teil bleibt in der Datei. „Ganzes Bild zeigen“ holt ihn zurück.');
  };

  if (isCropping && isSelected) {
    const whole = frameViewportBox(image.matrix, viewport);
    const initial = { ...box, left: box.left - whole.left, top: box.top - whole.top };
    return (
      <CropOverlay
        viewId={viewId}
        box={{ ...whole, left: whole.left + offset.x, top: whole.top + offset.y }}
        initial={initial}
        isCropped={image.clip !== null}
        onApply={crop}
        onCancel={() => setCropping(false)}
      />
    );
  }

  const shown = { ...box, left: box.left + offset.x, top: box.top + offset.y };
  if (drag?.kind === 'move') Object.assign(shown, { left: shown.left + drag.dx, top: shown.top + drag.dy });
  if (drag?.kind === 'resize') {
    const scale = dragScale(drag, box);
    Object.assign(shown, { width: box.width * scale, height: box.height * scale });
  }
  const name = `Bild auf Seite ${page}, ${image.pixels[0]} × ${image.pixels[1]} Pixel`;
  return (
    <>
      <button
        ref={boxRef}
        type="button"
        aria-label={image.clip ? `${name}, zugeschnitten` : name}
        aria-pressed={isSelected}
        className={classes('pv-image-control pv-image-box', isSelected && 'pv-selected', drag && 'pv-dragged')}
        style={drag ? shown : { ...shown, clipPath: clipToPage(box, viewport) }}
        onPointerDown={(event) => press(event, 'move')}
        onPointerMove={move}
        onPointerUp={release}
        onPointerCancel={cancel}
        onKeyDown={pressKey}
        onClick={() => !isSelected && select(frameCenter(image.frame))}
      >
        <span ref={ghost.ref} aria-hidden className="pv-image-ghost" />
      </button>
      {isSelected && (
        <span
          aria-hidden
          className="pv-image-control pv-image-handle"
          style={{ left: shown.left + shown.width, top: shown.top + shown.height }}
          onPointerDown={(event) => press(event, 'resize')}
          onPointerMove={move}
          onPointerUp={release}
          onPointerCancel={cancel}
        />
      )}
      {isSelected && !drag && (
        <ImageToolbar
          image={image}
          page={page}
          viewId={viewId}
          box={shown}
          turn={viewport.rotation}
          reframe={reframe}
          pageImages={pageImages}
          boxRef={boxRef}
          onCrop={() => setCropping(true)}
          onDelete={remove}
        />
      )}
    </>
  );
}
