/** Scales pages to a paper size, with their comments and fields. */

import { type PDFDict, type PDFDocument, PDFName, type PDFObject, type PDFPage } from '@cantoo/pdf-lib';
import { scaleOwnTexts } from '../../editing/own-text/own-text.ts';
import { concatBytes, encodeLatin1 } from '../../formats/bytes.ts';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import { isolateContent, readPageContent, writePageContent } from '../../pdf/content/page-content.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { cmOperator, IDENTITY_MATRIX, type Matrix, multiplyMatrix } from '../../pdf/geometry/matrix.ts';
import { A4_SIZE } from '../../pdf/geometry/page-size.ts';
import {
  deleteEntries,
  dictAt,
  dictOf,
  dictsAt,
  entryAt,
  numberArray,
  numberAt,
  pdfName,
} from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import type { Resample } from '../compress/compress-document.ts';
import { type CutResult, cutOutside } from './outside/cut-outside.ts';
import { quarterTurns, visibleSize } from './page-boxes.ts';
import { notePrintedSize } from './printed-size.ts';
import { scaleAnnotation } from './scale-annotation.ts';
import { scaleDestinations } from './scale-destinations.ts';
import { type LengthChange, scaleViewports } from './scale-measures.ts';

/**
 * Cuts away what lies outside the crop boxes, then scales each page by one factor and centres it
 * on the paper, and at last adapts the destinations. Content, patterns, viewports and annotations
 * of a page all follow the same factor, while the margins come from moving the page box, not the
 * content. The pages share a set of finished annotations and a map of factors, which the
 * destinations need complete.
 */
export type PaperSize = readonly [width: number, height: number];

/** Portrait, in points. */
export const PAPER_SIZES = {
  A4: A4_SIZE,
  A3: [841.89, 1190.55],
  A5: [419.53, 595.28],
  Letter: [612, 792],
} as const satisfies Record<string, PaperSize>;

/** Gradients and tiles are anchored to the page, whatever matrix its content draws with. */
function scalePatterns(page: PDFPage, scaling: Matrix): void {
  const { context } = page.doc;
  // Resources and patterns are copied before the change, as other pages may use the same objects
  // and would otherwise be scaled along, or twice.
  const resources = pageResources(page)?.clone();
  const patterns = dictAt(resources, 'Pattern')?.clone();
  if (!resources || !patterns) return;
  for (const name of patterns.keys()) {
    const pattern = patterns.lookup(name)?.clone(context);
    const dict = dictOf(pattern);
    if (!pattern || !dict) continue;
    // A pattern without a matrix counts as having the identity, so it ends up with the scaling
    // alone.
    const matrix = (numberArray(entryAt(dict, 'Matrix'), 6) as Matrix | undefined) ?? IDENTITY_MATRIX;
    dict.set(pdfName('Matrix'), context.obj([...multiplyMatrix(matrix, scaling)]));
    patterns.set(name, context.register(pattern));
  }
  resources.set(pdfName('Pattern'), patterns);
  page.node.set(PDFName.Resources, resources);
}

function setPageBox(page: PDFPage, x: number, y: number, width: number, height: number): void {
  page.setMediaBox(x, y, width, height);
  page.setCropBox(x, y, width, height);
  // These boxes still have the old coordinates. A `UserUnit` left behind would multiply the new
  // paper size, which is already in points.
  deleteEntries(page.node, 'BleedBox', 'TrimBox', 'ArtBox', 'UserUnit');
}

/** `scaled` holds the annotations that are done: pages may share them. */
function fitPage(page: PDFPage, paper: PaperSize, scaled: Set<PDFDict>): LengthChange {
  const [seenWidth, seenHeight] = visibleSize(page);
  const turnsPaper = seenWidth > seenHeight !== paper[0] > paper[1];
  // The boxes describe the page before its rotation, so a quarter turn swaps the sides once more.
  // A box of 600 × 800 seen as 800 × 600 needs Letter turned for the eye, and turned back for the
  // box: it stays 612 × 792.
  const [paperWidth, paperHeight] = turnsPaper !== (quarterTurns(page) % 2 === 1) ? paper.toReversed() : paper;
  const [x, y, right, top] = cropRect(page);
  const [width, height] = [right - x, top - y];
  // The smaller ratio lets the whole page fit: min(612 / 600, 792 / 800) = 0.99.
  const exact = Math.min(paperWidth / width, paperHeight / height);
  const factor = Math.abs(exact - 1) > 0.0001 ? exact : 1;
  // Coordinates change by `perUnit`, printed lengths by `perPoint`. With a `UserUnit` of 2 and a
  // factor of 0.5, a unit that was 2 points long is now 0.5, so `perPoint` is 0.25.
  const change = { perUnit: factor, perPoint: factor / (numberAt(page.node, 'UserUnit') ?? 1) };
  const [spareX, spareY] = [paperWidth - width * factor, paperHeight - height * factor];

  // A page that already fits keeps its content untouched. Spare room alone is reason enough to go
  // on, as the clip is needed there.
  if (factor !== 1 || change.perPoint !== 1 || Math.max(spareX, spareY) > 0.5) {
    const scaling: Matrix = [factor, 0, 0, factor, 0, 0];
    // Without the clip, the cropped part of pictures and lines would be back in the paper's spare room.
    const clip = `${[x, y, width, height].map(formatPdfNumber).join(' ')} re W n`;
    const content = isolateContent(scaleOwnTexts(readPageContent(page.doc, page), factor));
    // The clip follows the matrix, so its rectangle can be given in the old units of the page.
    const opening = encodeLatin1(`q ${cmOperator(scaling)} ${clip}\n`);
    writePageContent(page.doc, page, concatBytes(opening, content, encodeLatin1('\nQ\n')));
    scalePatterns(page, scaling);
    scaleViewports(page, change);
    notePrintedSize(page, change.perPoint);
    for (const annotation of dictsAt(page.node, 'Annots')) {
      if (!scaled.has(annotation)) scaleAnnotation(page.doc, annotation, change);
      scaled.add(annotation);
    }
  }
  // Scaling starts from the origin, so the box moves out by half the spare room to centre the
  // page. For 600 × 800 at 0.99 on Letter, 18 points are spare in width, and a left edge of 0
  // becomes -9.
  setPageBox(page, x * factor - spareX / 2, y * factor - spareY / 2, paperWidth, paperHeight);
  return change;
}

interface Fitting extends CutResult {
  /** For each page, how many times as long its lengths are printed now. */
  printed: number[];
}

/** Each page is centred on the paper, which is turned the way the page is seen. What was cropped away leaves the file. */
export async function fitToPaper(
  doc: PDFDocument,
  pageIndices: readonly number[],
  paper: PaperSize,
  resample?: Resample,
): Promise<Fitting> {
  const scaled = new Set<PDFDict>();
  const factors = new Map<PDFObject, number>();
  const printed: number[] = [];
  const pages = pageIndices.map((index) => doc.getPage(index));
  // Comes before the loop, while the crop boxes still tell what was cropped away; `fitPage`
  // replaces them with the paper.
  const cut = await cutOutside(doc, pages, resample);
  for (const index of pageIndices) {
    const page = doc.getPage(index);
    const { perUnit, perPoint } = fitPage(page, paper, scaled);
    factors.set(page.ref, perUnit);
    printed.push(perPoint);
    await breathe();
  }
  // Waits for the last page, as a destination can point to any of them and needs the factor of its
  // target.
  scaleDestinations(doc, factors);
  return { printed, ...cut };
}
