/** The lines, areas and pictures that an annotation draws, each as a box on the page. */

import { type PDFDict, type PDFDocument, PDFRawStream } from '@cantoo/pdf-lib';
import { appearanceMatrix, appearanceStreamOf } from '../../pdf/annotations/annotation-look.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { findImagePlacements } from '../../pdf/content/image-placements.ts';
import { decodeStreamBytes } from '../../pdf/content/page-content.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import { findPlacedForms, matrixOf } from '../../pdf/content/placed-forms.ts';
import { type Matrix, multiplyMatrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../../pdf/geometry/rect.ts';
import { dictAt, entryAt, itemsOf, nameAt, numberArray } from '../../pdf/objects/dict-entries.ts';

/**
 * The deepest level still read: a form at depth 8 gives its own boxes, but the forms placed in it
 * are skipped. This also ends the recursion when a form places itself.
 */
const MAX_DEPTH = 8;
/** The entries that hold the points of a line. */
const POINTS: Record<string, string | undefined> = { Line: 'L', PolyLine: 'Vertices', Polygon: 'Vertices' };

/**
 * `matrix` leads from the form's space to the page. It is handed to `findPlacedForms`, so each
 * nested form brings its own matrix for the next call. The boxes come grouped by kind, not in the
 * order of painting.
 */
function boxesOfForm(doc: PDFDocument, form: PDFRawStream, matrix: Matrix, depth = 0): Rect[] {
  const ops = parseContentOps(decodeStreamBytes(doc, form) ?? new Uint8Array());
  const resources = dictAt(form.dict, 'Resources');
  // Points are moved to the page before they are boxed, so a turned shape gets an upright box
  // around its turned corners.
  const onPage = (points: readonly Point[]) => boundingRect(points.map((point) => transformPoint(matrix, point)));
  const pictures = new Map<string, [number, number]>();
  for (const [key, value] of dictAt(resources, 'XObject')?.entries() ?? []) {
    // Resources usually hold references, so the object is looked up before its type is tested.
    // Forms are left to `findPlacedForms`.
    const object = doc.context.lookup(value);
    if (object instanceof PDFRawStream && nameAt(object.dict, 'Subtype') === 'Image')
      pictures.set(key.decodeText(), [1, 1]);
  }
  const inner = depth < MAX_DEPTH ? findPlacedForms(resources, ops, matrix) : [];
  return [
    ...readPageScene(ops).shapes.flatMap(({ points, isBlank }) => (isBlank ? [] : [onPage(points)])),
    ...findImagePlacements(ops, pictures).map(({ corners }) => onPage(corners)),
    ...inner.flatMap((placed) => boxesOfForm(doc, placed.form, placed.matrix, depth + 1)),
  ];
}

/** What readers draw themselves, line by line, where the annotation has no drawing. */
export function plainLines(annotation: PDFDict): Point[][] {
  const subtype = nameAt(annotation, 'Subtype') ?? '';
  const rect = numberArray(entryAt(annotation, 'Rect'), 4);
  if (['Square', 'Circle'].includes(subtype) && rect) {
    // The first corner is repeated to close the outline. A circle is given as its rectangle.
    const [corner, ...others] = cornersOf(rect);
    return [[corner, ...others, corner]];
  }
  // An ink list holds one list per stroke; the other kinds have a single flat list, wrapped here
  // to match.
  const lists =
    subtype === 'Ink' ? itemsOf(entryAt(annotation, 'InkList')) : [entryAt(annotation, POINTS[subtype] ?? '')];
  return lists.flatMap((list) => {
    const numbers = numberArray(list, itemsOf(list).length) ?? [];
    // Pairs up the numbers: 10, 20, 30, 40 become (10, 20) and (30, 40). A last x without its y
    // gets 0.
    const points = numbers.flatMap((x, at): Point[] => (at % 2 ? [] : [[x, numbers[at + 1] ?? 0]]));
    return points.length > 0 ? [points] : [];
  });
}

export function drawnBoxes(doc: PDFDocument, annotation: PDFDict): Rect[] {
  const look = appearanceStreamOf(doc, annotation)?.stream;
  if (!(look instanceof PDFRawStream)) return plainLines(annotation).map(boundingRect);
  // Without a placement the result is empty; `plainLines` stands in only for a missing drawing.
  const placed = appearanceMatrix(annotation, look);
  return placed ? boxesOfForm(doc, look, multiplyMatrix(matrixOf(look.dict), placed)) : [];
}
