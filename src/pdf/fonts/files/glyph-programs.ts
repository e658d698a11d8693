/** The widths that glyph programs state at their beginning, in the units of their font. */

/** What a compact font's programs take from elsewhere in the file. */
export interface ProgramSurroundings {
  /** The width of a glyph that states none, and what stated ones are relative to. */
  defaultWidth: number;
  nominalWidth: number;
  subroutine(number: number): Uint8Array | undefined;
  globalSubroutine(number: number): Uint8Array | undefined;
}

const MAX_CALLS = 10;
/** How many operands each first operator has by itself; one more is the width. */
const MOVES = new Map([
  [4, 1],
  [21, 2],
  [22, 1],
]);
const STEMS = [1, 3, 18, 19, 20, 23];

/** `undefined` for a program that computes it. */
export function compactGlyphWidth(program: Uint8Array, around: ProgramSurroundings): number | undefined {
  const operands: number[] = [];
  const { defaultWidth, nominalWidth } = around;
  const widthIf = (isStated: boolean) => (isStated ? nominalWidth + operands[0] : defaultWidth);
  /** Null where the program goes on behind the call. */
  const run = (code: Uint8Array, depth: number): number | undefined | null => {
    for (let at = 0; at < code.length; ) {
      const byte = code[at++];
      if (byte === 28) operands.push(((code[at++] << 24) >> 16) | code[at++]);
      else if (byte === 255) {
        operands.push(((code[at] << 24) | (code[at + 1] << 16) | (code[at + 2] << 8) | code[at + 3]) / 65_536);
        at += 4;
      } else if (byte >= 251) operands.push(-(byte - 251) * 256 - code[at++] - 108);
      else if (byte >= 247) operands.push((byte - 247) * 256 + code[at++] + 108);
      else if (byte >= 32) operands.push(byte - 139);
      else if (byte === 11) return null;
      else if (byte === 10 || byte === 29) {
        const number = operands.pop() ?? 0;
        const called = byte === 10 ? around.subroutine(number) : around.globalSubroutine(number);
        const width = called && depth < MAX_CALLS ? run(called, depth + 1) : undefined;
        if (width !== null) return width;
      } else if (byte === 14) return widthIf(operands.length === 1 || operands.length === 5);
      else if (STEMS.includes(byte)) return widthIf(operands.length % 2 === 1);
      else if (MOVES.has(byte)) return widthIf(operands.length > MOVES.get(byte)!);
      else return byte === 12 ? undefined : defaultWidth;
    }
    return depth > 0 ? null : defaultWidth;
  };
  return run(program, 0) ?? undefined;
}

/** For a Type 1 glyph, decrypted. */
export function type1GlyphWidth(program: Uint8Array): number | undefined {
  const operands: number[] = [];
  for (let at = 0; at < program.length; ) {
    const byte = program[at++];
    if (byte === 13) return operands[1];
    if (byte === 12) {
      const operator = program[at++];
      if (operator === 7) return operands[2];
      if (operator !== 12) return undefined;
      const divisor = operands.pop() ?? 1;
      operands.push((operands.pop() ?? 0) / divisor);
    } else if (byte === 255) {
      operands.push((program[at] << 24) | (program[at + 1] << 16) | (program[at + 2] << 8) | program[at + 3]);
      at += 4;
    } else if (byte >= 251) operands.push(-(byte - 251) * 256 - program[at++] - 108);
    else if (byte >= 247) operands.push((byte - 247) * 256 + program[at++] + 108);
    else if (byte >= 32) operands.push(byte - 139);
    else return undefined;
  }
  return undefined;
}
