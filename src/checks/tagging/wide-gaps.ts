/**
 * Printer drivers write a whole row of a table in one operation, with the gaps between its cells as numbers. For each
 * cell to get a mark of its own, such an operation becomes several; the page looks the same.
 */

import { ContentLexer, isOperator } from '../../pdf/content/content-lexer.ts';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import type { ContentEdit } from '../../pdf/content/page-content.ts';

/**
 * In thousandths of the font size: more than a blank, less than the padding on both sides of a cell's border. Blanks of
 * justified text can be as wide as a narrow padding, but then come alike several times.
 */
const WIDE = -450;
const WIDE_ALONE = -380;
const ALIKE = 60;

/** The offsets just after the wide gaps that have text on both sides. */
function seamsIn(content: Uint8Array, { start, end }: ContentOp, isWide: (gap: number) => boolean): number[] {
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
    if (item.type === 'number' && isWide(item.value)) gap = lexer.pos;
    if (item.type !== 'string' || item.bytes.length === 0) continue;
    if (hasText && gap !== undefined) seams.push(gap);
    hasText = true;
    gap = undefined;
  }
}

export function gapCuts(content: Uint8Array, ops: readonly ContentOp[]): ContentEdit[] {
  return ops.flatMap((op) => {
    const [shown] = op.operator === 'TJ' ? op.operands : [];
    if (shown?.type !== 'array') return [];
    const gaps = shown.items.flatMap((item) => (item.type === 'number' ? item.value : []));
    const isWide = (gap: number) =>
      gap <= WIDE || (gap <= WIDE_ALONE && gaps.filter((other) => Math.abs(other - gap) < ALIKE).length === 1);
    if (!gaps.some(isWide)) return [];
    return seamsIn(content, op, isWide).map((at) => ({ start: at, end: at, text: '] TJ [' }));
  });
}
