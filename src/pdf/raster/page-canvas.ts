/** A page drawn on a white canvas that lives only as long as it is used, and the same canvas as a picture file. */

import { AnnotationMode, OPS, type PageViewport, type PDFPageProxy, type RenderTask } from 'pdfjs-dist';
import { fromBase64 } from '../../formats/bytes.ts';
import { breathe } from '../pause.ts';

/** 160 MB at four bytes each. */
const MAX_PIXELS = 40_000_000;
/** A canvas with a longer side stays empty without saying so. */
const MAX_SIDE = 32_000;
/** What every device can draw on. On phones and tablets, Safari leaves larger canvases empty without saying so. */
const SAFE_PIXELS = 16_000_000;

/** Pixels per point, the width in pixels, or the longer side in pixels. */
type CanvasSize = { scale: number } | { width: number } | { longSide: number };

export type PageCanvasOptions = CanvasSize & {
  /** Degrees, instead of the page's own turn: 0 draws it as its coordinates run. */
  rotation?: number;
  /** The scale is lowered until the page fits; rounding may add a row and a column. 40 million when absent. */
  maxPixels?: number;
  /** How the sides become whole pixels; up when absent. */
  rounding?: 'up' | 'nearest';
  /** False leaves out comments and form fields; `typed` also shows what was entered since the document was opened. */
  annotations?: boolean | 'typed';
  /** `print` shows the annotations and layers that a printout has. Not needed for hidden windows. */
  intent?: 'display' | 'print';
  /** Enlarged pictures are smoothed, where they would show their pixels as blocks. */
  smooth?: boolean;
  /**
   * For who only looks for lines and signs. The engine draws every shape of a knockout group on a canvas of its own,
   * which takes minutes for the drawings of office programs.
   */
  withoutKnockout?: boolean;
  /** Leaves out letters, such as those typed onto a scan. */
  withoutText?: boolean;
  signal?: AbortSignal;
};

export interface PageCanvas {
  canvas: HTMLCanvasElement;
  /** Made for reading pixels; its transform is the identity. */
  context: CanvasRenderingContext2D;
  /** Turns points into pixels and back. Its `scale` is the one really used. */
  viewport: PageViewport;
}

function viewportOf(page: PDFPageProxy, options: PageCanvasOptions): PageViewport {
  const { rotation, maxPixels = MAX_PIXELS } = options;
  const { width, height } = page.getViewport({ scale: 1, rotation });
  const longSide = Math.max(width, height);
  const wanted =
    'scale' in options ? options.scale : 'width' in options ? options.width / width : options.longSide / longSide;
  const scale = Math.min(wanted, Math.sqrt(maxPixels / (width * height)), MAX_SIDE / longSide);
  return page.getViewport({ scale, rotation });
}

type BeginGroup = (this: object, index: number, group: { knockout?: boolean }) => void;

/** What the engine draws with, and calls by the numbers of its operators. */
type Drawing = Record<typeof OPS.beginGroup, BeginGroup>;

function drawGroupsWhole(drawing: Drawing): void {
  if (Object.hasOwn(drawing, OPS.beginGroup)) return;
  const begin = drawing[OPS.beginGroup];
  drawing[OPS.beginGroup] = function (index, group) {
    begin.call(this, index, { ...group, knockout: false });
  };
}

/** The engine waits for animation frames, of which a hidden window has none. It has no public switch for that. */
function goOnWithoutFrames(task: RenderTask, { smooth, withoutKnockout }: PageCanvasOptions): void {
  const inner = task._internalRenderTask as unknown as { gfx: Drawing };
  Object.assign(inner, { _useRequestAnimationFrame: false });
  task.onContinue = (next: () => void) => {
    // It smooths a picture only as long as its pixels are no larger than the screen's.
    if (smooth) Object.assign(inner.gfx, { pixelRatio: Infinity });
    if (withoutKnockout) drawGroupsWhole(inner.gfx);
    void breathe().then(next);
  };
}

const isNoText = (index: number, { fnArray }: { fnArray: readonly number[] }) => fnArray[index] !== OPS.showText;

async function draw(page: PDFPageProxy, { canvas, viewport }: PageCanvas, options: PageCanvasOptions): Promise<void> {
  const { annotations = true, intent, withoutText, signal } = options;
  signal?.throwIfAborted();
  const shown = annotations === 'typed' ? AnnotationMode.ENABLE_STORAGE : AnnotationMode.ENABLE;
  const annotationMode = annotations ? shown : AnnotationMode.DISABLE;
  const operationsFilter = withoutText ? isNoText : undefined;
  const task = page.render({ canvas, viewport, intent, annotationMode, operationsFilter, background: '#ffffff' });
  goOnWithoutFrames(task, options);
  const cancel = () => task.cancel();
  signal?.addEventListener('abort', cancel);
  try {
    await task.promise;
  } catch (error) {
    signal?.throwIfAborted();
    throw error;
  } finally {
    signal?.removeEventListener('abort', cancel);
  }
}

/** In milliseconds. */
const KEPT_FOR = 2000;
const MOST_KEPT = 2;
const MOST_KEPT_PIXELS = 10_000_000;
const kept: HTMLCanvasElement[] = [];
let freeing: ReturnType<typeof setTimeout> | undefined;

function freePixels(canvas: HTMLCanvasElement): void {
  canvas.width = 0;
  canvas.height = 0;
}

/** Getting new memory can take longer than drawing the page, so that of the last pages is used again for the next. */
function takeCanvas(width: number, height: number): HTMLCanvasElement {
  const at = kept.findIndex((canvas) => canvas.width === width && canvas.height === height);
  const canvas = at < 0 ? document.createElement('canvas') : kept.splice(at, 1)[0];
  // Setting the size also clears a canvas and its context.
  return Object.assign(canvas, { width, height });
}

function keepCanvas(canvas: HTMLCanvasElement): void {
  if (canvas.width * canvas.height > MOST_KEPT_PIXELS) freePixels(canvas);
  else kept.unshift(canvas);
  kept.splice(MOST_KEPT).forEach(freePixels);
  clearTimeout(freeing);
  freeing = setTimeout(() => kept.splice(0).forEach(freePixels), KEPT_FOR);
}

function staysEmpty(canvas: HTMLCanvasElement): boolean {
  if (canvas.width * canvas.height <= SAFE_PIXELS) return false;
  const context = canvas.getContext('2d', { willReadFrequently: true });
  context?.fillRect(0, 0, 1, 1);
  return context?.getImageData(0, 0, 1, 1).data[3] === 0;
}

/**
 * Draws the page and hands it to `use`, whose canvas is gone when that has ended. Whoever walks a document that no view
 * shows calls `page.cleanup()` afterwards, or the engine keeps every page's pictures.
 */
export async function withPageCanvas<T>(
  page: PDFPageProxy,
  options: PageCanvasOptions,
  use: (drawn: PageCanvas) => T | Promise<T>,
): Promise<T> {
  // 900 / 842 × 842 may come out a hair above 900.
  const round = options.rounding === 'nearest' ? Math.round : (side: number) => Math.ceil(side - 1e-6);
  const canvasFor = ({ width, height }: PageViewport) =>
    takeCanvas(Math.max(1, round(width)), Math.max(1, round(height)));
  let viewport = viewportOf(page, options);
  let canvas = canvasFor(viewport);
  if (staysEmpty(canvas)) {
    freePixels(canvas);
    viewport = viewportOf(page, { ...options, maxPixels: SAFE_PIXELS });
    canvas = canvasFor(viewport);
  }
  try {
    // With alpha: on an opaque canvas the browser may smooth letters with coloured fringes.
    const context = canvas.getContext('2d', { willReadFrequently: true });
    if (!context) throw new Error('Für das Bild der Seite reicht der Speicher nicht.');
    const drawn = { canvas, context, viewport };
    await draw(page, drawn, options);
    const result = await use(drawn);
    keepCanvas(canvas);
    return result;
  } catch (error) {
    freePixels(canvas);
    throw error;
  }
}

/** In pixels. A thumbnail is encoded far sooner than a busy window has an idle moment. */
const SMALL_PICTURE = 320_000;

/** The canvas as a file. `quality` runs from 0 to 1 and counts for JPEG only. */
export async function encodeCanvas(
  canvas: HTMLCanvasElement,
  type: 'image/png' | 'image/jpeg',
  quality?: number,
): Promise<Uint8Array<ArrayBuffer>> {
  // `toBlob` works in idle time, which a hidden window hardly gets; there nobody minds the blocking way.
  if (document.hidden || canvas.width * canvas.height <= SMALL_PICTURE) {
    const bytes = fromBase64(canvas.toDataURL(type, quality).split(',')[1]);
    if (bytes.length > 0) return bytes;
  } else {
    const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, type, quality));
    if (blob) return new Uint8Array(await blob.arrayBuffer());
  }
  throw new Error('Die Seite ließ sich nicht als Bild speichern.');
}
