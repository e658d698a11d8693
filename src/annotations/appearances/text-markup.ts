/** Draws highlights, underlines and strike-outs along their text, whichever way it runs, and the free marker's strokes. */

import { fill, type PDFDict, type PDFDocument, type PDFOperator, setFillingRgbColor, stroke } from '@cantoo/pdf-lib';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { boundingRect } from '../../pdf/geometry/rect.ts';
import { entryAt, hasName, itemsOf, nameAt, readNumberArray } from '../../pdf/objects/dict-entries.ts';
import { colorAt, groupsOf, numbersOf, pointsOf, rectOf, setEntries } from './annotation-entries.ts';
import { BLACK, path, pen, penOf, ROUND_CAPS, setAppearance, YELLOW } from './drawing.ts';

type Corners = [upperLeft: Point, upperRight: Point, lowerLeft: Point, lowerRight: Point];

/** Most programs give the corners line by line; a few go round, from the lower left or with the clock from the upper left. */
export function cornersOf(annot: PDFDict): Corners[] {
  const quads = groupsOf(numbersOf(annot, 'QuadPoints'), 8);
  const [x1, y1, x2, y2] = rectOf(annot);
  return (quads.length > 0 ? quads : [[x1, y2, x2, y2, x1, y1, x2, y1]]).map((quad) => {
    const [a, b, c, d] = pointsOf(quad);
    const goesRound = (b[0] - a[0]) * (d[0] - c[0]) + (b[1] - a[1]) * (d[1] - c[1]) < 0;
    if (!goesRound) return [a, b, c, d];
    const isClockwise = (b[0] - a[0]) * (c[1] - b[1]) < (b[1] - a[1]) * (c[0] - b[0]);
    return isClockwise ? [a, b, d, c] : [d, c, a, b];
  });
}

export function between([x1, y1]: Point, [x2, y2]: Point, share: number): Point {
  return [x1 + (x2 - x1) * share, y1 + (y2 - y1) * share];
}

export function distance([x1, y1]: Point, [x2, y2]: Point): number {
  return Math.hypot(x2 - x1, y2 - y1);
}

function lineThrough(annot: PDFDict, [upperLeft, upperRight, lowerLeft, lowerRight]: Corners): PDFOperator[] {
  const height = distance(upperLeft, lowerLeft) || 1;
  const isSuggestion = hasName(annot, 'IT', 'StrikeOutTextEdit');
  const thickness = isSuggestion ? 1 : Math.max(0.5, 0.07 * height);
  const struck = isSuggestion ? 0.5 : 0.42;
  const share = hasName(annot, 'Subtype', 'Underline') ? (1.2 * thickness) / height : struck;
  const ends = [between(lowerLeft, upperLeft, share), between(lowerRight, upperRight, share)];
  return [...pen(colorAt(annot, 'C') ?? BLACK, thickness), ...path(ends), stroke()];
}

export function drawTextMarkup(doc: PDFDocument, annot: PDFDict): void {
  const quads = cornersOf(annot);
  // Some files name another rectangle, outside of which nothing would show.
  setEntries(annot, { Rect: boundingRect(quads.flat()) });
  if (nameAt(annot, 'Subtype') === 'Highlight') {
    // One fill for all lines: where they overlap it would be darker otherwise.
    const areas = quads.flatMap(([a, b, c, d]) => path([a, b, d, c]));
    setAppearance(doc, annot, [setFillingRgbColor(...(colorAt(annot, 'C') ?? YELLOW)), ...areas, fill()], {
      blend: 'Multiply',
    });
  } else
    setAppearance(
      doc,
      annot,
      quads.flatMap((corners) => lineThrough(annot, corners)),
    );
}

export function inkPathsOf(annot: PDFDict): Point[][] {
  return itemsOf(entryAt(annot, 'InkList')).map((numbers) => pointsOf(readNumberArray(numbers) ?? []));
}

/** The entry "IT" of strokes with a text marker. */
export const FREE_HIGHLIGHT = 'InkHighlight';

/** Pen strokes inside their rectangle, and those of a text marker, which readers would draw like a pen over the text. */
export function drawInk(doc: PDFDocument, annot: PDFDict): void {
  const strokes = [...penOf(annot), ROUND_CAPS, ...inkPathsOf(annot).flatMap(path), stroke()];
  setAppearance(doc, annot, strokes, hasName(annot, 'IT', FREE_HIGHLIGHT) ? { blend: 'Multiply' } : {});
}
