/** A picture that shares its clip with other content, as in a table cell, would vanish behind that clip when it is moved. */

import { formatPdfNumber, serializeOperation } from '../../pdf/content/content-write.ts';
import type { ImagePlacement, LocatedImage } from '../../pdf/content/image-placements.ts';
import { isolateAndAppend, spliceContent, writePageContent } from '../../pdf/content/page-content.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import { cropRect, intersection } from '../../pdf/geometry/crop-rect.ts';
import { cmOperator, invertMatrix, type Matrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, growRect, type Rect } from '../../pdf/geometry/rect.ts';
import { markReopener } from '../existing-text/writing/marked-text.ts';
import { frameCorners } from './image-geometry.ts';

const holds = (outer: Rect, inner: Rect) =>
  intersection(growRect(outer, 0.5), inner).every((side, index) => side === inner[index]);

/** What a clip leaves of a picture, in its unit square, or null where it cuts nothing off. */
export function seenPart({ corners, clip: crop, matrix }: ImagePlacement, clip: Rect): ImagePlacement['clip'] {
  if (!crop && holds(clip, boundingRect(corners))) return null;
  const toUnit = invertMatrix(matrix);
  const seen = boundingRect(cornersOf(clip).map((corner) => transformPoint(toUnit, corner)));
  const [x1, y1, x2, y2] = intersection(seen, [0, 0, 1, 1]);
  return [x1, y1, x2 - x1, y2 - y1];
}

/**
 * Draws the picture behind the page's content instead, cut as it was seen. False where no clip is in its way.
 * `own` is the first operation that moves with the picture.
 */
export function liftOutOfClip(
  { page, data, ops, image }: LocatedImage,
  own: number,
  frame: Matrix,
  matrix: Matrix,
): boolean {
  if (image.name === null) return false;
  const shared = readPageScene([...ops.slice(0, own), ops[image.op]]).settings.get(own)?.clip;
  if (!shared || holds(shared, intersection(boundingRect(frameCorners(frame)), cropRect(page)))) return false;

  const { clip = shared, marks, painting } = readPageScene(ops).settings.get(image.op)!;
  const crop = seenPart(image, clip);
  const drawn = [
    'q',
    ...painting.map(serializeOperation),
    cmOperator(matrix),
    crop ? `${crop.map(formatPdfNumber).join(' ')} re W n` : '',
    serializeOperation(ops[image.op]),
    'Q',
  ];
  const block = [...marks.map(markReopener(page, ops)), ...drawn, ...marks.map(() => 'EMC')];
  const removal = { start: ops[image.op].start, end: ops[image.op].end, text: '' };
  writePageContent(page.doc, page, isolateAndAppend(spliceContent(data, [removal]), block.join('\n')));
  return true;
}
