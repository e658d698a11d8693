/** Readings of operands that may be missing or of another type than they should be. */

import type { Matrix } from '../geometry/matrix.ts';
import type { ContentOperand } from './content-lexer.ts';

export function dictEntry(entries: readonly [string, ContentOperand][], key: string): ContentOperand | undefined {
  return entries.find(([name]) => name === key)?.[1];
}

export function operandNumber(operand: ContentOperand | undefined, fallback = 0): number {
  return operand?.type === 'number' ? operand.value : fallback;
}

export function operandFlag(operand: ContentOperand | undefined): boolean {
  return operand?.type === 'bool' && operand.value;
}

/** UTF-16 with its byte-order mark, else one character per byte. */
export function operandText(operand: ContentOperand | undefined): string {
  if (operand?.type !== 'string') return '';
  const { bytes } = operand;
  let text = '';
  if (bytes[0] === 0xfe && bytes[1] === 0xff) {
    for (let i = 2; i + 1 < bytes.length; i += 2) text += String.fromCharCode(bytes[i] * 256 + bytes[i + 1]);
  } else for (const byte of bytes) text += String.fromCharCode(byte);
  return text;
}

export function operandsMatrix(operands: readonly ContentOperand[]): Matrix {
  const [a, b, c, d, e, f] = [0, 1, 2, 3, 4, 5].map((index) => operandNumber(operands[index]));
  return [a, b, c, d, e, f];
}
