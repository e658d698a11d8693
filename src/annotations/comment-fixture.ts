/** For tests: a page with one comment of each kind that the program draws itself. */

import { degrees, type PDFDocument } from '@cantoo/pdf-lib';
import { createPdf, savePdf } from '../pdf/document.ts';
import type { Rgb } from '../pdf/geometry/colors.ts';
import type { AnnotationEntries } from './appearances/annotation-entries.ts';
import {
  addLineAnnotation,
  addShapeAnnotation,
  addStickyNote,
  addTextMarkupAnnotation,
} from './builders/add-annotations.ts';
import { addAnnotation, annotationFields } from './builders/annotation-fields.ts';
import { setAnnotationStyle } from './builders/change-annotation.ts';
import { annotationId, listPageAnnotations } from './builders/find-annotation.ts';
import { addStampAnnotation } from './builders/stamps.ts';
import { addInsertSuggestion } from './review/suggestions.ts';

export const BLUE: Rgb = [0, 0, 1];

/** Two empty pages of 300 × 200 points. */
export async function blankPages(rotation = 0): Promise<Uint8Array> {
  const doc = await createPdf();
  // The size is that of the unrotated page: with 90 degrees it is shown 200 wide and 300 high. The
  // library takes only multiples of 90.
  for (const _ of [1, 2]) doc.addPage([300, 200]).setRotation(degrees(rotation));
  return savePdf(doc);
}

export function idsOn(doc: PDFDocument, pageIndex = 0): string[] {
  // In the order of the page's list. An annotation that stands in the list itself has no `ref` and
  // makes this throw, so it suits only pages whose comments are objects of their own.
  return listPageAnnotations(doc, pageIndex).map(({ ref }) => annotationId(ref!));
}

/**
 * Shared by most kinds below; those that need more spread it into an object of their own.
 */
const style = { color: BLUE, author: 'Anna', width: 3 };
/**
 * Corners as x and y in the order upper left, upper right, lower left, lower right: a line of text
 * 100 wide and 30 high.
 */
const QUAD = [100, 130, 200, 130, 100, 100, 200, 100];

/** Its entries only; restyling draws it. */
async function addRestyled(
  doc: PDFDocument,
  subtype: string,
  contents: string,
  extra: AnnotationEntries,
): Promise<void> {
  // The rectangle is the same for each kind made here, whatever `extra` says about its shape.
  const ref = addAnnotation(doc, 0, annotationFields(subtype, [100, 100, 150, 130], { ...style, contents }, extra));
  // Goes through the id, as a change made by a person would, so the annotation must already be on
  // the first page.
  await setAnnotationStyle(doc, 0, annotationId(ref), { color: BLUE });
}

/** Each adds one comment around the middle of the first page. */
export const COMMENT_KINDS: Record<string, (doc: PDFDocument) => unknown> = {
  // The corners are given from right to left and top to bottom, the reverse of the ellipse, so
  // that both orders occur.
  rectangle: (doc) => addShapeAnnotation(doc, 0, [200, 130, 100, 70], 'square', style),
  ellipse: (doc) => addShapeAnnotation(doc, 0, [100, 70, 200, 130], 'circle', { ...style, fill: [0.8, 0.8, 1] }),
  arrow: (doc) => addLineAnnotation(doc, 0, [100, 130], [200, 70], { ...style, arrow: true }),
  highlight: (doc) => addTextMarkupAnnotation(doc, 0, [QUAD], 'Highlight', style),
  underline: (doc) => addTextMarkupAnnotation(doc, 0, [QUAD], 'Underline', style),
  'strike-out': (doc) => addTextMarkupAnnotation(doc, 0, [QUAD], 'StrikeOut', style),
  note: (doc) => addStickyNote(doc, 0, [140, 110], { ...style, contents: 'Warum?' }),
  caret: (doc) => addInsertSuggestion(doc, 0, [150, 100], 30, 'Hallo', ' du'),
  'text box': (doc) => addRestyled(doc, 'FreeText', 'Hallo', { C: undefined }),
  'text box with signs': (doc) => addRestyled(doc, 'FreeText', 'Gut gemacht 👍', { C: undefined }),
  // The measured line lies on the lower edge, 100 points long; the text is given, not worked out
  // from that length.
  measurement: (doc) => addRestyled(doc, 'Line', '3,53 m', { IT: 'LineDimension', L: [100, 100, 200, 100] }),
  cloud: (doc) =>
    addRestyled(doc, 'Polygon', '', { Vertices: [100, 70, 200, 70, 200, 130, 100, 130], BE: { S: 'C', I: 2 } }),
  'cloudy rectangle': (doc) => addRestyled(doc, 'Square', '', { BE: { S: 'C', I: 1 } }),
  // Without a date the stamp bears the time of the run, so its drawing can differ from one run to
  // the next.
  stamp: (doc) => addStampAnnotation(doc, 0, [150, 100], 'Checked', { author: 'Anna' }),
};
