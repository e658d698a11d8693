/**
 * New documents for printing: two or four pages per sheet, and the booklet. They show comments and fields as a printer
 * would, so the document that is given here is flattened.
 */

import { type PDFDocument, PDFName, type PDFPage, PDFRawStream, type PDFRef } from '@cantoo/pdf-lib';
import { flagForPrinting } from '../../annotations/appearances/print-flags.ts';
import { flattenPrintables } from '../../checks/pdfx/flatten-printables.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { copyPages } from '../../pdf/copying/copy-pages.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { cmOperator, type Matrix } from '../../pdf/geometry/matrix.ts';
import { mmToPoints } from '../../pdf/geometry/units.ts';
import { entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import type { Resample } from '../compress/compress-document.ts';
import { copyParts } from '../operations/copy-parts.ts';
import { pageRun } from '../page-range.ts';
import { PAPER_SIZES, type PaperSize } from './fit-to-paper.ts';
import { cutOutside } from './outside/cut-outside.ts';
import { quarterTurns, visibleSize } from './page-boxes.ts';

interface Grid {
  sheet: PaperSize;
  columns: number;
  rows: number;
  /** Around and between the cells, in points. */
  gap: number;
}

/** The page's content as a form whose origin is the corner of the crop box. */
function embedCroppedPage(page: PDFPage): PDFRef {
  const { doc, node } = page;
  const box = cropRect(page);
  const contents = entryAt(node, 'Contents');
  // A single stream needn't be unpacked and packed again.
  const form =
    contents instanceof PDFRawStream
      ? PDFRawStream.of(contents.dict.clone(), contents.contents)
      : doc.context.flateStream(readPageContent(doc, page));
  const entries = doc.context.obj({
    Type: 'XObject',
    Subtype: 'Form',
    BBox: box,
    Matrix: [1, 0, 0, 1, -box[0], -box[1]],
    Resources: node.get(PDFName.Resources),
    Group: node.get(pdfName('Group')),
  });
  for (const [key, value] of entries.entries()) form.dict.set(key, value);
  return doc.context.register(form);
}

/** Sets a page that is shown turned upright, with its lower left corner as seen at x, y. */
function uprightMatrix(page: PDFPage, x: number, y: number, scale: number): Matrix {
  const [width, height] = visibleSize(page).map((side) => side * scale);
  const matrices: Matrix[] = [
    [scale, 0, 0, scale, x, y],
    [0, -scale, scale, 0, x, y + height],
    [-scale, 0, 0, -scale, x + width, y + height],
    [0, scale, -scale, 0, x + width, y],
  ];
  return matrices[quarterTurns(page)];
}

interface Cutting {
  /** Without it, photos keep what was cropped away of them. */
  resample?: Resample;
  /** Is given how many pictures stay whole. */
  onWhole?: (pictures: number) => void;
}

/** `slots` holds a page index, or null for an empty cell; cells fill row by row from the top left. */
async function layOut(
  source: PDFDocument,
  slots: readonly (number | null)[],
  grid: Grid,
  { resample, onWhole }: Cutting,
): Promise<Uint8Array> {
  const { sheet, columns, rows, gap } = grid;
  flagForPrinting(source);
  await flattenPrintables(source, () => false);
  const { wholePictures } = await cutOutside(source, source.getPages(), resample);
  onWhole?.(wholePictures);
  const doc = await createPdf();
  const state = { isNew: true, isEmpty: true, isWhole: true, pageIndices: [], copies: [], files: [] };
  copyParts(source, doc, { ...state, without: ['attachments', 'scripts'] });
  const pages = await copyPages(doc, source, source.getPageIndices());
  const cellWidth = (sheet[0] - gap * (columns + 1)) / columns;
  const cellHeight = (sheet[1] - gap * (rows + 1)) / rows;
  for (let first = 0; first < slots.length; first += columns * rows) {
    const forms: Record<string, PDFRef> = {};
    const lines = slots.slice(first, first + columns * rows).map((index, cell) => {
      if (index === null) return '';
      const page = pages[index];
      const [width, height] = visibleSize(page);
      const scale = Math.min(cellWidth / width, cellHeight / height);
      const x = gap + (cell % columns) * (cellWidth + gap) + (cellWidth - width * scale) / 2;
      const y = sheet[1] - (Math.floor(cell / columns) + 1) * (cellHeight + gap) + (cellHeight - height * scale) / 2;
      forms[`Page${cell}`] = embedCroppedPage(page);
      return `q ${cmOperator(uprightMatrix(page, x, y, scale))} /Page${cell} Do Q\n`;
    });
    const { node } = doc.addPage([...sheet]);
    node.set(PDFName.Resources, doc.context.obj({ XObject: forms }));
    node.set(PDFName.Contents, doc.context.register(doc.context.stream(lines.join(''))));
    await breathe();
  }
  return savePdf(doc);
}

const landscape = ([width, height]: PaperSize): PaperSize => [height, width];

export function makeNUp(doc: PDFDocument, perSheet: 2 | 4, cutting: Cutting = {}): Promise<Uint8Array> {
  const sheet = perSheet === 2 ? landscape(PAPER_SIZES.A4) : PAPER_SIZES.A4;
  return layOut(doc, doc.getPageIndices(), { sheet, columns: 2, rows: perSheet / 2, gap: mmToPoints(6) }, cutting);
}

/** Four slots per sheet: left and right of the front, then of the back. Null stays empty. */
export function bookletOrder(pageCount: number): (number | null)[] {
  const slots = Math.ceil(pageCount / 4) * 4;
  return pageRun(0, slots / 4)
    .flatMap((sheet) => [slots - 1 - 2 * sheet, 2 * sheet, 2 * sheet + 1, slots - 2 - 2 * sheet])
    .map((index) => (index < pageCount ? index : null));
}

/** To be printed on both sides, turned over the short edge, and folded. */
export async function makeBooklet(doc: PDFDocument, cutting: Cutting = {}): Promise<Uint8Array> {
  const grid = { sheet: landscape(PAPER_SIZES.A4), columns: 2, rows: 1, gap: 0 };
  return layOut(doc, bookletOrder(doc.getPageCount()), grid, cutting);
}
