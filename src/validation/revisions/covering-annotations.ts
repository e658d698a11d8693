/** Finds annotations that came after a signature and hide what was signed: a white box with another price on it. */

import { PDFDict, type PDFDocument, PDFName, type PDFPage, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import {
  ANNOT_FLAGS,
  annotFlags,
  appearanceMatrix,
  appearanceStreamOf,
} from '../../pdf/annotations/annotation-look.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { findImagePlacements } from '../../pdf/content/image-placements.ts';
import { decodeStreamBytes } from '../../pdf/content/page-content.ts';
import { isBlankGlyph, isInvisible, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import { findPlacedForms, matrixOf } from '../../pdf/content/placed-forms.ts';
import { type Matrix, multiplyMatrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, nameAt, numberArray } from '../../pdf/objects/dict-entries.ts';

/** They lie on text by their nature, and mostly let it shine through. */
const MARKS = ['Highlight', 'Underline', 'StrikeOut', 'Squiggly'];
const SEE_THROUGH = ['SMask', 'Mask', 'ImageMask'];
/** Nothing narrower hides a letter. In points. */
const LEAST_SIDE = 4;
/** Of the page. No signature or note needs as much room. */
const LARGEST_SHARE = 1 / 4;
const MAX_DEPTH = 8;

const size = ([x1, y1, x2, y2]: Rect): Point => [x2 - x1, y2 - y1];

/** Where a drawing paints areas or pictures, on the page. */
function paintedAreas(doc: PDFDocument, stream: PDFRawStream, matrix: Matrix, depth = 0): Rect[] {
  const ops = parseContentOps(decodeStreamBytes(doc, stream) ?? new Uint8Array());
  const resources = dictAt(stream.dict, 'Resources');
  const onPage = (points: readonly Point[]) => boundingRect(points.map((point) => transformPoint(matrix, point)));
  const pictures = new Map<string, [number, number]>();
  for (const [key, value] of dictAt(resources, 'XObject')?.entries() ?? []) {
    const object = doc.context.lookup(value);
    const isSolid = object instanceof PDFRawStream && !SEE_THROUGH.some((name) => object.dict.has(PDFName.of(name)));
    if (isSolid && nameAt(object.dict, 'Subtype') === 'Image') pictures.set(key.decodeText(), [1, 1]);
  }
  const inner = depth < MAX_DEPTH ? findPlacedForms(resources, ops, matrix) : [];
  return [
    ...readPageScene(ops).shapes.flatMap(({ filled, points }) => (filled ? [onPage(points)] : [])),
    ...findImagePlacements(ops, pictures).map(({ corners }) => onPage(corners)),
    ...inner.flatMap((placed) => paintedAreas(doc, placed.form, placed.matrix, depth + 1)),
  ];
}

function coveredAreas(doc: PDFDocument, page: PDFPage, annotation: PDFDict): Rect[] {
  const look = appearanceStreamOf(doc, annotation)?.stream;
  const corners = numberArray(entryAt(annotation, 'Rect'), 4);
  const isHidden = annotFlags(annotation) & (ANNOT_FLAGS.hidden | ANNOT_FLAGS.noView);
  if (!(look instanceof PDFRawStream) || !corners || isHidden) return [];
  if (MARKS.includes(nameAt(annotation, 'Subtype') ?? '') && dictAt(dictAt(look.dict, 'Resources'), 'ExtGState')) {
    return [];
  }
  const rect = normalizeRect(corners);
  const [width, height] = size(rect);
  if (width * height > LARGEST_SHARE * page.getWidth() * page.getHeight()) return [rect];
  const placed = appearanceMatrix(annotation, look);
  const areas = placed ? paintedAreas(doc, look, multiplyMatrix(matrixOf(look.dict), placed)) : [];
  return areas.filter((area) => size(area).every((side) => side >= LEAST_SIDE));
}

function hidesText(doc: PDFDocument, page: PDFPage, areas: readonly Rect[]): boolean {
  const glyphs = pageGlyphs(readPageRuns(doc, page)).filter((glyph) => !isInvisible(glyph.run) && !isBlankGlyph(glyph));
  return glyphs.some(({ matrix, width }) => {
    const along = width / (Math.hypot(matrix[0], matrix[1]) || 1) / 2;
    const [x, y] = transformPoint(matrix, [along, 0.3]);
    return areas.some(([x1, y1, x2, y2]) => x > x1 && x < x2 && y > y1 && y < y2);
  });
}

interface SignedState {
  /** The object came or changed after the signature. */
  isLater(ref: PDFRef): boolean;
  /** It was a form field then. Filled in, it may hide the dots that it stands on. */
  wasField(ref: PDFRef): boolean;
}

export function laterAnnotationsHideText(doc: PDFDocument, { isLater, wasField }: SignedState): boolean {
  return doc.getPages().some((page) => {
    const areas = resolveItems(doc, page.node.get(PDFName.of('Annots'))).flatMap((item) => {
      const annotation = doc.context.lookup(item);
      if (!(item instanceof PDFRef && annotation instanceof PDFDict) || wasField(item)) return [];
      const look = appearanceStreamOf(doc, annotation)?.ref;
      return isLater(item) || (look && isLater(look)) ? coveredAreas(doc, page, annotation) : [];
    });
    return areas.length > 0 && hidesText(doc, page, areas);
  });
}
