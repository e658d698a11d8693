/** Where an annotation hides what the page shows beneath it. */

import { type PDFDict, type PDFDocument, type PDFPage, PDFRawStream } from '@cantoo/pdf-lib';
import { appearanceMatrix, appearanceStreamOf } from '../../pdf/annotations/annotation-look.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { findImagePlacements } from '../../pdf/content/image-placements.ts';
import { operandNumber } from '../../pdf/content/operands.ts';
import { decodeStreamBytes } from '../../pdf/content/page-content.ts';
import { readPageScene, type Shape } from '../../pdf/content/page-scene.ts';
import { findPlacedForms, matrixOf } from '../../pdf/content/placed-forms.ts';
import { type Matrix, multiplyMatrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, growRect, normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { dictAt, entryAt, itemsOf, nameAt, numberArray, numberAt } from '../../pdf/objects/dict-entries.ts';
import { isPale, type PlacedGlyph } from './annotation-glyphs.ts';
import { plainLines } from './annotation-shapes.ts';
import { brightness } from './entry-style.ts';
import { DARKEST, letsThrough } from './see-through.ts';
import { joinStrips, solidParts } from './solid-parts.ts';

/** They lie on text by their nature, and mostly let it shine through. */
const MARKS = ['Highlight', 'Underline', 'StrikeOut', 'Squiggly'];
/** The colour that readers fill an annotation with which has no drawing of its own. */
const BACKGROUNDS: Record<string, string | undefined> = { FreeText: 'C', Square: 'IC', Circle: 'IC', Polygon: 'IC' };
/** Nothing narrower hides a letter of the usual size. In points. */
export const LEAST_SIDE = 4;
/** Letters of this size, in points, hide the text beneath them like a box. */
const HUGE_LETTER = 36;
/** Letters that are nothing but a box. */
const BLOCK = /[\u2580-\u259f\u25a0-\u25ff\u2b1b\u2b1c]/u;
/** Of the page. No signature or note needs as much room. */
const LARGEST_SHARE = 1 / 4;
const MAX_DEPTH = 8;

const size = ([x1, y1, x2, y2]: Rect): Point => [x2 - x1, y2 - y1];

/** Along the lines of a pen. Slanted ones count only where they are short. */
function penAreas(points: readonly Point[], width: number): Rect[] {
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
  const pictures = new Map<string, Rect[]>();
  for (const [key, value] of dictAt(resources, 'XObject')?.entries() ?? []) {
    const object = doc.context.lookup(value);
    if (object instanceof PDFRawStream && nameAt(object.dict, 'Subtype') === 'Image')
      pictures.set(key.decodeText(), solidParts(doc, object));
  }
  const sizes = new Map([...pictures.keys()].map((name) => [name, [1, 1] as [number, number]]));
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
    ...findImagePlacements(ops, sizes).flatMap(({ name, corners, matrix: own }) =>
      name === null
        ? [onPage(corners)]
        : (pictures.get(name) ?? []).map((part) =>
            onPage(cornersOf(part).map((corner) => transformPoint(own, corner))),
          ),
    ),
    ...inner.flatMap((placed) => paintedAreas(doc, placed.form, placed.matrix, depth + 1)),
  ];
}

const isLarge = (area: Rect, least = LEAST_SIDE) => size(area).every((side) => side >= least);

export function areasOfLook(
  doc: PDFDocument,
  annotation: PDFDict,
  look: PDFRawStream,
  letters: readonly PlacedGlyph[],
  least = LEAST_SIDE,
) {
  const placed = appearanceMatrix(annotation, look);
  const areas = placed ? paintedAreas(doc, look, multiplyMatrix(matrixOf(look.dict), placed)) : [];
  return joinStrips([...areas, ...(letsThrough(doc, look) ? [] : letterAreas(letters))]).filter((area) =>
    isLarge(area, least),
  );
}

/** Of the lines that readers draw themselves. */
const plainWidth = (annotation: PDFDict) =>
  numberAt(dictAt(annotation, 'BS'), 'W') ?? numberArray(entryAt(annotation, 'Border'), 3)?.[2] ?? 1;

/** Where it hides what the page shows. `letters` are those that it draws itself; no side is shorter than `least` points. */
export function coveredAreas(
  doc: PDFDocument,
  page: PDFPage,
  annotation: PDFDict,
  letters: readonly PlacedGlyph[] = [],
  least = LEAST_SIDE,
): Rect[] {
  const look = appearanceStreamOf(doc, annotation)?.stream;
  const corners = numberArray(entryAt(annotation, 'Rect'), 4);
  if (!corners) return [];
  const subtype = nameAt(annotation, 'Subtype') ?? '';
  const rect = normalizeRect(corners);
  if (!(look instanceof PDFRawStream)) {
    const background = BACKGROUNDS[subtype];
    const color = numberArray(entryAt(annotation, 'C'), 3);
    const isBlackMark = subtype === 'Highlight' && color && brightness(color) < DARKEST;
    const ground =
      subtype === 'Widget' ? entryAt(dictAt(annotation, 'MK'), 'BG') : background && entryAt(annotation, background);
    const isFilled = !!ground && itemsOf(ground).length > 0;
    const lines = plainLines(annotation).flatMap((points) => penAreas(points, plainWidth(annotation)));
    return [
      ...(isFilled || isBlackMark ? [rect] : []),
      ...joinStrips([...lines, ...letterAreas(letters)]).filter((area) => isLarge(area)),
    ];
  }
  if (MARKS.includes(subtype) && letsThrough(doc, look)) return [];
  const [width, height] = size(rect);
  if (width * height > LARGEST_SHARE * page.getWidth() * page.getHeight()) return [rect];
  // The line of an underline touches the commas above it.
  return areasOfLook(doc, annotation, look, letters, MARKS.includes(subtype) ? LEAST_SIDE : least);
}
