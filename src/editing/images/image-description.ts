/** What a document says about a picture to those who hear it. It is true of no other picture, and leaves with this one. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import type { ContentEdit } from '../../pdf/content/page-content.ts';
import { entryAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { eraseObjects, structureKids } from '../../protection/sanitising/erase-objects.ts';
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

interface DroppedDescription {
  /** Of the content, which may hold descriptions itself. */
  edits: ContentEdit[];
  /** Whether there was one. */
  isDropped: boolean;
}

export function dropDescription(page: PDFPage, ops: readonly ContentOp[], op: number): DroppedDescription {
  const marks = new Set(marksAround(ops, op).map(([start]) => ops[start]));
  const isDescribed = markedElements(page, marks).some((element) => DESCRIPTIONS.some((key) => entryAt(element, key)));
  const edits = dropReplacementTexts(page, marks, DESCRIPTIONS);
  return { edits, isDropped: isDescribed || edits.length > 0 };
}

/** Takes out the tags that stand for nothing but this picture: a figure that nobody sees would be read, or missed. */
export function eraseOwnTags(doc: PDFDocument, page: PDFPage, ops: readonly ContentOp[], op: number): void {
  const own = marksAround(ops, op).filter(([start, end]) =>
    ops.slice(start, end).every(({ operator }, index) => start + index === op || !PAINTS.test(operator)),
  );
  const elements = markedElements(
    page,
    own.map(([start]) => ops[start]),
  );
  eraseObjects(
    doc,
    elements.filter((element) => hasName(element, 'S', 'Figure') && structureKids(element).length === 1),
  );
}
