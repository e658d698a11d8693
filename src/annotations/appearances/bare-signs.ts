/** Stamps and attached files that come without a drawing. Readers show a sign for them, so a file for the archive needs one. */

import {
  concatTransformationMatrix,
  type PDFDict,
  type PDFDocument,
  setFillingRgbColor,
  stroke,
} from '@cantoo/pdf-lib';
import { roundedRectPath } from '../../pdf/drawing/appearance.ts';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { hasName, nameAt } from '../../pdf/objects/dict-entries.ts';
import { colorAt, rectOf, turnOf } from './annotation-entries.ts';
import { BLACK, path, pen, ROUND_CAPS, setAppearance, textAt, uprightIn } from './drawing.ts';
import { NOTE_SIZE } from './note-and-caret.ts';

const STAMP_RED: Rgb = [0.7, 0.1, 0.1];

/** "NotApproved" reads "NOT APPROVED"; a stamp without a name shows nothing. */
async function drawStamp(doc: PDFDocument, annot: PDFDict): Promise<void> {
  // Only plain Latin letters survive, so digits, signs and spaces in the name vanish. A space then
  // goes before each capital but the first letter, which also spaces out a run of capitals: "ABC"
  // reads "A B C".
  const letters = (nameAt(annot, 'Name') ?? '').replace(/[^A-Za-z]/g, '');
  const label = letters.replace(/(?!^)(?=[A-Z])/g, ' ').toUpperCase();
  if (!label) return setAppearance(doc, annot, []);
  const font = await embedAppFont(doc, 'bold');
  const { width, height, transform } = uprightIn(rectOf(annot), turnOf(annot));
  // Half the height, or less where the label would take more than 90% of the width. In a box of
  // 100 by 40, a label 5 wide at size 1 gets min(20, 18) = 18.
  const size = Math.min(height / 2, (0.9 * width) / font.widthOfTextAtSize(label, 1));
  // The baseline lies 0.36 of the size below the middle, about half the height of a capital, which
  // centres the letters.
  const start: Point = [(width - font.widthOfTextAtSize(label, size)) / 2, height / 2 - 0.36 * size];
  const color = colorAt(annot, 'C') ?? STAMP_RED;
  // The pen is 2 wide and its frame is set in by 1, so the outer half of the stroke still fits
  // inside the rectangle.
  const drawing = [
    transform,
    ...pen(color, 2),
    ...roundedRectPath(1, 1, width - 2, height - 2, 0),
    stroke(),
    setFillingRgbColor(...color),
    ...textAt(start, font.encodeText(label), 'F1', size),
  ];
  setAppearance(doc, annot, drawing, { Font: { F1: font.ref } });
}

/**
 * One open line in a square of NOTE_SIZE units, measured from its lower left corner.
 */
const PAPER_CLIP: Point[] = [
  [15, 15],
  [15, 6],
  [11, 3],
  [7, 6],
  [7, 17],
  [10, 19],
  [13, 17],
  [13, 8],
  [11, 6],
  [9, 8],
  [9, 15],
];

function drawPaperClip(doc: PDFDocument, annot: PDFDict): void {
  const [x1, y1, x2, y2] = rectOf(annot);
  // The shorter side sets the scale, so the clip keeps its proportions. It sits in the upper left
  // corner of a longer rectangle, and its pen width is scaled along with it.
  const scale = Math.min(x2 - x1, y2 - y1) / NOTE_SIZE;
  setAppearance(doc, annot, [
    concatTransformationMatrix(scale, 0, 0, scale, x1, y2 - scale * NOTE_SIZE),
    ...pen(colorAt(annot, 'C') ?? BLACK, 1.4),
    ROUND_CAPS,
    ...path(PAPER_CLIP),
    stroke(),
  ]);
}

/** Other kinds stay as they are. */
export async function drawBareSign(doc: PDFDocument, annot: PDFDict): Promise<void> {
  if (hasName(annot, 'Subtype', 'Stamp')) await drawStamp(doc, annot);
  else if (hasName(annot, 'Subtype', 'FileAttachment')) drawPaperClip(doc, annot);
}
