/**
 * Printer drivers write a whole row of a table in one operation, with the gaps between its cells as numbers. For each
 * cell to get a mark of its own, such an operation becomes several; the page looks the same.
 */

import { ContentLexer, isOperator } from '../../pdf/content/content-lexer.ts';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import type { ContentEdit } from '../../pdf/content/page-content.ts';

/** In thousandths of the font size: more than a blank, less than the padding on both sides of a cell's border. */
const WIDE = -380;

/** The offsets just after the wide gaps that have text on both sides. */
function seamsIn(content: Uint8Array, { start, end }: ContentOp): number[] {
  const lexer = new ContentLexer(content.subarray(0, end));
  lexer.pos = start;
  lexer.skip();
  lexer.pos++;
  const seams: number[] = [];
  let hasText = false;
  let gap: number | undefined;
  while (true) {
    lexer.skip();
    // The bracket that closes the array.
    if (lexer.pos >= end || content[lexer.pos] === 93) return seams;
    const item = lexer.next();
    if (!item || isOperator(item)) continue;
    if (item.type === 'number' && item.value <= WIDE) gap = lexer.pos;
    if (item.type !== 'string' || item.bytes.length === 0) continue;
    if (hasText && gap !== undefined) seams.push(gap);
    hasText = true;
    gap = undefined;
  }
}

export function gapCuts(content: Uint8Array, ops: readonly ContentOp[]): ContentEdit[] {
  return ops.flatMap((op) => {
    const [shown] = op.operator === 'TJ' ? op.operands : [];
    if (shown?.type !== 'array' || !shown.items.some((item) => item.type === 'number' && item.value <= WIDE)) return [];
    return seamsIn(content, op).map((at) => ({ start: at, end: at, text: '] TJ [' }));
  });
}
