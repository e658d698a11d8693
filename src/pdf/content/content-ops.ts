/** Content bytes as a list of operations with their exact byte ranges, which `spliceContent` edits by. */

import { ContentLexer, type ContentOperand, isOperator } from './content-lexer.ts';

export interface ContentOp {
  operator: string;
  operands: ContentOperand[];
  /** Offset of the first operand, or of the operator when it has none. */
  start: number;
  /** Offset just after the operator; for `BI` just after the closing `EI`. */
  end: number;
}

export function parseContentOps(data: Uint8Array): ContentOp[] {
  const lexer = new ContentLexer(data);
  const ops: ContentOp[] = [];
  let operands: ContentOperand[] = [];
  let start = -1;
  while (true) {
    lexer.skip();
    if (start < 0) start = lexer.pos;
    const token = lexer.next();
    if (!token) return ops;
    if (!isOperator(token)) {
      operands.push(token);
      continue;
    }
    if (token.op === 'BI') operands = [readInlineImage(lexer)];
    ops.push({ operator: token.op, operands, start, end: lexer.pos });
    operands = [];
    start = -1;
  }
}

/** The image's entries; leaves the lexer after its `EI`. */
function readInlineImage(lexer: ContentLexer): ContentOperand {
  const entries: [string, ContentOperand][] = [];
  while (true) {
    const key = lexer.next();
    if (!key) break;
    if (isOperator(key) && key.op === 'ID') {
      lexer.skipInlineImage();
      break;
    }
    const value = lexer.next();
    if (!value) break;
    if (isOperator(value)) {
      if (value.op !== 'ID') continue;
      lexer.skipInlineImage();
      break;
    }
    if (!isOperator(key) && key.type === 'name') entries.push([key.value, value]);
  }
  return { type: 'dict', entries };
}
