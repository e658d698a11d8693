/** Splits pages into their text and the picture behind it, for the exports that keep the look of a page. */

import { OPS, type PDFDocumentProxy, type PDFPageProxy } from 'pdfjs-dist';
import { type PaintedBoxes, readPaintedBoxes } from '../../pdf/content/painted-boxes.ts';
import { boundingBox } from '../../pdf/geometry/rect.ts';
import { POINTS_PER_INCH } from '../../pdf/geometry/units.ts';
import { breathe } from '../../pdf/pause.ts';
import { encodeCanvas, type PageCanvas, withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import type { PixelBuffer } from '../../pdf/raster/pixel-buffer.ts';
import { loadedFont } from '../../pdf/text/loaded-fonts.ts';
import { withDroppedEnds } from '../../pdf/text/numbered-fonts.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { readHeavyTexts } from '../heavy-text.ts';
import { isTypedSign } from './fonts/export-fonts.ts';
import { copyBox, type GlyphBox, inkedBands, isBlankRaster, type Raster, sampleTextInk } from './ink-sample.ts';
import type { SampledItem } from './inked-items.ts';
import { type PaintedArea, readPaintedAreas } from './painted-areas.ts';
import { itemSize, readSeenPage, type SeenPage, seenMatrix } from './seen-page.ts';
import { takeBullets } from './signs/bullet-signs.ts';
import { eraseLine, isOnLine, withStruckItems } from './struck-items.ts';

/** Fine enough for the colour of small text. */
const LEAST_DPI = 150;

export interface PageLayers extends SeenPage {
  items: SampledItem[];
  /** The page without its text as PNG; undefined when it is blank and that was allowed. */
  background?: Uint8Array;
  /** What stands on the background lies between these distances from its top, in points. */
  bands?: [from: number, to: number][];
  painted: PaintedBoxes;
  /** What the background consists of, unless that is too much. */
  areas?: PaintedArea[];
}

export interface LayerOptions {
  /** Scales the page with everything on it. */
  zoom?: number;
  /** Of the background. */
  dpi: number;
  /** A blank background is left out. */
  skipBlank?: boolean;
  /** Drawn bullets become text. */
  takesBullets?: boolean;
  /** For the pixels with and without text. */
  buffers: readonly [PixelBuffer, PixelBuffer];
  signal?: AbortSignal;
}

/** Formulas are set with large signs that hang below their line. */
const HANGING_SIGN = /^[∫∮∑∏∐⋂⋃]$/;

function glyphBoxOf(item: PageTextItem, pageHeight: number, pixelsPerPoint: number): GlyphBox {
  const [a, b, , , x, y] = item.transform;
  const length = Math.hypot(a, b) || 1;
  const [dx, dy] = [a / length, b / length];
  const size = itemSize(item);
  const corner = (u: number, v: number) =>
    [(x + dx * u - dy * v) * pixelsPerPoint, (pageHeight - (y + dy * u + dx * v)) * pixelsPerPoint] as const;
  // Accents and the signs of some drawn fonts have no width of their own.
  const depth = HANGING_SIGN.test(item.str.trim()) ? 2.25 : 0.25;
  const [width, low, high] = [item.width || size / 2, -depth * size, 0.85 * size];
  return { corners: [corner(0, low), corner(width, low), corner(width, high), corner(0, high)], size };
}

function scaledCopy(canvas: HTMLCanvasElement, scale: number): HTMLCanvasElement {
  const copy = document.createElement('canvas');
  copy.width = Math.ceil(canvas.width * scale);
  copy.height = Math.ceil(canvas.height * scale);
  const context = copy.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(canvas, 0, 0, copy.width, copy.height);
  return copy;
}

/** What leaves no trace on a page by itself. */
const SILENT_OPERATORS: ReadonlySet<number> = new Set([
  OPS.dependency,
  OPS.save,
  OPS.restore,
  OPS.transform,
  OPS.clip,
  OPS.eoClip,
  OPS.endPath,
  OPS.setGState,
  OPS.setLineWidth,
  OPS.setLineCap,
  OPS.setLineJoin,
  OPS.setMiterLimit,
  OPS.setDash,
  OPS.setFillGray,
  OPS.setFillRGBColor,
  OPS.setFillCMYKColor,
  OPS.setFillColorSpace,
  OPS.setFillColor,
  OPS.setFillColorN,
  OPS.setStrokeGray,
  OPS.setStrokeRGBColor,
  OPS.setStrokeCMYKColor,
  OPS.setStrokeColorSpace,
  OPS.setStrokeColor,
  OPS.setStrokeColorN,
  OPS.beginText,
  OPS.endText,
  OPS.setFont,
  OPS.setCharSpacing,
  OPS.setWordSpacing,
  OPS.setHScale,
  OPS.setLeading,
  OPS.setTextRise,
  OPS.setTextRenderingMode,
  OPS.setTextMatrix,
  OPS.moveText,
  OPS.setLeadingMoveText,
  OPS.nextLine,
  OPS.beginMarkedContent,
  OPS.beginMarkedContentProps,
  OPS.endMarkedContent,
]);

/** Most pages of a book hold nothing but text, and drawing them without it takes as long as drawing them with it. */
async function drawsNothing(page: PDFPageProxy): Promise<boolean> {
  return (await page.getOperatorList()).fnArray.every((operator) => SILENT_OPERATORS.has(operator));
}

interface ScaledRaster extends Raster {
  pixelsPerPoint: number;
}

export async function readPageLayers(
  page: PDFPageProxy,
  stripped: PDFDocumentProxy,
  { zoom = 1, dpi, skipBlank, takesBullets, buffers, signal }: LayerOptions,
): Promise<PageLayers> {
  const options = { scale: (zoom * Math.max(dpi, LEAST_DPI)) / POINTS_PER_INCH, signal };
  const barePage = await stripped.getPage(page.pageNumber);
  const rasterOf = async (drawn: PageCanvas): Promise<ScaledRaster> => ({
    ...(await buffers[0].read(drawn)),
    pixelsPerPoint: drawn.viewport.scale / zoom,
  });
  const paintedBoxes = readPaintedBoxes(page, seenMatrix(page.getViewport({ scale: zoom })));
  const seenPage = readHeavyTexts(page).then(async (isHeavy) => {
    const seen = await readSeenPage(page, { zoom, isHeavy });
    const { strokes } = await paintedBoxes;
    if (withStruckItems(seen.items, strokes).lines.length === 0) return { ...seen, strikes: [] };
    // Only where the letters are known exactly is no word struck in place of its neighbour.
    const exact = await readSeenPage(page, { zoom, isHeavy, exactly: true });
    const { items, lines } = withStruckItems(exact.items, strokes);
    return { ...exact, items, strikes: lines };
  });
  const withText = Promise.all([seenPage, withPageCanvas(page, options, rasterOf)]);
  const isSign = ({ str, fontName }: PageTextItem) => isTypedSign(str, loadedFont(page, fontName));
  const sampled = async ([seen, inked]: [SeenPage, ScaledRaster], bare: Raster): Promise<SampledItem[]> => {
    await breathe();
    const texts = seen.items.filter((item) => !isSign(item));
    const boxes = texts.map((item) => glyphBoxOf(item, seen.height, inked.pixelsPerPoint));
    const samples = sampleTextInk(inked, bare, boxes);
    return texts.map((item, index) => ({ ...item, ink: samples[index] }));
  };

  const layers = async (): Promise<PageLayers> => {
    if (skipBlank && (await drawsNothing(barePage))) {
      const [seen, inked] = await withText;
      await breathe();
      const white = buffers[1].white(inked.width, inked.height);
      if (seen.icons.length === 0 && !seen.items.some(isSign)) {
        return { ...seen, items: await sampled([seen, inked], white), painted: await paintedBoxes };
      }
    }
    return withPageCanvas(barePage, options, async (drawn) => {
      const bare = await buffers[1].read(drawn);
      const [seen, inked] = await withText;
      if (inked.width !== bare.width || inked.height !== bare.height) {
        throw new Error(`Seite ${page.pageNumber} ist beschädigt und lässt sich nicht in Text und Hintergrund teilen.`);
      }
      const texts = await sampled([seen, inked], bare);
      const painted = await paintedBoxes;
      const { pixelsPerPoint } = inked;
      const items = takesBullets
        ? takeBullets(texts, painted.shapes, { bare, height: seen.height, pixelsPerPoint })
        : texts;
      // Icons can't be written as text, so they go back into the picture.
      const unknown = seen.icons.map((icon) => withDroppedEnds(icon, texts));
      const icons = [...unknown, ...seen.items.filter(isSign)];
      for (const icon of icons) copyBox(glyphBoxOf(icon, seen.height, inked.pixelsPerPoint), inked, bare);
      for (const line of seen.strikes) eraseLine(line, bare, seen.height, pixelsPerPoint);
      if (icons.length > 0 || items.length > texts.length || seen.strikes.length > 0)
        drawn.context.putImageData(new ImageData(bare.data, bare.width, bare.height), 0, 0);
      if (skipBlank && isBlankRaster(bare)) return { ...seen, items, painted };
      const picture = dpi < LEAST_DPI ? scaledCopy(drawn.canvas, dpi / LEAST_DPI) : drawn.canvas;
      const bands = inkedBands(bare).map(([from, to]): [number, number] => [
        from / inked.pixelsPerPoint,
        to / inked.pixelsPerPoint,
      ]);
      const signs = icons.map((icon): PaintedArea => {
        const { corners } = glyphBoxOf(icon, seen.height, 1);
        return boundingBox(corners.map(([x, y]) => [x, seen.height - y]));
      });
      const areas = (await readPaintedAreas(barePage, seen.matrix))?.filter(
        (area) => !seen.strikes.some((line) => isOnLine(area, line)),
      );
      const pictured = { areas: areas && [...areas, ...signs], background: await encodeCanvas(picture, 'image/png') };
      return { ...seen, items, painted, bands, ...pictured };
    });
  };
  const [, result] = await Promise.all([withText, layers()]);
  barePage.cleanup();
  return result;
}
