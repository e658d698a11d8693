/** Pictures inside content, which the walk over all objects doesn't meet: PDF/A wants them unsmoothed too. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../../formats/bytes.ts';
import { inlineImageHeadEnd, parseContentOps } from '../../../pdf/content/content-ops.ts';
import type { ContentEdit } from '../../../pdf/content/page-content.ts';
import { changeContents } from '../change-contents.ts';

const SMOOTHED = /(?<=\/I(?:nterpolate)?\s+)true/;

function smoothedParts(content: Uint8Array): ContentEdit[] {
  // Far quicker than reading all operations, which hardly any page needs.
  if (!SMOOTHED.test(decodeLatin1(content))) return [];
  return parseContentOps(content).flatMap((op) => {
    const end = op.operator === 'BI' ? inlineImageHeadEnd(content, op) : undefined;
    const found = SMOOTHED.exec(decodeLatin1(content.subarray(op.start, end ?? op.start)));
    if (!found) return [];
    const start = op.start + found.index;
    return [{ start, end: start + found[0].length, text: 'false' }];
  });
}

export const unsmoothInlineImages = (doc: PDFDocument) => changeContents(doc, smoothedParts);
