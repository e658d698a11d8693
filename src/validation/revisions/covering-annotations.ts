/**
 * Finds annotations that came after a signature and make what was signed read differently: a white box with another
 * price on it, or zeros behind the price.
 */

import { PDFDict, type PDFDocument, PDFName, type PDFPage, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import {
  ANNOT_FLAGS,
  annotFlags,
  appearanceMatrix,
  appearanceStreamOf,
} from '../../pdf/annotations/annotation-look.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { findImagePlacements } from '../../pdf/content/image-placements.ts';
import { operandNumber } from '../../pdf/content/operands.ts';
import { decodeStreamBytes } from '../../pdf/content/page-content.ts';
import { pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { readPageScene, type Shape } from '../../pdf/content/page-scene.ts';
import { findPlacedForms, matrixOf } from '../../pdf/content/placed-forms.ts';
import { type Matrix, multiplyMatrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, growRect, normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, itemsOf, nameAt, numberArray } from '../../pdf/objects/dict-entries.ts';
import { annotationGlyphs, isPale, isSeen, type PlacedGlyph, placeGlyph } from './annotation-glyphs.ts';
import { drawnBoxes } from './annotation-shapes.ts';
import { drawsDigits, extendsNumber } from './extended-numbers.ts';
import { letsThrough } from './see-through.ts';

/** They lie on text by their nature, and mostly let it shine through. */
const MARKS = ['Highlight', 'Underline', 'StrikeOut', 'Squiggly'];
const SEE_THROUGH = ['SMask', 'Mask', 'ImageMask'];
/** The colour that readers fill an annotation with which has no drawing of its own. */
const BACKGROUNDS: Record<string, string | undefined> = { FreeText: 'C', Square: 'IC', Circle: 'IC', Polygon: 'IC' };
/** Nothing narrower hides a letter. In points. */
const LEAST_SIDE = 4;
/** Letters of this size, in points, hide the text beneath them like a box. */
const HUGE_LETTER = 36;
/** Letters that are nothing but a box. */
const BLOCK = /[\u2580-\u259f\u25a0-\u25ff\u2b1b\u2b1c]/u;
/** Of the page. No signature or note needs as much room. */
const LARGEST_SHARE = 1 / 4;
const MAX_DEPTH = 8;

const size = ([x1, y1, x2, y2]: Rect): Point => [x2 - x1, y2 - y1];

/** Along the lines of a broad pen. Slanted ones count only where they are short. */
function penAreas(points: readonly Point[], width: number): Rect[] {
  if (width < LEAST_SIDE) return [];
  const lines = points.slice(1).map((point, index) => boundingRect([points[index], point]));
  return lines.filter((line) => Math.min(...size(line)) <= width).map((line) => growRect(line, width / 2));
}

function letterAreas(letters: readonly PlacedGlyph[]): Rect[] {
  return letters
    .filter(
      (letter) =>
        isPale(letter) || BLOCK.test(letter.text) || Math.hypot(letter.matrix[2], letter.matrix[3]) >= HUGE_LETTER,
    )
    .map(({ matrix, width }) =>
      boundingRect(cornersOf([0, -0.1, width, 0.75]).map((corner) => transformPoint(matrix, corner))),
    );
}

/** Where a drawing paints areas or pictures, on the page. */
function paintedAreas(doc: PDFDocument, stream: PDFRawStream, matrix: Matrix, depth = 0): Rect[] {
  const ops = parseContentOps(decodeStreamBytes(doc, stream) ?? new Uint8Array());
  const resources = dictAt(stream.dict, 'Resources');
  const placed = (points: readonly Point[]) => points.map((point) => transformPoint(matrix, point));
  const onPage = (points: readonly Point[]) => boundingRect(placed(points));
  const penWidth = ({ first, ctm }: Shape) => {
    const [a, b] = multiplyMatrix(ctm, matrix);
    const set = ops.slice(0, first).findLast(({ operator }) => operator === 'w');
    return operandNumber(set?.operands[0], 1) * Math.hypot(a, b);
  };
  const pictures = new Map<string, [number, number]>();
  for (const [key, value] of dictAt(resources, 'XObject')?.entries() ?? []) {
    const object = doc.context.lookup(value);
    const isSolid = object instanceof PDFRawStream && !SEE_THROUGH.some((name) => object.dict.has(PDFName.of(name)));
    if (isSolid && nameAt(object.dict, 'Subtype') === 'Image') pictures.set(key.decodeText(), [1, 1]);
  }
  const { shapes } = readPageScene(ops);
  const strokes = letsThrough(doc, stream) ? [] : shapes.filter(({ stroked }) => stroked);
  const box = numberArray(entryAt(stream.dict, 'BBox'), 4);
  const hasShading = ops.some(({ operator }) => operator === 'sh');
  const inner = depth < MAX_DEPTH ? findPlacedForms(resources, ops, matrix) : [];
  return [
    ...shapes.flatMap(({ filled, points }) => (filled ? [onPage(points)] : [])),
    ...strokes.flatMap((shape) => penAreas(placed(shape.points), penWidth(shape))),
    // A shading fills all that its drawing may paint on.
    ...(box && hasShading ? [onPage(cornersOf(box))] : []),
    ...findImagePlacements(ops, pictures).map(({ corners }) => onPage(corners)),
    ...inner.flatMap((placed) => paintedAreas(doc, placed.form, placed.matrix, depth + 1)),
  ];
}

const isLarge = (area: Rect) => size(area).every((side) => side >= LEAST_SIDE);

function areasOfLook(doc: PDFDocument, annotation: PDFDict, look: PDFRawStream, letters: readonly PlacedGlyph[]) {
  const placed = appearanceMatrix(annotation, look);
  const areas = placed ? paintedAreas(doc, look, multiplyMatrix(matrixOf(look.dict), placed)) : [];
  return [...areas, ...(letsThrough(doc, look) ? [] : letterAreas(letters))].filter(isLarge);
}

/** Where it hides what the page shows. `letters` are those that it draws itself. */
export function coveredAreas(
  doc: PDFDocument,
  page: PDFPage,
  annotation: PDFDict,
  letters: readonly PlacedGlyph[] = [],
): Rect[] {
  const look = appearanceStreamOf(doc, annotation)?.stream;
  const corners = numberArray(entryAt(annotation, 'Rect'), 4);
  if (!corners) return [];
  const subtype = nameAt(annotation, 'Subtype') ?? '';
  const rect = normalizeRect(corners);
  if (!(look instanceof PDFRawStream)) {
    const background = BACKGROUNDS[subtype];
    const isFilled = background && itemsOf(entryAt(annotation, background)).length > 0;
    return [...(isFilled ? [rect] : []), ...letterAreas(letters).filter(isLarge)];
  }
  if (MARKS.includes(subtype) && letsThrough(doc, look)) return [];
  const [width, height] = size(rect);
  if (width * height > LARGEST_SHARE * page.getWidth() * page.getHeight()) return [rect];
  return areasOfLook(doc, annotation, look, letters);
}

/** Underscores, or dots in a row: a line to write on, which says nothing itself and lies under most signatures. */
function withoutBlankLines(glyphs: readonly PlacedGlyph[]): PlacedGlyph[] {
  const isDot = (index: number) => /^[.…]+$/.test(glyphs[index]?.text ?? '');
  const isInRow = (index: number) =>
    isDot(index) && [-2, -1, 0].some((first) => [0, 1, 2].every((next) => isDot(index + first + next)));
  return glyphs.filter(({ text }, index) => !/^_+$/.test(text) && !isInRow(index));
}

/** What the page itself shows. */
function signedGlyphs(doc: PDFDocument, page: PDFPage): PlacedGlyph[] {
  return pageGlyphs(readPageRuns(doc, page))
    .filter(isSeen)
    .map((glyph) => placeGlyph(glyph));
}

function hiddenText(signed: readonly PlacedGlyph[], areas: readonly Rect[]): string {
  const hidden = signed.filter(({ matrix, width }) => {
    const [x, y] = transformPoint(matrix, [width / 2, 0.3]);
    return areas.some(([x1, y1, x2, y2]) => x > x1 && x < x2 && y > y1 && y < y2);
  });
  return hidden.map(({ text }) => text).join('');
}

/** Of a date that is to be written on, such as "__.__.20__". */
const OPEN_YEAR = /^\D*(19|20)\D*$/;

/** Filled in, a field may hide dots and hints beneath it. A price there was put under it to be replaced. */
function entryHidesNumber(doc: PDFDocument, widget: PDFDict, signed: readonly PlacedGlyph[]): boolean {
  const rect = numberArray(entryAt(widget, 'Rect'), 4);
  const look = appearanceStreamOf(doc, widget)?.stream;
  const hasGround = itemsOf(entryAt(dictAt(widget, 'MK'), 'BG')).length > 0;
  const letters = annotationGlyphs(doc, widget, 'Widget');
  const hidden = hiddenText(signed, [
    ...(rect && hasGround ? [normalizeRect(rect)] : []),
    ...(look instanceof PDFRawStream ? areasOfLook(doc, widget, look, letters) : []),
  ]);
  return /[1-9]/.test(hidden) && !OPEN_YEAR.test(hidden);
}

interface SignedState {
  /** The object came or changed after the signature. */
  isLater(ref: PDFRef): boolean;
  /** What it was then, if it was a field on a page. */
  formerField(ref: PDFRef): { hidText: boolean } | undefined;
}

/** On the screen or on paper. */
function mayBeSeen(annotation: PDFDict): boolean {
  const flags = annotFlags(annotation);
  const { hidden, noView, print, toggleNoView } = ANNOT_FLAGS;
  return (flags & hidden) === 0 && ((flags & noView) === 0 || (flags & (print | toggleNoView)) !== 0);
}

export function laterAnnotationsMislead(doc: PDFDocument, { isLater, formerField }: SignedState): boolean {
  return doc.getPages().some((page) => {
    const later = resolveItems(doc, page.node.get(PDFName.of('Annots'))).flatMap((item) => {
      const annotation = doc.context.lookup(item);
      if (!(item instanceof PDFRef && annotation instanceof PDFDict && mayBeSeen(annotation))) return [];
      const look = appearanceStreamOf(doc, annotation)?.ref;
      return isLater(item) || (look && isLater(look)) ? { annotation, former: formerField(item) } : [];
    });
    const entries = later.filter(({ former }) => former && !former.hidText);
    const added = later.flatMap(({ annotation, former }) => {
      if (former) return [];
      const letters = annotationGlyphs(doc, annotation, nameAt(annotation, 'Subtype') ?? '');
      return { letters, areas: coveredAreas(doc, page, annotation, letters), boxes: drawnBoxes(doc, annotation) };
    });
    const isNothing = added.every((drawn) => Object.values(drawn).every(({ length }) => length === 0));
    if (isNothing && entries.length === 0) return false;
    const signed = signedGlyphs(doc, page);
    const telling = withoutBlankLines(signed);
    return (
      entries.some(({ annotation }) => entryHidesNumber(doc, annotation, telling)) ||
      added.some(
        ({ letters, areas, boxes }) =>
          hiddenText(telling, areas) !== '' || extendsNumber(signed, letters) || drawsDigits(signed, boxes),
      )
    );
  });
}
