/** A link that lies over a picture and nothing else belongs to it: left behind, it would open from an empty place. */

import { type PDFDocument, PDFName, type PDFPage } from '@cantoo/pdf-lib';
import { setEntries } from '../../annotations/appearances/annotation-entries.ts';
import { dropLink } from '../../annotations/links/links.ts';
import { listPageImages } from '../../pdf/content/image-placements.ts';
import { type Matrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../../pdf/geometry/rect.ts';
import { annotationsOfKind } from '../existing-text/reading/followers.ts';
import { frameCorners } from './image-geometry.ts';

/** Points by which a link's edges may differ from the picture's, for borders and rounding. */
const SAME_BOX = 3;

const isSameBox = (one: Rect, other: Rect) => one.every((side, index) => Math.abs(side - other[index]) < SAME_BOX);

const linksOver = (page: PDFPage, box: Rect) =>
  annotationsOfKind(page, PDFName.of('Link')).filter(({ rect }) => isSameBox(rect, box));

/** `visible` is the frame of what can be seen of the picture; `change` takes the picture to its new place. */
export function moveOwnLinks(page: PDFPage, visible: Matrix, change: Matrix): void {
  for (const { annotation, rect } of linksOver(page, boundingRect(frameCorners(visible)))) {
    const Rect = boundingRect(cornersOf(rect).map((corner) => transformPoint(change, corner)));
    setEntries(annotation, { Rect, QuadPoints: undefined });
  }
}

/** Call it once the picture is gone. One that lay below it in the same place keeps the link. */
export function dropOwnLinks(doc: PDFDocument, pageIndex: number, visible: Matrix): void {
  const box = boundingRect(frameCorners(visible));
  if (listPageImages(doc, pageIndex).some(({ corners }) => isSameBox(boundingRect(corners), box))) return;
  for (const { annotation } of linksOver(doc.getPage(pageIndex), box)) dropLink(doc, pageIndex, annotation);
}
