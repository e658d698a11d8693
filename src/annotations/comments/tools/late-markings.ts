/**
 * While an edit swaps the pages, the marker draws nothing beside text. Such strokes are kept here, and drawn as soon as the
 * page takes them. Once the marker is put down it never does: they are written into the document as pale strokes. Text that
 * was dragged over is marked like any other selection.
 */

import { AnnotationEditorType } from 'pdfjs-dist';
import { nextFrame, pagesInPlace } from '../../../viewer/page-view/freeze-frame.ts';
import { getViewer } from '../../../viewer/registry.ts';
import { beginPress, isNear, type MarkingPress } from '../../../viewer/selection/marking-press.ts';
import { contentCorner, pageAt } from '../../../viewer/selection/page-hit.ts';
import { seenPlace } from '../../../viewer/selection/seen-place.ts';
import { readViewState } from '../../../viewer/view-store.ts';
import { isBeingChanged } from '../../../workspace/documents/document-task.ts';
import { takeUpDrawing } from '../../../workspace/documents/edit-document.ts';
import { runInOrder } from '../../../workspace/documents/waiting-commands.ts';
import { commentToolStore } from './comment-tool-store.ts';
import { strokeDrawing } from './stroke-drawing.ts';

interface Stroke extends MarkingPress {
  /** Pixels from the corner of all that scrolls. */
  samples: { x: number; y: number }[];
  /** "#rrggbb" */
  color: string;
}

/** Points, as the engine's marker. */
const THICKNESS = 12;
const OPACITY = 0.5;

/** Milliseconds after the edit. A document that takes no drawings at all never answers. */
const LONGEST_WAIT = 5000;

/** For as long as the marker is in hand. */
export function keepLateMarkings(documentId: string, signal: AbortSignal): void {
  const entry = getViewer(documentId);
  if (!entry) return;
  const { container } = entry;
  let stroke: Stroke | null = null;
  let isDrawing = false;

  const draw = ({ samples, event: { pointerId, pointerType } }: Stroke): boolean => {
    if (readViewState(documentId).editorMode !== AnnotationEditorType.HIGHLIGHT) return false;
    const [left, top] = contentCorner(container);
    const places = samples.map(({ x, y }) => ({ clientX: x + left, clientY: y + top }));
    const page = pageAt(container, places[0].clientX, places[0].clientY);
    const layer = page?.querySelector('.textLayer.highlighting:not([hidden])');
    if (!layer) return false;
    const send = (type: string, place: object) =>
      layer.dispatchEvent(new PointerEvent(type, { ...place, pointerId, pointerType, isPrimary: true, bubbles: true }));
    isDrawing = true;
    send('pointerdown', places[0]);
    for (const place of places) send('pointermove', place);
    send('pointerup', places.at(-1)!);
    isDrawing = false;
    return true;
  };

  const drawOnceReady = async (own: Stroke, isOnText: Promise<boolean>) => {
    if (await isOnText) return;
    let latest = performance.now() + LONGEST_WAIT;
    while (!signal.aborted && performance.now() < latest) {
      // The colour of the marker comes one turn after the marker.
      await nextFrame();
      if (isBeingChanged(documentId) || stroke) latest = performance.now() + LONGEST_WAIT;
      else if (draw(own)) return;
    }
    await pagesInPlace(container);
    const drawing = strokeDrawing(entry, own.samples, { color: own.color, thickness: THICKNESS });
    // The document has it in its queue, in which saving waits.
    if (drawing) void takeUpDrawing(documentId, { ...drawing, opacity: OPACITY });
  };

  const addSample = ({ clientX, clientY }: PointerEvent) => {
    const [left, top] = contentCorner(container);
    stroke!.samples.push({ x: clientX - left, y: clientY - top });
  };
  const onDown = (event: PointerEvent) => {
    if (isDrawing || !event.isPrimary) return;
    const press = beginPress(documentId, event);
    stroke = press?.isEarly ? { ...press, samples: [], color: commentToolStore.getState().highlight } : null;
    if (!stroke) return;
    addSample(event);
    // The page that is about to go would begin to draw.
    if ((event.target as Element).matches('.textLayer')) event.stopPropagation();
  };
  const onMove = (event: PointerEvent) => {
    if (!isDrawing && stroke) addSample(event);
  };
  const onEnd = (event: PointerEvent) => {
    if (isDrawing || !stroke) return;
    const own = stroke;
    stroke = null;
    const end = seenPlace(entry, event);
    if (!own.start || !end || event.type === 'pointercancel' || isNear(own.event, event)) return;
    const { start } = own;
    const isOnText = import('../../../viewer/selection/text-at-places.ts').then(
      async ({ draggedText }) => (await draggedText(documentId, start, end, true)).length > 0,
    );
    void runInOrder(documentId, () => drawOnceReady(own, isOnText));
  };

  const options = { signal, capture: true };
  container.addEventListener('pointerdown', onDown, options);
  window.addEventListener('pointermove', onMove, options);
  window.addEventListener('pointerup', onEnd, options);
  window.addEventListener('pointercancel', onEnd, options);
}
