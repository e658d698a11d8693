/** Content bytes as a list of operations with their exact byte ranges, which `spliceContent` edits by. */

import { ContentLexer, type ContentOperand, isOperator } from './content-lexer.ts';
import { dictEntry, operandFlag, operandNumber } from './operands.ts';

export interface ContentOp {
  operator: string;
  operands: ContentOperand[];
  /** Offset of the first operand, or of the operator when it has none. */
  start: number;
  /** Offset just after the operator; for `BI` just after the closing `EI`. */
  end: number;
}

/** The operators that show text. */
export const TEXT_SHOW_OPS: ReadonlySet<string> = new Set(['Tj', 'TJ', "'", '"']);

/** Gives `visit` one operation after the other, until it answers true; says whether it did. */
export function someContentOp(data: Uint8Array, visit: (op: ContentOp) => unknown): boolean {
  const lexer = new ContentLexer(data);
  let operands: ContentOperand[] = [];
  let start = -1;
  while (true) {
    lexer.skip();
    if (start < 0) start = lexer.pos;
    const token = lexer.next();
    if (!token) return false;
    if (!isOperator(token)) {
      operands.push(token);
      continue;
    }
    if (token.op === 'BI') operands = [readInlineImage(lexer)];
    if (visit({ operator: token.op, operands, start, end: lexer.pos }) === true) return true;
    operands = [];
    start = -1;
  }
}

export function parseContentOps(data: Uint8Array): ContentOp[] {
  const ops: ContentOp[] = [];
  someContentOp(data, (op) => ops.push(op));
  return ops;
}

/** The image's entries; leaves the lexer after its `EI`. */
function readInlineImage(lexer: ContentLexer): ContentOperand {
  const entries: [string, ContentOperand][] = [];
  while (true) {
    const key = lexer.next();
    if (!key) break;
    if (isOperator(key) && key.op === 'ID') {
      lexer.skipInlineImage(plainDataLength(entries));
      break;
    }
    const value = lexer.next();
    if (!value) break;
    if (isOperator(value)) {
      if (value.op !== 'ID') continue;
      lexer.skipInlineImage(plainDataLength(entries));
      break;
    }
    if (!isOperator(key) && key.type === 'name') entries.push([key.value, value]);
  }
  return { type: 'dict', entries };
}

/** The offset just after the image's ID. */
export function inlineImageHeadEnd(content: Uint8Array, op: ContentOp): number | undefined {
  const lexer = new ContentLexer(content.subarray(0, op.end));
  lexer.pos = op.start;
  for (let token = lexer.next(); token; token = lexer.next())
    if (isOperator(token) && token.op === 'ID') return lexer.pos;
  return undefined;
}

const COMPONENTS = new Map([
  ['G', 1],
  ['DeviceGray', 1],
  ['RGB', 3],
  ['DeviceRGB', 3],
  ['CMYK', 4],
  ['DeviceCMYK', 4],
]);

/** The bytes that an image without a filter takes; nothing where its entries don't tell. */
function plainDataLength(entries: readonly [string, ContentOperand][]): number | undefined {
  const entry = (long: string, short: string) => dictEntry(entries, long) ?? dictEntry(entries, short);
  if (entry('Filter', 'F')) return undefined;
  const space = entry('ColorSpace', 'CS');
  const isMask = operandFlag(entry('ImageMask', 'IM'));
  // An array is a palette.
  const components = isMask || space?.type === 'array' ? 1 : COMPONENTS.get(space?.type === 'name' ? space.value : '');
  const bits = isMask ? 1 : operandNumber(entry('BitsPerComponent', 'BPC'));
  const [width, height] = [operandNumber(entry('Width', 'W')), operandNumber(entry('Height', 'H'))];
  return components && Math.ceil((width * components * bits) / 8) * height;
}
