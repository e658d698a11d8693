/**
 * Text beneath a picture that is drawn later. Some programs put the recognised words of a scan there instead of making
 * them invisible; a change to such a word would appear on top of the old one.
 */

import { PDFDict, PDFName, PDFNumber, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import { invertMatrix, type Matrix, type Point, transformPoint } from '../geometry/matrix.ts';
import type { ContentOp } from './content-ops.ts';
import { findImagePlacements, imageXObjectSizes } from './image-placements.ts';
import type { TextRun } from './text-runs.ts';

const SEE_THROUGH = ['SMask', 'Mask', 'ImageMask'].map((key) => PDFName.of(key));

export interface Cover {
  /** Index of the operation that draws the picture. */
  op: number;
  /** From the page into the unit square that the picture fills. */
  toPicture: Matrix;
  /** From where to where the picture reaches upwards: on a map with thousands of small ones, that rules out most. */
  bottom: number;
  top: number;
  corners: readonly Point[];
}

function resource(page: PDFPage, kind: string, name: string): PDFDict | undefined {
  const group = page.node.Resources()?.lookup(PDFName.of(kind));
  const entry = group instanceof PDFDict ? group.lookup(PDFName.of(name)) : undefined;
  if (entry instanceof PDFStream) return entry.dict;
  return entry instanceof PDFDict ? entry : undefined;
}

/** Whether a graphics state may let what lies beneath shine through. */
function isTranslucent(state: PDFDict | undefined): boolean {
  const alpha = state?.lookup(PDFName.of('ca'));
  const [blend, mask] = ['BM', 'SMask'].map((key) => state?.lookup(PDFName.of(key)));
  const isPlain = !blend || blend === PDFName.of('Normal') || blend === PDFName.of('Compatible');
  return (alpha instanceof PDFNumber && alpha.asNumber() < 1) || !isPlain || mask instanceof PDFDict;
}

/** The operations that draw all of a picture, with full cover. A clip may leave out the very place where the text is. */
function solidOperations(page: PDFPage, ops: readonly ContentOp[]): Set<number> {
  const solid = new Set<number>();
  const saved: boolean[] = [];
  let isPartial = false;
  for (const [index, { operator, operands }] of ops.entries()) {
    if (operator === 'q') saved.push(isPartial);
    else if (operator === 'Q') isPartial = saved.pop() ?? isPartial;
    else if (operator === 'W' || operator === 'W*') isPartial = true;
    else if (operator === 'gs' && operands[0]?.type === 'name') {
      isPartial ||= isTranslucent(resource(page, 'ExtGState', operands[0].value));
    } else if (operator === 'Do' && !isPartial) solid.add(index);
  }
  return solid;
}

/** Pictures that hide all beneath them. */
export function findCovers(page: PDFPage, ops: readonly ContentOp[]): Cover[] {
  const pictures = findImagePlacements(ops, imageXObjectSizes(page));
  if (pictures.length === 0) return [];
  const solid = solidOperations(page, ops);
  return pictures.flatMap(({ op, name, frame, corners }) => {
    const picture = name === null ? undefined : resource(page, 'XObject', name);
    const isFlat = Math.abs(frame[0] * frame[3] - frame[1] * frame[2]) < 1e-6;
    if (!picture || isFlat || !solid.has(op) || SEE_THROUGH.some((key) => picture.has(key))) return [];
    const heights = corners.map(([, y]) => y);
    return [{ op, toPicture: invertMatrix(frame), bottom: Math.min(...heights), top: Math.max(...heights), corners }];
  });
}

export const isBeneath = (point: Point, { bottom, top, toPicture }: Cover) =>
  point[1] >= bottom && point[1] <= top && transformPoint(toPicture, point).every((value) => value >= 0 && value <= 1);

/** The runs, those beneath a picture marked as invisible. */
export function hideCoveredRuns(page: PDFPage, ops: readonly ContentOp[], runs: TextRun[]): TextRun[] {
  const pictures = findCovers(page, ops);
  if (pictures.length === 0) return runs;
  return runs.map((run) => {
    const isCovered = pictures.some(
      (picture) => picture.op > run.index && isBeneath(run.origin, picture) && isBeneath(run.end, picture),
    );
    return isCovered && run.renderMode !== 3 ? { ...run, renderMode: 3, isCovered } : run;
  });
}
