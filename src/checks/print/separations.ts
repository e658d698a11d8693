/** The printing plates of one page as pictures. Each is drawn from a copy of its own; the document stays as it is. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { flattenPageAnnots } from '../../pdf/annotations/flatten-annotations.ts';
import { readPageContent, writePageContent } from '../../pdf/content/page-content.ts';
import { copyPages } from '../../pdf/copying/copy-pages.ts';
import { createPdf, WRITE_OPTIONS } from '../../pdf/document.ts';
import { deleteEntries, dictAt, flagAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { ensurePageResources } from '../../pdf/resources/stream-content.ts';
import { drawMissingLooks, isLeftToReaders } from '../pdfa/fixed-looks.ts';
import { INK_DISPLAY_COLORS, type InkColor, PROCESS_INKS, sortInks } from './inks.ts';
import { InkScanner } from './page-scan.ts';
import { SeparationRewriter } from './separation-rewriter.ts';

export interface InkPlate {
  name: string;
  /** How the ink looks on screen. */
  rgb: InkColor;
  /** One byte for each pixel; 255 is full ink. */
  tint: Uint8Array;
  /** Mean coverage of the page in percent. */
  share: number;
}

export interface SeparationPlates {
  width: number;
  height: number;
  inks: InkPlate[];
  /** Some colours were separated by a simple rule; the print shop converts them with its profile. */
  converted: boolean;
}

/** CSS pixels. */
const SEPARATION_RENDER_WIDTH = 640;

/** A till roll at full width would take hundreds of megabytes for its plates. */
const MAX_PIXELS = 6_000_000;

const UNKNOWN_INK: InkColor = [128, 128, 128];

async function copyOfPage(source: PDFDocument, pageIndex: number) {
  const doc = await createPdf();
  const [page] = await copyPages(doc, source, [pageIndex]);
  return { doc, page: doc.addPage(page) };
}

/** The plate as a document. For a spot colour a second page is filled with that ink in its own colour. */
async function makePlate(source: PDFDocument, ink: string): Promise<Uint8Array> {
  const { doc, page } = await copyOfPage(source, 0);
  const rewriter = new SeparationRewriter(doc, ink);
  writePageContent(doc, page, rewriter.page(readPageContent(doc, page), ensurePageResources(page)));
  const { swatch } = rewriter.spaces;
  if (swatch && !PROCESS_INKS.includes(ink)) {
    const sample = doc.addPage([10, 10]);
    sample.node.set(pdfName('Resources'), doc.context.obj({ ColorSpace: { S0: swatch.space } }));
    writePageContent(doc, sample, new TextEncoder().encode(`/S0 cs ${swatch.values.join(' ')} scn 0 0 10 10 re f`));
  }
  return doc.save({ ...WRITE_OPTIONS, useObjectStreams: false });
}

async function inkColor(plate: PDFDocumentProxy, name: string): Promise<InkColor> {
  if (plate.numPages < 2) return INK_DISPLAY_COLORS.get(name) ?? UNKNOWN_INK;
  return withPageCanvas(await plate.getPage(2), { scale: 1 }, ({ context }) => {
    const [red, green, blue] = context.getImageData(5, 5, 1, 1).data;
    return [red, green, blue];
  });
}

async function renderPlate(bytes: Uint8Array, name: string, width: number, signal: AbortSignal | undefined) {
  const plate = await openRenderDocument(bytes, { xfa: false });
  try {
    const options = { width, intent: 'print', rounding: 'nearest', maxPixels: MAX_PIXELS, signal } as const;
    const picture = await withPageCanvas(await plate.getPage(1), options, ({ canvas, context }) =>
      context.getImageData(0, 0, canvas.width, canvas.height),
    );
    const { data } = picture;
    const tint = new Uint8Array(data.length / 4);
    let total = 0;
    for (let pixel = 0; pixel < tint.length; pixel++) {
      tint[pixel] = 255 - data[pixel * 4];
      total += tint[pixel];
    }
    const ink: InkPlate = { name, rgb: await inkColor(plate, name), tint, share: total / tint.length / 2.55 };
    return { ink, width: picture.width, height: picture.height };
  } finally {
    await plate.loadingTask.destroy();
  }
}

export async function renderSeparations(
  source: PDFDocument,
  pageNumber: number,
  signal?: AbortSignal,
): Promise<SeparationPlates> {
  const { doc, page } = await copyOfPage(source, pageNumber - 1);
  // As part of the page, comments and fields that print are scanned and separated like everything else.
  const mayBeStale = flagAt(dictAt(source.catalog, 'AcroForm'), 'NeedAppearances') === true;
  await drawMissingLooks(doc, (widget) => isLeftToReaders(widget, mayBeStale));
  // The fonts of these drawings must be in the document before its page is copied again.
  await doc.flush();
  flattenPageAnnots(doc, page);
  deleteEntries(page.node, 'Annots');
  const { inks, converted } = new InkScanner(doc).scanPage(page);
  const names = sortInks(converted || inks.size === 0 ? new Set([...PROCESS_INKS, ...inks]) : inks);

  const width = SEPARATION_RENDER_WIDTH * Math.min(2, globalThis.devicePixelRatio || 1);
  const plates: SeparationPlates = { width, height: 0, inks: [], converted };
  for (const name of names) {
    signal?.throwIfAborted();
    const { ink, ...size } = await renderPlate(await makePlate(doc, name), name, width, signal);
    Object.assign(plates, size).inks.push(ink);
  }
  return plates;
}
