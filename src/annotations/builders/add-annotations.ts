/** Builds shapes, lines, text markup, notes and replies. Their drawings are made from their entries, in `appearances/`. */

import type { PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { ANNOT_FLAGS } from '../../pdf/annotations/annotation-look.ts';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { boundingRect, growRect, normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { pointsOf, rectOf } from '../appearances/annotation-entries.ts';
import { drawNote, NOTE_SIZE } from '../appearances/note-and-caret.ts';
import { arrowHeadLength, drawLine, drawShape } from '../appearances/shapes.ts';
import { drawTextMarkup } from '../appearances/text-markup.ts';
import { type AnnotationStyle, addAnnotation, annotationFields } from './annotation-fields.ts';
import { findAnnotation } from './find-annotation.ts';

export type MarkupSubtype = 'Highlight' | 'Underline' | 'StrikeOut';

export const NOTE_COLOR: Rgb = [1, 0.82, 0.18];

/** The outline lies on `rect`; `width` in points. */
export function addShapeAnnotation(
  doc: PDFDocument,
  pageIndex: number,
  rect: readonly number[],
  kind: 'square' | 'circle',
  style: AnnotationStyle & { width: number; fill?: Rgb },
): PDFRef {
  const half = style.width / 2;
  const extra = { BS: { W: style.width, S: 'S' }, IC: style.fill, RD: [half, half, half, half] };
  const subtype = kind === 'square' ? 'Square' : 'Circle';
  return addAnnotation(
    doc,
    pageIndex,
    annotationFields(subtype, growRect(normalizeRect(rect), half), style, extra),
    drawShape,
  );
}

/** `arrow` points at the end; `endings` names what stands at the start and at the end instead. */
export function addLineAnnotation(
  doc: PDFDocument,
  pageIndex: number,
  start: Point,
  end: Point,
  style: AnnotationStyle & { width: number; arrow?: boolean; endings?: readonly string[] },
): PDFRef {
  const rect = growRect(boundingRect([start, end]), arrowHeadLength(style.width));
  const extra = {
    L: [...start, ...end],
    BS: { W: style.width, S: 'S' },
    LE: style.endings ? [...style.endings] : ['None', style.arrow ? 'OpenArrow' : 'None'],
  };
  return addAnnotation(doc, pageIndex, annotationFields('Line', rect, style, extra), drawLine);
}

export function addTextMarkupAnnotation(
  doc: PDFDocument,
  pageIndex: number,
  quads: readonly (readonly number[])[],
  subtype: MarkupSubtype,
  style: AnnotationStyle,
): PDFRef {
  const QuadPoints = quads.flat();
  const fields = annotationFields(subtype, boundingRect(pointsOf(QuadPoints)), style, { QuadPoints });
  return addAnnotation(doc, pageIndex, fields, drawTextMarkup);
}

const noteRect = ([x, y]: Point): Rect => [x, y - NOTE_SIZE, x + NOTE_SIZE, y];

/** The note hangs right and down from the point, as the page is seen. */
export function addStickyNote(doc: PDFDocument, pageIndex: number, point: Point, style: AnnotationStyle): PDFRef {
  // Readers keep notes upright by themselves, so a turned drawing would lie on its side. The flag tells the others.
  const F = ANNOT_FLAGS.print | (pageRotation(doc.getPage(pageIndex)) ? ANNOT_FLAGS.noRotate : 0);
  const fields = annotationFields('Text', noteRect(point), style, { Name: 'Comment', Open: false, F });
  return addAnnotation(doc, pageIndex, fields, drawNote);
}

/** A reply shows in its thread only, never on the page. Null when there is nothing of that id to answer. */
export function addReply(doc: PDFDocument, pageIndex: number, id: string, style: AnnotationStyle): PDFRef | null {
  const parent = findAnnotation(doc, pageIndex, id);
  if (!parent) return null;
  const [left, , , top] = rectOf(parent.dict);
  const extra = { Name: 'Comment', IRT: parent.ref, RT: 'R', F: ANNOT_FLAGS.hidden | ANNOT_FLAGS.print };
  return addAnnotation(doc, pageIndex, annotationFields('Text', noteRect([left, top]), style, extra));
}
