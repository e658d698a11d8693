/** Small pictures of pages: each drawn once per engine document and state of its fields, two at a time over all documents. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { encodeCanvas, withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import { pendingInputKey } from '../../workspace/documents/pending-input.ts';
import { isPageInView } from '../registry.ts';

/** CSS pixels. */
export const THUMBNAIL_WIDTH = 132;

const LIMIT = 2;
let running = 0;
const waiting: (() => void)[] = [];

/** Runs a task as soon as fewer than two others run, in the order of the calls. */
export async function runThrottled<T>(task: () => Promise<T>): Promise<T> {
  if (running >= LIMIT) await new Promise<void>((start) => waiting.push(start));
  else running++;
  try {
    return await task();
  } finally {
    // The place goes straight to the next one, so that nobody new can take it in between.
    const next = waiting.shift();
    if (next) next();
    else running--;
  }
}

interface Picture {
  address: Promise<string>;
  /** Of everybody who asked for it; nothing from who can't change their mind. */
  wishes: (AbortSignal | undefined)[];
}

/** By "page:width:extra rotation", and behind that a number for what was typed. */
type Pictures = Map<string, Picture>;

const thumbnailCache = new WeakMap<PDFDocumentProxy, Pictures>();

function picturesOf(proxy: PDFDocumentProxy): Pictures {
  const known = thumbnailCache.get(proxy);
  if (known) return known;
  const pictures: Pictures = new Map();
  thumbnailCache.set(proxy, pictures);
  releaseWith(proxy, pictures);
  return pictures;
}

/** A picture's address holds its data until it is released. Nobody else learns when an engine document ends. */
function releaseWith({ loadingTask }: PDFDocumentProxy, pictures: Pictures): void {
  const { destroy } = loadingTask;
  loadingTask.destroy = () => {
    for (const { address } of pictures.values()) address.then(URL.revokeObjectURL, () => {});
    pictures.clear();
    return destroy.call(loadingTask);
  };
}

const lastInput = new WeakMap<PDFDocumentProxy, { text: string; count: number }>();

/** Another number whenever something else was typed, else a filled page would look like an empty form; 0 for nothing. */
function numberOfInput(proxy: PDFDocumentProxy): number {
  const text = proxy.annotationStorage.size > 0 ? pendingInputKey(proxy) : '';
  const last = lastInput.get(proxy);
  if (!text || last?.text === text) return text ? last!.count : 0;
  const count = (last?.count ?? 0) + 1;
  lastInput.set(proxy, { text, count });
  return count;
}

async function drawThumbnail(proxy: PDFDocumentProxy, pageNumber: number, width: number, turn: number) {
  const page = await proxy.getPage(pageNumber);
  const rotation = (page.rotate + turn) % 360;
  const pixels = width * Math.min(globalThis.devicePixelRatio || 1, 2);
  try {
    const png = await withPageCanvas(page, { width: pixels, rotation, annotations: 'typed' }, ({ canvas }) =>
      encodeCanvas(canvas, 'image/png'),
    );
    return URL.createObjectURL(new Blob([png], { type: 'image/png' }));
  } finally {
    // What the engine keeps to draw a page again is worth its memory only while the page is in a view.
    if (!isPageInView(proxy, pageNumber)) page.cleanup();
  }
}

/**
 * The address of a picture of the page (1-based), `width` CSS pixels wide and turned by `turn` further degrees. It isn't
 * drawn any more when all who asked have aborted before its turn came.
 */
export function renderThumbnail(
  proxy: PDFDocumentProxy,
  page: number,
  width: number,
  turn = 0,
  signal?: AbortSignal,
): Promise<string> {
  const pictures = picturesOf(proxy);
  const input = numberOfInput(proxy);
  const key = `${page}:${width}:${turn}${input ? `:${input}` : ''}`;
  const known = pictures.get(key);
  if (known) {
    known.wishes.push(signal);
    return known.address;
  }
  const wishes = [signal];
  const address = runThrottled(async () => {
    if (wishes.every((wish) => wish?.aborted)) {
      pictures.delete(key);
      throw new Error('Nobody waits for this picture any more.');
    }
    return drawThumbnail(proxy, page, width, turn);
  });
  pictures.set(key, { address, wishes });
  address.catch(() => pictures.delete(key));
  return address;
}
