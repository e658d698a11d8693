/** Pen strokes, polygons and wavy lines. Readers draw these themselves, but a file for the archive or the press must. */

import {
  closePath,
  fill,
  type PDFDict,
  type PDFDocument,
  type PDFOperator,
  setFillingRgbColor,
  stroke,
} from '@cantoo/pdf-lib';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { boundingRect, growRect } from '../../pdf/geometry/rect.ts';
import { entryAt, itemsOf, nameAt } from '../../pdf/objects/dict-entries.ts';
import { borderWidthOf, colorAt, numbersOf, pointsOf, rectOf, setEntries } from './annotation-entries.ts';
import { cloudArcWidth, cloudPath } from './clouds.ts';
import { BLACK, path, pen, penOf, ROUND_CAPS, setAppearance } from './drawing.ts';
import { arrowHeadLength, lineEnding } from './shapes.ts';
import { between, cornersOf, distance, inkPathsOf } from './text-markup.ts';

/** Of the line's height. */
const WAVE = 1 / 6;
/** A quad that is all width and no height would ask for millions. */
const MOST_WAVES = 2000;

interface Strokes {
  /**
   * These points decide how large the rectangle must be; only the operators in the drawing are
   * painted.
   */
  lines: Point[][];
  drawing: PDFOperator[];
  /** How far the drawing reaches beyond its points. */
  margin: number;
}

function inkStrokes(annot: PDFDict): Strokes {
  // A dot is a line that ends where it begins.
  const lines = inkPathsOf(annot).map((points) => (points.length === 1 ? [points[0], points[0]] : points));
  // The round caps make a dot visible, since a line without length shows nothing with flat ends.
  // One stroke at the end paints all the lines together.
  const drawing = [...penOf(annot), ROUND_CAPS, ...lines.flatMap(path), stroke()];
  return { lines, drawing, margin: borderWidthOf(annot) };
}

function polygon(annot: PDFDict): Strokes {
  const points = pointsOf(numbersOf(annot, 'Vertices'));
  const [interior, width] = [colorAt(annot, 'IC'), borderWidthOf(annot)];
  const arcWidth = cloudArcWidth(annot);
  // The outline goes in twice when there is both a fill and a stroke, because painting uses up the
  // current path. Fewer than three corners enclose no area, so they get straight lines even when a
  // cloud is asked for.
  const outline = [...(arcWidth && points.length > 2 ? cloudPath(points, arcWidth) : path(points)), closePath()];
  const drawing = [
    ...(interior ? [setFillingRgbColor(...interior), ...outline, fill()] : []),
    ...(width > 0 ? [...penOf(annot), ...outline, stroke()] : []),
  ];
  // An arc bulges by 0.75 * 0.66 of its width, just under half. At intensity 1 the width is 9,
  // which adds 4.5 to the margin.
  return { lines: [points], drawing, margin: width + (arcWidth ?? 0) / 2 };
}

function polyLine(annot: PDFDict): Strokes {
  const points = pointsOf(numbersOf(annot, 'Vertices'));
  // The first name belongs to the first vertex and the second to the last. Each ending gets the
  // neighbouring point before its own, as that gives it its direction, so a single point can have
  // none.
  const [first, last] = itemsOf(entryAt(annot, 'LE'));
  const endings =
    points.length < 2
      ? []
      : [...lineEnding(annot, first, points[1], points[0]), ...lineEnding(annot, last, points.at(-2)!, points.at(-1)!)];
  const drawing = [...penOf(annot), ...path(points), stroke(), ...endings];
  return { lines: [points], drawing, margin: arrowHeadLength(borderWidthOf(annot)) };
}

function waves(annot: PDFDict): Strokes {
  const lines = cornersOf(annot).map(([upperLeft, upperRight, lowerLeft, lowerRight]) => {
    // A mark 12 high and 60 wide gives waves of height 2 and 30 steps, hence 31 points. The
    // fallbacks to 1 keep a flat or empty quad from dividing by zero.
    const height = WAVE * distance(upperLeft, lowerLeft) || 1;
    const steps = Math.min(MOST_WAVES, Math.ceil(distance(lowerLeft, lowerRight) / height) || 1);
    return Array.from({ length: steps + 1 }, (_, step) => {
      const [low, high] = [between(lowerLeft, lowerRight, step / steps), between(upperLeft, upperRight, step / steps)];
      // Even steps lie a sixth of the way up from the lower edge and odd ones on it. Going by the
      // quad's own corners makes the wave follow turned text.
      return between(low, high, step % 2 ? 0 : WAVE);
    });
  });
  return { lines, drawing: [...pen(colorAt(annot, 'C') ?? BLACK, 1), ...lines.flatMap(path), stroke()], margin: 1 };
}

const STROKES_BY_SUBTYPE = new Map<string | undefined, (annot: PDFDict) => Strokes>([
  ['Ink', inkStrokes],
  ['Polygon', polygon],
  ['PolyLine', polyLine],
  ['Squiggly', waves],
]);

/** Other kinds, and those that name no point, stay as they are. */
export function drawLikeReaders(doc: PDFDocument, annot: PDFDict): void {
  const strokes = STROKES_BY_SUBTYPE.get(nameAt(annot, 'Subtype'))?.(annot);
  const points = strokes?.lines.flat() ?? [];
  if (!strokes || points.length === 0) return;
  // The rectangle is replaced only when the drawing would stick out of it. This has to come before
  // setAppearance, which builds the appearance from the rectangle it finds in the annotation.
  const needed = growRect(boundingRect(points), strokes.margin);
  const [left, bottom, right, top] = rectOf(annot);
  const hasRoom = left <= needed[0] && bottom <= needed[1] && right >= needed[2] && top >= needed[3];
  if (!hasRoom) setEntries(annot, { Rect: needed });
  setAppearance(doc, annot, strokes.drawing);
}
