/** The operators of content that set a colour or paint with one; the ink scan and the plates read them alike. */

import type { ContentOp } from '../../pdf/content/content-ops.ts';

export type Paint = 'fill' | 'stroke';

/** Those that set a device space and a colour in one. */
export const DEVICE_COLORS = new Map<string, string>([
  ['k', 'DeviceCMYK'],
  ['g', 'DeviceGray'],
  ['rg', 'DeviceRGB'],
  ['K', 'DeviceCMYK'],
  ['G', 'DeviceGray'],
  ['RG', 'DeviceRGB'],
]);

const paintedBy = (operators: string, ...paints: Paint[]) =>
  operators.split(' ').map((name) => [name, paints] as const);

/** The operators that end a path, and what they paint. */
export const PATH_PAINTS = new Map([
  ...paintedBy('f F f*', 'fill'),
  ...paintedBy('S s', 'stroke'),
  ...paintedBy('B B* b b*', 'fill', 'stroke'),
  ...paintedBy('n'),
]);

export const SHOWS_TEXT = new Set(['Tj', 'TJ', "'", '"']);

/** Which colour an operator sets: those for strokes are capitals. */
export const paintOf = ({ operator }: ContentOp): Paint => (operator < 'a' ? 'stroke' : 'fill');

export const numbersOf = ({ operands }: ContentOp) =>
  operands.flatMap((operand) => (operand.type === 'number' ? [operand.value] : []));

/** The last operand when it is a name: a resource. */
export function nameOf({ operands }: ContentOp): string | undefined {
  const last = operands.at(-1);
  return last?.type === 'name' ? last.value : undefined;
}
