/** Makes a comment or field as much larger or smaller as the page beneath it. */

import { PDFArray, type PDFDict, type PDFDocument, type PDFObject } from '@cantoo/pdf-lib';
import { scaleFontSize } from '../../forms/fields/field-style.ts';
import { entryAt, hasName, itemsOf, pdfName, readNumberArray } from '../../pdf/objects/dict-entries.ts';
import { type LengthChange, scaleMeasure } from './scale-measures.ts';

/** The entries of an annotation that hold places on the page. */
const PLACES = ['Rect', 'QuadPoints', 'Vertices', 'L', 'CL', 'RD'];

/** New arrays throughout: annotations may share theirs. */
export function scaleAnnotation(doc: PDFDocument, annotation: PDFDict, change: LengthChange): void {
  const factor = change.perUnit;
  scaleMeasure(annotation, change);
  if (annotation.has(pdfName('DA')) || hasName(annotation, 'Subtype', 'Widget')) scaleFontSize(doc, annotation, factor);
  const scaled = (list: PDFObject | undefined) => (readNumberArray(list) ?? []).map((value) => value * factor);
  for (const key of [...PLACES, 'InkList']) {
    const list = entryAt(annotation, key);
    if (!(list instanceof PDFArray)) continue;
    annotation.set(pdfName(key), annotation.context.obj(key === 'InkList' ? itemsOf(list).map(scaled) : scaled(list)));
  }
}
