/** Splits pages into their text and the picture behind it, for the exports that keep the look of a page. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { savePdf } from '../../pdf/document.ts';
import { POINTS_PER_INCH } from '../../pdf/geometry/units.ts';
import { encodeCanvas, type PageCanvas, withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { type ExportJob, withEngineDocument } from '../export-job.ts';
import type { EngineFont } from './export-fonts.ts';
import { type GlyphBox, isBlankRaster, sampleTextInk } from './ink-sample.ts';
import type { SampledItem } from './inked-items.ts';
import { itemSize, readSeenPage, type SeenPage } from './seen-page.ts';
import { stripPageText } from './strip-text.ts';

/** Fine enough for the colour of small text. */
export const LAYER_DPI = 150;

export interface PageLayers extends SeenPage {
  items: SampledItem[];
  /** The page without its text as PNG; undefined when it is blank or wasn't asked for. */
  background?: Uint8Array;
}

interface LayerOptions {
  /** Scales the page with everything on it. */
  zoom?: number;
  withBackground: boolean;
  signal?: AbortSignal;
}

/** Takes the text out of the job's pages in `copy`, and opens the result for as long as `use` runs. */
export async function withStrippedDocument<Result>(
  copy: PDFDocument,
  { pageNumbers, signal }: ExportJob,
  use: (stripped: PDFDocumentProxy) => Promise<Result>,
): Promise<Result> {
  const pageIndexes = pageNumbers.map((pageNumber) => pageNumber - 1);
  await stripPageText(copy, pageIndexes, signal);
  return withEngineDocument({ bytes: await savePdf(copy), xfa: false }, use);
}

/** The fonts of a page are there once it was drawn. One that failed to load is an error's text. */
export function fontObjectOf(page: PDFPageProxy, fontId: string): EngineFont | undefined {
  const object: unknown = page.commonObjs.has(fontId) ? page.commonObjs.get(fontId) : undefined;
  return object && typeof object === 'object' && !(object instanceof Error) ? object : undefined;
}

function glyphBoxOf(item: PageTextItem, pageHeight: number, pixelsPerPoint: number): GlyphBox {
  const [a, b, , , x, y] = item.transform;
  const length = Math.hypot(a, b) || 1;
  const [dx, dy] = [a / length, b / length];
  const size = itemSize(item);
  const corner = (u: number, v: number) =>
    [(x + dx * u - dy * v) * pixelsPerPoint, (pageHeight - (y + dy * u + dx * v)) * pixelsPerPoint] as const;
  // Accents and the signs of some drawn fonts have no width of their own.
  const [width, low, high] = [item.width || size / 2, -0.25 * size, 0.85 * size];
  return { corners: [corner(0, low), corner(width, low), corner(width, high), corner(0, high)], size };
}

const pixelsOf = ({ canvas, context }: PageCanvas) => context.getImageData(0, 0, canvas.width, canvas.height);

export async function readPageLayers(
  page: PDFPageProxy,
  stripped: PDFDocumentProxy,
  { zoom = 1, withBackground, signal }: LayerOptions,
): Promise<PageLayers> {
  const barePage = await stripped.getPage(page.pageNumber);
  const options = { scale: (zoom * LAYER_DPI) / POINTS_PER_INCH, signal };
  const [seen, inked, bare] = await Promise.all([
    readSeenPage(page, zoom),
    withPageCanvas(page, options, pixelsOf),
    withPageCanvas(barePage, options, async (drawn) => {
      const pixels = pixelsOf(drawn);
      const png = withBackground && !isBlankRaster(pixels) ? await encodeCanvas(drawn.canvas, 'image/png') : undefined;
      return { pixels, png, scale: drawn.viewport.scale };
    }),
  ]);
  barePage.cleanup();
  if (inked.width !== bare.pixels.width || inked.height !== bare.pixels.height) {
    throw new Error(`Seite ${page.pageNumber} ist beschädigt und lässt sich nicht in Text und Hintergrund teilen.`);
  }
  const boxes = seen.items.map((item) => glyphBoxOf(item, seen.height, bare.scale / zoom));
  const samples = sampleTextInk(inked, bare.pixels, boxes);
  return { ...seen, items: seen.items.map((item, index) => ({ ...item, ink: samples[index] })), background: bare.png };
}
