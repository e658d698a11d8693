/** Operands and numbers in content syntax: everything the program writes into page content itself goes through here. */

import type { ContentOperand } from './content-lexer.ts';

export function serializeOperand(operand: ContentOperand): string {
  switch (operand.type) {
    case 'number':
      return formatPdfNumber(operand.value);
    case 'name':
      return serializeName(operand.value);
    case 'string':
      return hexBytes(operand.bytes);
    case 'array':
      return `[${operand.items.map(serializeOperand).join(' ')}]`;
    case 'dict':
      return `<<${operand.entries.map(([key, value]) => `${serializeName(key)} ${serializeOperand(value)}`).join(' ')}>>`;
    case 'bool':
      return String(operand.value);
    case 'null':
      return 'null';
  }
}

export function serializeOperation({ operator, operands }: { operator: string; operands: ContentOperand[] }): string {
  return [...operands.map(serializeOperand), operator].join(' ');
}

export function serializeName(name: string): string {
  return `/${name.replace(/[^\x21-\x7e]|[#()<>[\]{}/%]/g, (char) => `#${hexByte(char.charCodeAt(0) & 0xff)}`)}`;
}

function hexBytes(bytes: Uint8Array): string {
  let text = '<';
  for (const byte of bytes) text += hexByte(byte);
  return `${text}>`;
}

function hexByte(byte: number): string {
  return byte.toString(16).padStart(2, '0');
}

/** Plain decimal, at most four places. What is no number at all is written as 0: "NaN" would break the page. */
export function formatPdfNumber(value: number): string {
  if (!Number.isFinite(value)) return '0';
  const rounded = Number.isInteger(value) ? value : Math.round(value * 10000) / 10000;
  if (Math.abs(rounded) >= 1e21) return BigInt(rounded).toString();
  return String(rounded === 0 ? 0 : rounded);
}
