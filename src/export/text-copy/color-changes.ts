/** The engine gives a line with a blue link in it as one text item. Marked content makes it begin a new one. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { type ContentEdit, spliceContent } from '../../pdf/content/page-content.ts';
import { rewriteContent, TEXT_SHOW_OPERATORS } from '../rewrite-content.ts';

const FILL_OPERATORS = new Set(['g', 'rg', 'k', 'sc', 'scn']);

/** The same bytes when the colour never changes within one font. */
function markColorChanges(content: Uint8Array): Uint8Array {
  const edits: ContentEdit[] = [];
  let state = { fill: '', font: '' };
  let shown: typeof state | undefined;
  const saved: (typeof state)[] = [];
  for (const { operator, start, end } of parseContentOps(content)) {
    if (operator === 'q') saved.push(state);
    else if (operator === 'Q') state = saved.pop() ?? state;
    else if (operator === 'Tf') state = { ...state, font: decodeLatin1(content.subarray(start, end)) };
    else if (FILL_OPERATORS.has(operator)) state = { ...state, fill: decodeLatin1(content.subarray(start, end)) };
    else if (TEXT_SHOW_OPERATORS.has(operator)) {
      if (shown?.font === state.font && shown.fill !== state.fill) {
        edits.push({ start, end: start, text: ' /Span BMC EMC ' });
      }
      shown = state;
    }
  }
  return edits.length > 0 ? spliceContent(content, edits) : content;
}

/** True when something was changed. */
export function partTextByColor(doc: PDFDocument, pages: readonly PDFPage[], signal?: AbortSignal): Promise<boolean> {
  return rewriteContent(doc, pages, markColorChanges, signal);
}
