/**
 * What is being drawn with the pen. The engine takes the strokes only when the pen is put down: until then they are kept as
 * a draft, and the document counts as changed.
 */

import { AnnotationEditorType, AnnotationEditorUIManager } from 'pdfjs-dist';
import { hexToRgb } from '../../pdf/geometry/colors.ts';
import { noteUnfinished, takeUpDrawing } from '../../workspace/documents/edit-document.ts';
import { registerDraftEditor } from '../../workspace/documents/open-drafts.ts';
import { beginStroke, watchPointers } from './drawing-pointers.ts';
import { marksOf } from './pen-marks.ts';
import { type ScaledPen, scaleStrokes, scaleStrokesInDocument } from './pen-scale.ts';

interface Stroke {
  line: ArrayLike<number>;
  points: ArrayLike<number>;
}

interface Strokes {
  isEmpty: () => boolean;
  getLastElement: () => Stroke | undefined;
  removeLastElement: () => unknown;
  /** Gives what to show of all strokes. */
  setLastElement: (stroke: Stroke) => object;
  /** Ends the drawing, so only a copy may be asked. */
  getOutlines: (...size: number[]) => Outlines;
}

interface Outlines {
  serialize: (page: number[], asLists: boolean) => { lines: number[][]; points: number[][]; rect: number[] };
}

/** The page that is drawn on. */
interface Layer {
  div: HTMLElement;
  pageIndex: number;
  scale: number;
  viewport: {
    rotation: number;
    userUnit: number;
    rawDims: Record<'pageWidth' | 'pageHeight' | 'pageX' | 'pageY', number>;
  };
  endDrawingSession: (isUnselected: boolean) => unknown;
  drawLayer: { updateProperties: (id: number, look: object) => void };
  createAndAddNewEditor: (place: object, isCentered: boolean, drawing: object) => unknown;
}

/** The engine's class of pen drawings. */
interface Pen extends ScaledPen {
  _type: string;
  _INNER_MARGIN: number;
  _currentDrawId: number;
  createDrawerInstance: (start: object) => Strokes;
  getDefaultDrawingOptions: () => { stroke: string; 'stroke-opacity': number; 'stroke-width': number };
  startDrawing: (
    layer: Layer,
    uiManager: Parameters<ScaledPen['deserialize']>[2],
    isLTR: boolean,
    event: PointerEvent,
  ) => void;
  _endDraw: (event: PointerEvent | null) => void;
  endDrawing: (isUnselected: boolean) => unknown;
}

interface Drawing {
  documentId: string;
  layer: Layer;
  strokes: Strokes;
  makeEmpty: () => Strokes;
  /** A stroke is being made. Until it ends, none can be read. */
  isPenDown: boolean;
  /** As last read. */
  record: object | null;
}

let drawing: Drawing | null = null;
let pen: Pen;

/** Layers with a stroke that is made anew as a whole if the drawing has to end before it. */
export const wholeStrokes = new WeakSet<Element>();

function allStrokes(strokes: Strokes): Stroke[] {
  const taken: Stroke[] = [];
  for (let last = strokes.getLastElement(); last; last = strokes.getLastElement()) {
    taken.unshift(last);
    strokes.removeLastElement();
  }
  for (const stroke of taken) strokes.setLastElement(stroke);
  return taken;
}

/** In pixels. */
function pageSize({ scale, viewport: { rawDims } }: Layer): [width: number, height: number] {
  return [rawDims.pageWidth * scale, rawDims.pageHeight * scale];
}

function outlinesOf({ layer, makeEmpty }: Drawing, strokes: readonly Stroke[]): Outlines {
  const copy = makeEmpty();
  copy.removeLastElement();
  for (const { line, points } of strokes) {
    copy.setLastElement({ line: Float32Array.from(line), points: Float32Array.from(points) });
  }
  return copy.getOutlines(...pageSize(layer), layer.scale, pen._INNER_MARGIN);
}

/** As the engine would hold it if the pen were put down now. */
function recordOf(now: Drawing): object | null {
  const { layer } = now;
  const drawn = allStrokes(now.strokes);
  if (drawn.length === 0) return null;
  const { rotation, rawDims } = layer.viewport;
  const { pageX, pageY, pageWidth, pageHeight } = rawDims;
  const { scale } = layer;
  const outlines = outlinesOf(now, drawn);
  const { lines, points, rect } = outlines.serialize([pageX, pageY, pageWidth, pageHeight], true);
  const look = pen.getDefaultDrawingOptions();
  const margin = pen._INNER_MARGIN / scale;
  return {
    annotationType: AnnotationEditorType.INK,
    pageIndex: layer.pageIndex,
    rect: rect.map((side, index) => (index < 2 ? side - margin : side + margin)),
    rotation,
    color: hexToRgb(look.stroke).map((part) => Math.round(part * 255)),
    opacity: look['stroke-opacity'],
    thickness: look['stroke-width'],
    paths: { lines, points },
  };
}

/** Leaves the last mark to the engine, and makes drawings of the others. */
function takeMarksApart(now: Drawing): void {
  const { layer, strokes } = now;
  const drawn = allStrokes(strokes);
  const marks = marksOf(drawn, pageSize(layer));
  const last = marks.pop();
  if (!last || marks.length === 0) return;
  for (const mark of marks) {
    layer.createAndAddNewEditor({ offsetX: 0, offsetY: 0 }, false, {
      drawOutlines: outlinesOf(now, mark),
      drawingOptions: pen.getDefaultDrawingOptions(),
    });
  }
  for (const _ of drawn) strokes.removeLastElement();
  for (const stroke of last) layer.drawLayer.updateProperties(pen._currentDrawId, strokes.setLastElement(stroke));
}

const drawingOn = (documentId: string) => (drawing?.documentId === documentId ? drawing : null);

registerDraftEditor({
  name: 'drawing',
  isTyping: (documentId) => drawingOn(documentId)?.strokes.isEmpty() === false,
  record: (documentId) => {
    const now = drawingOn(documentId);
    if (now && !now.isPenDown) now.record = recordOf(now);
    return now?.record;
  },
  reopen: takeUpDrawing,
  write: async (documentId) => {
    // Selected, it would take the next strokes for a drag.
    drawingOn(documentId)?.layer.endDrawingSession(true);
  },
  // Whatever is drawn can be taken, so nothing is ever left to discard.
  discard: () => {},
});

function follow(): void {
  const { createDrawerInstance, startDrawing, _endDraw, endDrawing } = pen;
  pen.createDrawerInstance = function (start) {
    const strokes = createDrawerInstance.call(this, start);
    const { parent: layer } = start as { parent: Layer };
    const documentId = layer.div.closest<HTMLElement>('[data-document]')?.dataset.document;
    const makeEmpty = () => createDrawerInstance.call(this, { ...start, timeStamp: undefined });
    drawing = documentId ? { documentId, layer, strokes, makeEmpty, isPenDown: true, record: null } : null;
    return strokes;
  };
  pen.startDrawing = function (...start) {
    const [layer, manager, , event] = start;
    scaleStrokes(this, layer, manager);
    const isTaken = () => layer.div.classList.contains('drawing');
    const isBegun = beginStroke(event, isTaken, () => startDrawing.apply(this, start));
    if (drawing && isBegun) drawing.isPenDown = true;
  };
  pen._endDraw = function (event) {
    _endDraw.call(this, event);
    if (!drawing) return;
    drawing.isPenDown = false;
    noteUnfinished(drawing.documentId);
  };
  pen.endDrawing = function (isUnselected) {
    // Selecting the drawing would take the focus away from the field that was just pressed.
    const isLeft = !drawing?.layer.div.contains(document.activeElement);
    if (drawing?.isPenDown && wholeStrokes.delete(drawing.layer.div)) drawing.strokes.removeLastElement();
    else if (drawing && !drawing.isPenDown) takeMarksApart(drawing);
    drawing = null;
    return endDrawing.call(this, isUnselected || isLeft);
  };
}

/** Has to be called before the first page is there. */
export function keepUnfinishedDrawings(): void {
  const { prototype } = AnnotationEditorUIManager;
  const { registerEditorTypes } = prototype;
  prototype.registerEditorTypes = function register(this: AnnotationEditorUIManager, types: Pen[]) {
    if (!pen) {
      pen = types.find(({ _type }) => _type === 'ink')!;
      follow();
      watchPointers();
      scaleStrokesInDocument(pen);
    }
    registerEditorTypes.call(this, types);
  };
}
