/** Headers, footers, Bates numbers and watermarks on the pages as they are seen; each text is a mark that can be found again. */

import type { PDFDocument, PDFFont, PDFPage } from '@cantoo/pdf-lib';
import {
  beginStampMarker,
  endStampMarker,
  removeMarks,
  removeStamps,
  type StampKind,
  type StampPlace,
} from '../../pdf/content/stamp-markers.ts';
import { pageFrame } from '../../pdf/drawing/page-placement.ts';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import { breathe } from '../../pdf/pause.ts';
import { formatNumericDate } from '../../ui/formats.ts';
import { drawableText } from '../rich-text/drawable-text.ts';
import { findEarlierMarks } from './earlier-marks.ts';
import { MARK_SLOTS, type MarkSlot } from './mark-tables.ts';
import { alignedX, drawPageText, fillStampPlaceholders, stampFontFor } from './stamp-text.ts';

/** Texts with placeholders; a blank one writes nothing. */
export type SlotTexts = Record<MarkSlot, string>;

/** Sizes and margins are points, page numbers count from 0, colours have parts from 0 to 1. */
export interface HeaderFooterOptions {
  header: SlotTexts;
  footer: SlotTexts;
  size: number;
  /** From the edges of the page as seen. */
  margin: number;
  color: Readonly<Rgb>;
  /** What the document's first page carries. */
  startNumber: number;
  /** All pages when absent. */
  pages?: readonly number[];
  /** Today when absent. */
  date?: string;
  fileName?: string;
  /** First removes what the same pages have at the edges that get a text, and page numbers where there are new ones. */
  replace?: boolean;
}

export interface BatesOptions {
  prefix: string;
  suffix: string;
  start: number;
  /** Filled up with zeros to this many. */
  digits: number;
  position: 'header' | 'footer';
  slot: MarkSlot;
  size: number;
  margin: number;
  /** First removes all Bates numbers of the document. */
  replace?: boolean;
}

export interface WatermarkOptions {
  text: string;
  size: number;
  /** Smaller on pages from which the text would run off, as long names do. */
  fit?: boolean;
  /** Degrees against the clock, as seen. */
  angle: number;
  /** 0 to 1. */
  opacity: number;
  color: Readonly<Rgb>;
  pages?: readonly number[];
  /** First removes the watermarks of the same pages. */
  replace?: boolean;
}

/** Share of the text size between the baseline and the top of the letters. */
const ASCENT = 0.8;
/** Share of the text size between the baseline and the middle of the letters. */
const MIDDLE = 0.35;

function drawMark(page: PDFPage, kind: StampKind, place: StampPlace, draw: () => void): void {
  beginStampMarker(page, kind, place);
  draw();
  endStampMarker(page);
}

const EDGES = ['header', 'footer'] as const;
const PLACES = { header: 'Header', footer: 'Footer' } as const;

/** Whether one of the texts is to show the number of its page. */
export const hasPageNumber = ({ header, footer }: Pick<HeaderFooterOptions, 'header' | 'footer'>): boolean =>
  [header, footer].some((texts) => Object.values(texts).some((text) => /\{seite\}/i.test(text)));

type OnProgress = (done: number, total: number) => void;

/** Leaves the window time to answer between the pages. */
async function forEachPage(
  pages: readonly number[],
  onProgress: OnProgress | undefined,
  mark: (index: number) => void,
) {
  for (const [done, index] of pages.entries()) {
    mark(index);
    onProgress?.(done + 1, pages.length);
    await breathe();
  }
}

interface LineStyle {
  typeface: PDFFont;
  size: number;
  margin: number;
  color: Readonly<Rgb>;
}

/** One line of text along the upper or the lower edge. */
function drawEdgeText(
  page: PDFPage,
  kind: StampKind,
  edge: 'header' | 'footer',
  slot: MarkSlot,
  typed: string,
  { typeface, size, margin, color }: LineStyle,
): void {
  const text = drawableText(typed);
  const font = stampFontFor(page.doc, typeface, text);
  const { w, h } = pageFrame(page);
  const x = alignedX(slot, font.widthOfTextAtSize(text, size), w, margin);
  const y = edge === 'header' ? h - margin - ASCENT * size : margin;
  drawMark(page, kind, PLACES[edge], () => drawPageText(page, text, x, y, font, size, color));
}

export async function stampHeaderFooter(
  doc: PDFDocument,
  options: HeaderFooterOptions,
  onProgress?: OnProgress,
): Promise<void> {
  const { startNumber, fileName = '', replace, date = formatNumericDate(new Date()) } = options;
  const pages = options.pages ?? doc.getPageIndices();
  const style = { ...options, typeface: await embedAppFont(doc) };
  const lastNumber = doc.getPageCount() + startNumber - 1;
  const written = EDGES.filter((edge) => Object.values(options[edge]).some((text) => text.trim()));
  const replaced = { places: written.map((edge) => PLACES[edge]), hasNumber: hasPageNumber(options) };
  if (replace) removeMarks(doc, (index) => findEarlierMarks(doc, index, replaced), pages);
  await forEachPage(pages, onProgress, (index) => {
    const page = doc.getPage(index);
    for (const edge of EDGES) {
      for (const slot of MARK_SLOTS) {
        const template = options[edge][slot];
        if (!template.trim()) continue;
        const text = fillStampPlaceholders(template, startNumber + index, lastNumber, date, fileName);
        drawEdgeText(page, 'HeaderFooter', edge, slot, text, style);
      }
    }
  });
}

/** The number on a page, counted from 0. */
export function batesLabel(
  { prefix, suffix, start, digits }: Pick<BatesOptions, 'prefix' | 'suffix' | 'start' | 'digits'>,
  index: number,
): string {
  return prefix + String(start + index).padStart(digits, '0') + suffix;
}

/** Numbers every page and gives the first and the last number. */
export async function stampBates(
  doc: PDFDocument,
  options: BatesOptions,
  onProgress?: OnProgress,
): Promise<{ first: string; last: string }> {
  const style: LineStyle = { ...options, typeface: await embedAppFont(doc), color: [0, 0, 0] };
  if (options.replace) removeStamps(doc, 'Bates');
  await forEachPage(doc.getPageIndices(), onProgress, (index) => {
    drawEdgeText(doc.getPage(index), 'Bates', options.position, options.slot, batesLabel(options, index), style);
  });
  return { first: batesLabel(options, 0), last: batesLabel(options, doc.getPageCount() - 1) };
}

export async function stampWatermark(
  doc: PDFDocument,
  options: WatermarkOptions,
  onProgress?: OnProgress,
): Promise<void> {
  const { angle, opacity, color, replace } = options;
  const text = drawableText(options.text);
  const pages = options.pages ?? doc.getPageIndices();
  const font = stampFontFor(doc, await embedAppFont(doc, 'bold'), text);
  const unitWidth = font.widthOfTextAtSize(text, 1);
  const [cos, sin] = [Math.cos((angle * Math.PI) / 180), Math.sin((angle * Math.PI) / 180)];
  if (replace) removeStamps(doc, 'Watermark', pages);
  await forEachPage(pages, onProgress, (index) => {
    const page = doc.getPage(index);
    const { w, h } = pageFrame(page);
    // With a letter's height of room at both ends.
    const fitting = Math.min(w / Math.abs(cos), h / Math.abs(sin)) / (unitWidth + 2);
    const size = options.fit ? Math.min(options.size, fitting) : options.size;
    const half = (unitWidth * size) / 2;
    const rise = MIDDLE * size;
    // Back from the page's middle to where the baseline begins.
    const x = w / 2 - cos * half + sin * rise;
    const y = h / 2 - sin * half - cos * rise;
    drawMark(page, 'Watermark', 'Watermark', () => drawPageText(page, text, x, y, font, size, color, opacity, angle));
  });
}
