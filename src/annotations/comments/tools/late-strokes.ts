/**
 * While an edit swaps the pages, nothing on them answers the pen, and a stroke that is being made would end half-way. Nor
 * does the engine draw where an earlier drawing lies: it would select and move that. Such strokes are shown and kept here,
 * and drawn as soon as the page takes them. Once the pen is put down it never does: they are written into the document.
 */

import { AnnotationEditorType } from 'pdfjs-dist';
import { nextFrame, pagesInPlace } from '../../../viewer/page-view/freeze-frame.ts';
import { wholeStrokes } from '../../../viewer/page-view/unfinished-drawing.ts';
import { getViewer, type ViewerEntry } from '../../../viewer/registry.ts';
import { contentCorner, pageAt } from '../../../viewer/selection/page-hit.ts';
import { stepsAskedFor } from '../../../viewer/undo-commands.ts';
import { readViewState } from '../../../viewer/view-store.ts';
import { isBeingChanged } from '../../../workspace/documents/document-task.ts';
import { takeUpDrawing } from '../../../workspace/documents/edit-document.ts';
import { runInOrder } from '../../../workspace/documents/waiting-commands.ts';
import { commentToolStore } from './comment-tool-store.ts';
import { EARLIER, isTap, selectEarlier } from './earlier-editors.ts';
import { type PenLook, strokeDrawing } from './stroke-drawing.ts';

/** Pixels from the corner of all that scrolls. */
interface Sample {
  x: number;
  y: number;
  /** The engine smooths a stroke by its speed. */
  timeStamp: number;
}

interface Stroke {
  samples: Sample[];
  pointer: Pick<PointerEventInit, 'pointerId' | 'pointerType' | 'width' | 'height'>;
  /** What took it when it began, if anything did. */
  layer: Element | undefined;
  /** The earlier drawing, text box or highlight that it began on. */
  beneath: HTMLElement | undefined;
  look: PenLook;
  preview: SVGSVGElement;
}

/** Milliseconds after the edit. A document that takes no drawings at all never answers. */
const LONGEST_WAIT = 5000;

function createPreview({ viewer }: ViewerEntry, { color, thickness }: PenLook): SVGSVGElement {
  const preview = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  preview.style.cssText =
    'position:absolute;top:0;left:0;width:1px;height:1px;overflow:visible;pointer-events:none;z-index:16';
  const line = document.createElementNS(preview.namespaceURI, 'polyline');
  const look = { fill: 'none', stroke: color, 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };
  for (const [name, value] of Object.entries({ ...look, 'stroke-width': thickness * viewer.currentScale }))
    line.setAttribute(name, `${value}`);
  preview.append(line);
  return preview;
}

const isLate = ({ layer }: Stroke) => !layer || !wholeStrokes.has(layer);

/** For as long as the pen is in hand. */
export function keepLateStrokes(documentId: string, signal: AbortSignal): void {
  const entry = getViewer(documentId);
  if (!entry) return;
  const { container } = entry;
  let stroke: Stroke | null = null;
  let isDrawing = false;

  const layerAt = (clientX: number, clientY: number) =>
    readViewState(documentId).editorMode === AnnotationEditorType.INK
      ? pageAt(container, clientX, clientY)?.querySelector('.annotationEditorLayer.inkEditing')
      : undefined;

  const addSample = ({ clientX, clientY, timeStamp }: PointerEvent) => {
    const [left, top] = contentCorner(container);
    const { samples, preview } = stroke!;
    samples.push({ x: clientX - left, y: clientY - top, timeStamp });
    if (!isLate(stroke!)) return;
    if (!preview.isConnected) container.append(preview);
    preview.firstElementChild!.setAttribute('points', samples.map(({ x, y }) => `${x},${y}`).join(' '));
  };

  const draw = ({ samples, pointer }: Stroke): boolean => {
    const [left, top] = contentCorner(container);
    const layer = layerAt(samples[0].x + left, samples[0].y + top);
    if (!layer) return false;
    isDrawing = true;
    for (const [index, { x, y, timeStamp }] of [...samples, samples.at(-1)!].entries()) {
      const type = index === 0 ? 'pointerdown' : index < samples.length ? 'pointermove' : 'pointerup';
      const place = { clientX: x + left, clientY: y + top };
      const event = new PointerEvent(type, { ...pointer, ...place, isPrimary: true, bubbles: true });
      layer.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }));
    }
    isDrawing = false;
    return true;
  };

  /** A tap selects what lies there. */
  const select = (beneath: HTMLElement, { clientX, clientY }: PointerEvent, pointer: Stroke['pointer']) => {
    isDrawing = true;
    selectEarlier(beneath, { ...pointer, clientX, clientY });
    isDrawing = false;
  };

  const drawOnceReady = async (own: Stroke) => {
    let latest = performance.now() + LONGEST_WAIT;
    while (!signal.aborted && performance.now() < latest) {
      // The settings of the pen come one turn after the pen.
      await nextFrame();
      if (isBeingChanged(documentId) || stroke) latest = performance.now() + LONGEST_WAIT;
      // The engine knows one pen only.
      else if (draw(own)) return own.preview.remove();
    }
    await pagesInPlace(container);
    const drawing = strokeDrawing(entry, own.samples, own.look);
    // The document has it in its queue, in which saving waits.
    if (drawing) void takeUpDrawing(documentId, drawing);
    own.preview.remove();
  };

  const onDown = (event: PointerEvent) => {
    const { clientX, clientY, pointerId, pointerType, width, height } = event;
    const target = event.target as Element;
    if (isDrawing || event.button !== 0) return;
    // Two fingers zoom, whatever the first one has begun.
    if (stroke && !event.isPrimary && isLate(stroke)) {
      stroke.preview.remove();
      stroke = null;
    }
    // The second finger of a pinch would select what it touches, and the next stroke there would move that.
    if (!event.isPrimary && target.closest(EARLIER)) event.stopPropagation();
    if (stroke || !event.isPrimary) return;
    if (!pageAt(container, clientX, clientY, '.page') || target.closest('button')) return;
    // Undo that waits for an edit would take this one back.
    const layer = stepsAskedFor(documentId) ? undefined : (layerAt(clientX, clientY) ?? undefined);
    const beneath = layer && target !== layer ? target.closest<HTMLElement>(EARLIER) : undefined;
    // What is selected shows its frame, and is there to be moved.
    if (beneath === null || beneath?.matches('.selectedEditor')) return;
    const pointer = { pointerId, pointerType, width, height };
    const { pen, width: penWidth } = commentToolStore.getState();
    const look = { color: pen, thickness: Number(penWidth) * 2 };
    const preview = createPreview(entry, look);
    stroke = { samples: [], pointer, layer: beneath ? undefined : layer, beneath, look, preview };
    if (stroke.layer) wholeStrokes.add(stroke.layer);
    else event.stopPropagation();
    addSample(event);
  };
  const onMove = (event: PointerEvent) => {
    if (!isDrawing && event.pointerId === stroke?.pointer.pointerId) addSample(event);
  };
  const onEnd = (event: PointerEvent) => {
    if (isDrawing || event.pointerId !== stroke?.pointer.pointerId) return;
    const ended = stroke;
    stroke = null;
    const isTaken = ended.layer && wholeStrokes.delete(ended.layer);
    // A second finger, which makes it a pinch, ends it on the window instead of a page.
    const isPinch = ended.beneath && event.target === window;
    if (isTaken || isPinch || event.type === 'pointercancel') return ended.preview.remove();
    if (ended.beneath?.isConnected && isTap(ended.samples)) {
      ended.preview.remove();
      return select(ended.beneath, event, ended.pointer);
    }
    void runInOrder(documentId, () => drawOnceReady(ended));
  };
  /** Otherwise the browser would select text, or scroll by finger. */
  const keepStill = (event: Event) => {
    if (stroke && !stroke.layer) event.preventDefault();
  };

  const options = { signal, capture: true };
  container.addEventListener('pointerdown', onDown, options);
  container.addEventListener('mousedown', keepStill, options);
  container.addEventListener('touchstart', keepStill, { ...options, passive: false });
  window.addEventListener('pointermove', onMove, options);
  window.addEventListener('pointerup', onEnd, options);
  window.addEventListener('pointercancel', onEnd, options);
}
