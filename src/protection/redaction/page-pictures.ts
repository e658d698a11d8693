/** Turns a page into a picture in which the marked areas are black. One page's pixels exist at a time. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { sheetEnlargement } from '../../ocr/picture/sheet-picture.ts';
import { modifyPdf } from '../../pdf/document.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { encodeCanvas, type PageCanvas, withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { type PageTextItem, readTextContent } from '../../pdf/text/page-text-items.ts';
import { indexTextItems } from '../../pdf/text/text-index.ts';
import { removeHiddenLayers } from '../sanitising/remove-hidden-layers.ts';
import { placedWords, withoutGaps } from './finding/placed-items.ts';

const MAX_PIXELS = 24_000_000;
const JPEG_QUALITY = 0.9;

export interface PagePicture {
  jpeg: Uint8Array;
  /** What the picture shows: the crop box within the media box. */
  view: Rect;
  items: readonly PageTextItem[];
}

export interface RedactionRasterizer {
  pageCount: number;
  /** `isSheet` false: a page without pictures, which can't be a reduced scan. Measuring its print would take seconds. */
  render(pageIndex: number, areas: readonly Rect[], isSheet?: boolean): Promise<PagePicture>;
  readText(pageIndex: number): Promise<string>;
  close(): Promise<void>;
}

/** A pixel beyond the area on every side: letters are smoothed into the pixels that they only touch. */
function paintBlack({ context, viewport }: PageCanvas, [x1, y1, x2, y2]: Rect): void {
  const [[ax, ay], [bx, by]] = [viewport.convertToViewportPoint(x1, y1), viewport.convertToViewportPoint(x2, y2)];
  const [left, top] = [Math.floor(Math.min(ax, bx)) - 1, Math.floor(Math.min(ay, by)) - 1];
  context.fillRect(left, top, Math.ceil(Math.abs(bx - ax)) + 2, Math.ceil(Math.abs(by - ay)) + 2);
}

/** The engine reports the text of hidden layers too. Laid over the picture, no sanitising would find it again. */
async function openWithoutHiddenLayers(bytes: Uint8Array, password: string | undefined) {
  const proxy = await openRenderDocument(bytes, { password, xfa: false });
  const layers = await proxy.getOptionalContentConfig();
  if ([...layers].every(([, layer]) => layer.visible)) return proxy;
  await proxy.loadingTask.destroy();
  return openRenderDocument(await modifyPdf(bytes, removeHiddenLayers, password), { xfa: false });
}

async function readPageText(proxy: PDFDocumentProxy, pageIndex: number): Promise<string> {
  const { items } = await readTextContent(await proxy.getPage(pageIndex + 1));
  return indexTextItems(withoutGaps(items)).text;
}

export async function createRedactionRasterizer(
  bytes: Uint8Array,
  password?: string,
  dpi = 200,
): Promise<RedactionRasterizer> {
  const proxy = await openWithoutHiddenLayers(bytes, password);
  const options = { rotation: 0, maxPixels: MAX_PIXELS, annotations: false };
  // All pages are looked through more than once.
  const texts = new Map<number, Promise<string>>();
  return {
    pageCount: proxy.numPages,
    async render(pageIndex, areas, isSheet = true) {
      const page = await proxy.getPage(pageIndex + 1);
      // The resolution is that of the sheet: a scan that states too high a one has a page as small as a card.
      const enlarged = isSheet ? await sheetEnlargement(page, MAX_PIXELS) : 1;
      const scale = (enlarged * dpi) / 72;
      const picture = withPageCanvas(page, { ...options, scale }, (drawn) => {
        drawn.context.fillStyle = '#000';
        for (const area of areas) paintBlack(drawn, area);
        return encodeCanvas(drawn.canvas, 'image/jpeg', JPEG_QUALITY);
      });
      const [jpeg, items] = await Promise.all([picture, placedWords(page)]);
      page.cleanup();
      return { jpeg, view: page.view as Rect, items };
    },
    readText(pageIndex) {
      const text = texts.get(pageIndex) ?? readPageText(proxy, pageIndex);
      texts.set(pageIndex, text);
      return text;
    },
    close: () => proxy.loadingTask.destroy(),
  };
}
