/** What readers pass over or complete in a page's content, and PDF/A forbids: without it the page looks the same. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import type { ContentEdit } from '../../pdf/content/page-content.ts';
import { changeContents } from './change-contents.ts';
import { isKnownOperation, oddHexEnds } from './rules/content-rules.ts';

export function dropIgnoredOperations(doc: PDFDocument): Promise<void> {
  return changeContents(doc, (content) =>
    parseContentOps(content).flatMap((op): ContentEdit[] =>
      isKnownOperation(op, 2)
        ? oddHexEnds(content, op).map((at) => ({ start: at, end: at, text: '0' }))
        : [{ start: op.start, end: op.end, text: '' }],
    ),
  );
}
