/** Links, drawings and filled fields beyond the visible part of a page, which would come back on a larger paper. */

import {
  PDFArray,
  type PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFName,
  type PDFPage,
  PDFString,
} from '@cantoo/pdf-lib';
import { inherited } from '../../../forms/fields/form-fields.ts';
import { totalsWithLostFields } from '../../../forms/rules/parted-calculations.ts';
import { ANNOT_FLAGS, annotFlags, pageAnnots } from '../../../pdf/annotations/annotation-look.ts';
import { commentWords } from '../../../pdf/annotations/comment-words.ts';
import { cropRect, intersection, shortSide } from '../../../pdf/geometry/crop-rect.ts';
import type { Rect } from '../../../pdf/geometry/rect.ts';
import { dictAt, hasName, nameAt } from '../../../pdf/objects/dict-entries.ts';
import { annotRect } from '../../../protection/redaction/redaction-marks.ts';
import { allAnnots, eraseAnnotations } from '../../../protection/sanitising/erase-annotations.ts';

/** Those whose text stands on the page itself. All others are comments, which people still find in their list. */
const WRITTEN = ['FreeText', 'Stamp', 'Link', 'Redact'];
/** A popup hangs beside the page from the start, and attached files have a list of their own. */
const STAYING = ['Popup', 'FileAttachment', 'Text'];
const UNSEEN = ANNOT_FLAGS.hidden | ANNOT_FLAGS.noView | ANNOT_FLAGS.invisible;

function isFilled(widget: PDFDict): boolean {
  const value = inherited(widget, 'V');
  if (value instanceof PDFName) return value.decodeText() !== 'Off';
  if (value instanceof PDFString || value instanceof PDFHexString) return value.decodeText() !== '';
  return value instanceof PDFArray ? value.size() > 0 : !!value;
}

function isBeyond(annot: PDFDict, part: Rect): boolean {
  const rect = annotRect(annot);
  return !!rect && shortSide(rect) > 0 && shortSide(intersection(rect, part)) < 0;
}

/** Gives the names of the totals in which removed fields counted. */
export function eraseAnnotationsOutside(doc: PDFDocument, pages: readonly PDFPage[]): string[] {
  const answered = new Set(allAnnots(doc).map((annot) => dictAt(annot, 'IRT')));
  const goes = (annot: PDFDict) => {
    const kind = nameAt(annot, 'Subtype') ?? '';
    if (kind === 'Widget') return (annotFlags(annot) & UNSEEN) === 0 && isFilled(annot);
    if (STAYING.includes(kind) || answered.has(annot)) return false;
    return WRITTEN.includes(kind) || !commentWords(annot).trim();
  };
  const gone = new Set(
    pages.flatMap((page) => pageAnnots(page).filter((annot) => isBeyond(annot, cropRect(page)) && goes(annot))),
  );
  const hasFields = [...gone].some((annot) => hasName(annot, 'Subtype', 'Widget'));
  const totals = hasFields ? totalsWithLostFields(doc, ({ widgets }) => !widgets.every((part) => gone.has(part))) : [];
  eraseAnnotations(doc, [...gone]);
  return totals;
}
