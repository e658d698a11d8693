/** What readers pass over or complete in a page's content, and PDF/A forbids: without it the page looks the same. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import type { ContentEdit } from '../../pdf/content/page-content.ts';
import { changeContents } from './change-contents.ts';
import { isKnownOperation, unfitHexTexts } from './rules/content-rules.ts';

/** A letter that the file draws itself, with something unreadable among the numbers of its width. */
const hidesWidth = ({ operator, operands }: ContentOp) => /^d[01]$/.test(operator) && operands.length < 2;

export function dropIgnoredOperations(doc: PDFDocument): Promise<void> {
  return changeContents(doc, (content) => {
    const ops = parseContentOps(content);
    if (ops.some(hidesWidth)) return [];
    return ops.flatMap((op): ContentEdit[] =>
      isKnownOperation(op, 2) ? unfitHexTexts(content, op) : [{ start: op.start, end: op.end, text: '' }],
    );
  });
}
