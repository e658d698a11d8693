/** A link that lies over a picture and nothing else belongs to it: left behind, it would open from an empty place. */

import { PDFName, type PDFPage } from '@cantoo/pdf-lib';
import { setEntries } from '../../annotations/appearances/annotation-entries.ts';
import { type Matrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf } from '../../pdf/geometry/rect.ts';
import { annotationsOfKind } from '../existing-text/reading/followers.ts';
import { frameCorners } from './image-geometry.ts';

/** Points by which a link's edges may differ from the picture's, for borders and rounding. */
const SAME_BOX = 3;

/** `visible` is the frame of what can be seen of the picture; `change` takes the picture to its new place. */
export function moveOwnLinks(page: PDFPage, visible: Matrix, change: Matrix): void {
  const box = boundingRect(frameCorners(visible));
  for (const { annotation, rect } of annotationsOfKind(page, PDFName.of('Link'))) {
    if (!rect.every((side, index) => Math.abs(side - box[index]) < SAME_BOX)) continue;
    const Rect = boundingRect(cornersOf(rect).map((corner) => transformPoint(change, corner)));
    setEntries(annotation, { Rect, QuadPoints: undefined });
  }
}
