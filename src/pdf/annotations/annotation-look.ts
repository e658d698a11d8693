/** Whether an annotation or a field's widget shows, with which drawing, and where that drawing lies on the page. */

import { PDFDict, type PDFDocument, PDFName, type PDFPage, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { IDENTITY_MATRIX, type Matrix, transformPoint } from '../geometry/matrix.ts';
import { dictAt, dictsAt, entryAt, hasName, numberArray, numberAt, pdfName } from '../objects/dict-entries.ts';
import { decodePdfText } from '../pdf-strings.ts';

export const ANNOT_FLAGS = {
  invisible: 1,
  hidden: 2,
  print: 4,
  noZoom: 8,
  noRotate: 16,
  noView: 32,
  readOnly: 64,
  locked: 128,
  toggleNoView: 256,
  lockedContents: 512,
};

export function annotFlags(annot: PDFDict): number {
  return numberAt(annot, 'F') ?? 0;
}

export function isPrintableAnnot(annot: PDFDict): boolean {
  return (annotFlags(annot) & (ANNOT_FLAGS.print | ANNOT_FLAGS.hidden)) === ANNOT_FLAGS.print;
}

export function pageAnnots(page: PDFPage): PDFDict[] {
  return dictsAt(page.node, 'Annots');
}

export interface Appearance {
  /** Undefined for a stream that isn't an object of its own yet. */
  ref: PDFRef | undefined;
  stream: PDFStream;
}

/** LibreOffice says "Yes" for a box that is ticked from the start, whatever it has called the state. Gives that state. */
export function foreignTick(widget: PDFDict): PDFName | undefined {
  const states = entryAt(dictAt(widget, 'AP'), 'N');
  if (!(states instanceof PDFDict) || !hasName(widget, 'AS', 'Yes') || !hasName(widget, 'V', 'Yes')) return undefined;
  const [on, ...others] = states.keys().filter((state) => state !== pdfName('Off'));
  return others.length === 0 && on !== pdfName('Yes') ? on : undefined;
}

/** Where a script has ticked a box without storing the state that it shows, the value says it, as in browsers. */
export function shownState(widget: PDFDict): PDFName {
  const state = foreignTick(widget) ?? entryAt(widget, 'AS');
  if (state instanceof PDFName) return state;
  const value = entryAt(widget, 'V') ?? entryAt(dictAt(widget, 'Parent'), 'V');
  return value instanceof PDFName ? value : pdfName(decodePdfText(value) || 'Off');
}

/** The normal appearance, for the state that the annotation is in. */
export function appearanceStreamOf(doc: PDFDocument, annot: PDFDict): Appearance | undefined {
  let entry = dictAt(annot, 'AP')?.get(pdfName('N'));
  const states = doc.context.lookup(entry);
  if (states instanceof PDFDict) {
    entry = states.get(shownState(annot));
  }
  const stream = doc.context.lookup(entry);
  return stream instanceof PDFStream ? { ref: entry instanceof PDFRef ? entry : undefined, stream } : undefined;
}

export function formMatrix(form: PDFDict): Matrix {
  return (numberArray(entryAt(form, 'Matrix'), 6) as Matrix | undefined) ?? IDENTITY_MATRIX;
}

/** Fits the appearance into the annotation's rectangle. The form's own matrix is left to the operator that draws it. */
export function appearanceMatrix(annot: PDFDict, { dict }: PDFStream): Matrix | undefined {
  const rect = numberArray(entryAt(annot, 'Rect'), 4);
  const box = numberArray(entryAt(dict, 'BBox'), 4);
  if (!rect || !box) return undefined;
  const matrix = formMatrix(dict);
  const corners = [box[0], box[2]].flatMap((x) => [box[1], box[3]].map((y) => transformPoint(matrix, [x, y])));
  const along = (axis: number) => {
    const values = corners.map((corner) => corner[axis]);
    const scale = Math.abs(rect[axis + 2] - rect[axis]) / (Math.max(...values) - Math.min(...values));
    return { scale, shift: Math.min(rect[axis], rect[axis + 2]) - Math.min(...values) * scale };
  };
  const [x, y] = [along(0), along(1)];
  if (!Number.isFinite(x.scale) || !Number.isFinite(y.scale)) return undefined;
  return [x.scale, 0, 0, y.scale, x.shift, y.shift];
}
