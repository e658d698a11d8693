/** What a document says about a picture to those who hear it. It is true of no other picture, and leaves with this one. */

import type { PDFDict } from '@cantoo/pdf-lib';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { findImagePlacements, imageXObjectSizes, type LocatedImage } from '../../pdf/content/image-placements.ts';
import type { ContentEdit } from '../../pdf/content/page-content.ts';
import {
  deleteEntries,
  dictAt,
  dictsAt,
  entryAt,
  hasName,
  numberArray,
  pdfName,
} from '../../pdf/objects/dict-entries.ts';
import { eraseObjects, structureDicts, structureKids } from '../../protection/sanitising/erase-objects.ts';
import { dropReplacementTexts, markedElements } from '../existing-text/writing/marked-text.ts';

const DESCRIPTIONS = ['Alt', 'ActualText'];

const PAINTS = /^(Do|BI|sh|T[jJ]|['"]|[fBb]\*?|F|[Ss])$/;

/** The marked content in which the operation stands, outermost first, with the index behind each. */
function marksAround(ops: readonly ContentOp[], op: number): [start: number, end: number][] {
  const around: [number, number][] = [];
  const open: number[] = [];
  for (const [index, { operator }] of ops.entries()) {
    if (operator === 'BDC' || operator === 'BMC') open.push(index);
    const start = operator === 'EMC' ? open.pop() : undefined;
    if (start !== undefined && start < op && index > op) around.unshift([start, index]);
  }
  return around;
}

/** Points by which a tag's box may differ from the picture, for borders and rounding. */
const SAME_BOX = 3;

/**
 * Office programs tag pictures that stand in the line without naming their content: such a figure has nothing below it
 * and says only where it is seen. A picture that was moved since is known by being the only one.
 */
function figuresByPlace({ page, ops, image }: LocatedImage): PDFDict[] {
  const empty = [...structureDicts(page.doc)].filter(
    (element) => hasName(element, 'S', 'Figure') && !entryAt(element, 'K') && element.get(pdfName('Pg')) === page.ref,
  );
  const [xs, ys] = [0, 1].map((axis) => image.corners.map((corner) => corner[axis]));
  const seen = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
  const here = empty.filter((element) => {
    const layout = [dictAt(element, 'A'), ...dictsAt(element, 'A')].find((entry) => entryAt(entry, 'BBox'));
    const box = numberArray(entryAt(layout, 'BBox'), 4);
    return box?.every((side, index) => Math.abs(side - seen[index]) < SAME_BOX);
  });
  const isOnly = empty.length === 1 && findImagePlacements(ops, imageXObjectSizes(page)).length === 1;
  return here.length > 0 || !isOnly ? here.slice(0, 1) : empty;
}

interface DroppedDescription {
  /** Of the content, which may hold descriptions itself. */
  edits: ContentEdit[];
  /** Whether there was one. */
  isDropped: boolean;
}

export function dropDescription(located: LocatedImage): DroppedDescription {
  const { page, ops, image } = located;
  const marks = new Set(marksAround(ops, image.op).map(([start]) => ops[start]));
  const placed = figuresByPlace(located);
  const isDescribed = [...markedElements(page, marks), ...placed].some((element) =>
    DESCRIPTIONS.some((key) => entryAt(element, key)),
  );
  for (const element of placed) deleteEntries(element, ...DESCRIPTIONS);
  const edits = dropReplacementTexts(page, marks, DESCRIPTIONS);
  return { edits, isDropped: isDescribed || edits.length > 0 };
}

/** Takes out the tags that stand for nothing but this picture: a figure that nobody sees would be read, or missed. */
export function eraseOwnTags(located: LocatedImage): void {
  const { page, ops, image } = located;
  const own = marksAround(ops, image.op).filter(([start, end]) =>
    ops.slice(start, end).every(({ operator }, index) => start + index === image.op || !PAINTS.test(operator)),
  );
  const marked = markedElements(
    page,
    own.map(([start]) => ops[start]),
  ).filter((element) => hasName(element, 'S', 'Figure') && structureKids(element).length === 1);
  eraseObjects(page.doc, [...marked, ...figuresByPlace(located)]);
}
