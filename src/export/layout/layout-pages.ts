/** Reads pages as placed paragraphs over a picture of the rest, for Word files and for slides. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { breathe } from '../../pdf/pause.ts';
import { PixelBuffer } from '../../pdf/raster/pixel-buffer.ts';
import { loadedFont } from '../../pdf/text/loaded-fonts.ts';
import type { Barriers, RulingLine } from '../../pdf/text/tables/rulings.ts';
import { type ExportJob, mapPages, withEngineDocument } from '../export-job.ts';
import { rulingsOrNone, withTextCopy } from '../text-copy/text-copy.ts';
import { drawnGrids, fromTop } from './drawn-grids.ts';
import { isFontAvailable, measureTextWidth } from './fonts/device-fonts.ts';
import { layoutFontOf } from './fonts/export-fonts.ts';
import { pageFonts } from './fonts/page-fonts.ts';
import type { LayoutTarget } from './fonts/text-fit.ts';
import { inkItems } from './inked-items.ts';
import { type LayerOptions, readPageLayers } from './page-layers.ts';
import { buildLayoutParagraphs, type LayoutPage } from './paragraphs/layout-paragraphs.ts';
import { seenRulings } from './seen-page.ts';
import { withDrawnEuros } from './signs/drawn-euros.ts';
import { stripPageText } from './strip-text.ts';

/**
 * Settings for a whole job; `readLayoutPages` adds the buffers and the signal before they reach a
 * page.
 */
interface LayoutOptions {
  target: LayoutTarget;
  /** Of the pictures. */
  dpi: number;
  /** Scales a page with everything on it. */
  zoomOf?: (page: PDFPageProxy) => number;
}

interface PageBorders {
  rulings?: Barriers;
  /** Between columns that stand hardly further apart than words. */
  seams: Barriers;
}

/**
 * Collects the borders of the job's pages one after the other, keyed by page numbers that count
 * from 1. A page without seams gets an empty list, so `buildLayoutPage` can rely on `seams`, while
 * `rulings` may be missing.
 */
async function bordersByPageNumber(
  doc: PDFDocument,
  { pageNumbers, signal }: ExportJob,
  seams: ReadonlyMap<number, RulingLine[]>,
) {
  const borders = new Map<number, PageBorders>();
  for (const pageNumber of pageNumbers) {
    const vertical = seams.get(pageNumber) ?? [];
    borders.set(pageNumber, { rulings: rulingsOrNone(doc, pageNumber), seams: { horizontal: [], vertical } });
    await breathe();
    // Checked after the pause, so that an abort during it ends the loop before the next page is
    // read.
    signal?.throwIfAborted();
  }
  return borders;
}

/**
 * Turns one page into paragraphs and a background. Items are inked first, as the paragraphs need
 * their fonts and colours; borders and seams are brought to the same page layers before both go
 * into the paragraphs.
 */
async function buildLayoutPage(
  page: PDFPageProxy,
  stripped: PDFDocumentProxy,
  { rulings, seams }: PageBorders,
  { target, dpi, zoomOf, buffers, signal }: LayoutOptions & Pick<LayerOptions, 'buffers' | 'signal'>,
): Promise<LayoutPage> {
  const isWord = target === 'word';
  const layers = await readPageLayers(page, stripped, {
    zoom: zoomOf?.(page),
    dpi,
    skipBlank: isWord,
    takesBullets: isWord,
    buffers,
    signal,
  });
  const { width, height, background, bands } = layers;
  await breathe();
  const fontOf = (fontId: string) => layoutFontOf(loadedFont(page, fontId), isFontAvailable);
  const items = inkItems(withDrawnEuros(layers.items, layers.painted.strokes), {
    fontsOf: (seen) => pageFonts(seen, fontOf, measureTextWidth),
    blacken: isWord,
  });
  // Stays undefined for a page without rulings, which then has no `drawn` part either.
  const borders = rulings && seenRulings(rulings, layers);
  const area = { width, height, ...layers.painted, seams: seenRulings(seams, layers).vertical };
  const paras = buildLayoutParagraphs(items, area, borders, measureTextWidth, target);
  // When at most half of the items can be seen, the text of all of them is kept here: with 4 of 10
  // seen it is filled, with 6 of 10 it is empty.
  const hiddenText = items.length > layers.items.length / 2 ? '' : layers.items.map(({ str }) => str).join(' ');
  // For slides, or without borders or areas, this is a falsy value, and spreading it below adds no
  // fields.
  const drawn = isWord &&
    borders &&
    layers.areas && { areas: fromTop(layers.areas, height), grids: drawnGrids(layers.items, borders, layers) };
  return { width, height, background, bands, paras, hiddenText, ...drawn };
}

/** `proxy` holds the job's bytes. */
export async function readLayoutPages(
  proxy: PDFDocumentProxy,
  job: ExportJob,
  options: LayoutOptions,
): Promise<LayoutPage[]> {
  const { bytes, password, pageNumbers, signal } = job;
  const doc = await loadPdf(bytes, password);
  // The copy of the text and the stripped document are used inside these callbacks, so the pages
  // have to be finished before they return.
  return withTextCopy(proxy, job, { doc, byColor: true }, async (withText, seams) => {
    // Has an entry for each page number of the job, which the `!` below relies on. It is read
    // before the next step changes `doc`.
    const borders = await bordersByPageNumber(doc, job, seams);
    await stripPageText(
      doc,
      pageNumbers.map((pageNumber) => doc.getPage(pageNumber - 1)),
      signal,
    );
    // One pair of buffers is handed on to the pages instead of a new pair for each.
    const pageOptions = { ...options, buffers: [new PixelBuffer(), new PixelBuffer()] as const, signal };
    // `doc` is saved after its text has been removed, so `stripped` shows the same pages without
    // it.
    return withEngineDocument({ bytes: await savePdf(doc), xfa: false }, (stripped) =>
      mapPages(withText, job, (page) => buildLayoutPage(page, stripped, borders.get(page.pageNumber)!, pageOptions)),
    );
  });
}
