/** Puts a letterhead or a colour under the content of pages, as if they had been printed on that paper. */

import { type PDFDocument, type PDFPage, rgb } from '@cantoo/pdf-lib';
import { flattenPrintables } from '../../checks/pdfx/flatten-printables.ts';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import type { Resample } from '../../pages/compress/compress-document.ts';
import { cutOutside } from '../../pages/format/outside/cut-outside.ts';
import { readPageContent, writePageContent } from '../../pdf/content/page-content.ts';
import { loadPdf } from '../../pdf/document.ts';
import { drawUnderContent, pageFrame, pageRotation } from '../../pdf/drawing/page-placement.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { cmOperator, type Matrix } from '../../pdf/geometry/matrix.ts';
import { beginArtifact, endMarked } from '../../pdf/typesetting/page-ink.ts';

export type LetterheadPages = 'all' | 'first' | 'rest';

export type Paper =
  /** A PDF: its first page for the document's first page, its second one, if there is one, for all others. */
  { letterhead: Uint8Array } | { color: Readonly<Rgb> };

export function chosenPages(doc: PDFDocument, pages: LetterheadPages): number[] {
  const all = doc.getPageIndices();
  if (pages === 'all') return all;
  return pages === 'first' ? all.slice(0, 1) : all.slice(1);
}

function visibleBox(page: PDFPage) {
  const [x, y, right, top] = cropRect(page);
  return { x, y, width: right - x, height: top - y };
}

/** Turns what the page holds the way it is shown. Gives its visible part, which then begins at 0, 0. */
function setUpright(sheet: PDFPage) {
  const [left, bottom, right, top] = cropRect(sheet);
  const matrices: Record<number, Matrix> = {
    90: [0, -1, 1, 0, -bottom, right],
    180: [-1, 0, 0, -1, right, top],
    270: [0, 1, -1, 0, top, -left],
  };
  const matrix = matrices[pageRotation(sheet)] ?? [1, 0, 0, 1, -left, -bottom];
  // The library refuses a page without content, such as a blank one for the pages that follow.
  const content = decodeLatin1(readPageContent(sheet.doc, sheet));
  writePageContent(sheet.doc, sheet, encodeLatin1(`q ${cmOperator(matrix)}\n${content}\nQ`));
  const { w, h } = pageFrame(sheet);
  return { left: 0, bottom: 0, right: w, top: h };
}

/**
 * The first two pages as they are shown: with a logo that was stamped on, and without what a printer's file has beyond its
 * crop box.
 */
async function embedSheets(doc: PDFDocument, letterhead: Uint8Array, resample?: Resample) {
  const paper = await loadPdf(letterhead);
  await flattenPrintables(paper, () => false);
  const sheets = paper.getPages().slice(0, 2);
  await cutOutside(paper, sheets, resample);
  return doc.embedPages(sheets, sheets.map(setUpright));
}

/** Marked as paper, so that screen readers pass over it and a tagged document stays fully tagged. */
function drawPaper(page: PDFPage, draw: () => void): Promise<void> {
  return drawUnderContent(page, () => {
    page.pushOperators(beginArtifact('<</Type /Background>>'));
    draw();
    page.pushOperators(endMarked());
  });
}

/**
 * Follows the crop box as stored, however the page is turned. Without `resample`, photos of the letterhead keep what was
 * cropped away of them.
 */
export async function applyLetterhead(
  doc: PDFDocument,
  options: Paper & { pages: LetterheadPages },
  resample?: Resample,
): Promise<void> {
  const indices = chosenPages(doc, options.pages);
  if (indices.length === 0) return;
  if ('color' in options) {
    const color = rgb(...(options.color as Rgb));
    for (const index of indices) {
      const page = doc.getPage(index);
      await drawPaper(page, () => page.drawRectangle({ ...visibleBox(page), color }));
    }
    return;
  }
  const [first, next = first] = await embedSheets(doc, options.letterhead, resample);
  for (const index of indices) {
    const page = doc.getPage(index);
    const sheet = index === 0 ? first : next;
    const { x, y, width, height } = visibleBox(page);
    const scale = width / sheet.width;
    const place = { x, y: y + height - sheet.height * scale, xScale: scale, yScale: scale };
    await drawPaper(page, () => page.drawPage(sheet, place));
  }
}
