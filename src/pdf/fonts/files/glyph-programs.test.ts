/*
 * Feeds hand-assembled byte programs to both width readers and compares the result with the width
 * worked out by hand.
 */
import { expect, test } from 'vitest';
import { compactGlyphWidth, type1GlyphWidth } from './glyph-programs.ts';

/** As both formats write small numbers. */
const number = (value: number) => value + 139;
const [STEM, MOVE, MOVE_ACROSS, CALL, RETURN, END] = [1, 21, 22, 10, 11, 14];

test.each([
  ['a width before a move', [number(50), number(1), number(2), MOVE], 550],
  ['a move alone', [number(1), number(2), MOVE], 600],
  ['an odd number of stems', [number(-20), number(1), number(2), STEM], 480],
  ['a width that a subroutine brings', [number(0), CALL, number(3), MOVE_ACROSS], 507],
  ['an empty glyph', [END], 600],
  ['a large number', [28, 0x01, 0x2c, END], 800],
])('a compact glyph with %s', (_, program, width) => {
  const around = {
    defaultWidth: 600,
    nominalWidth: 500,
    // Whatever number is called, 7 lands on the shared operands. The 3 then makes two before a
    // move that takes one, so the width is 500 + 7.
    subroutine: () => Uint8Array.of(number(7), RETURN),
    globalSubroutine: () => undefined,
  };
  expect(compactGlyphWidth(Uint8Array.from(program), around)).toBe(width);
});

// The two bytes 248, 136 give (248 - 247) * 256 + 136 + 108 = 500.
test.each([
  ['one number', [number(0), 248, 136, 13], 500],
  ['a quotient', [number(0), number(100), number(8), 12, 12, 13], 12.5],
])('a Type 1 glyph states its width as %s', (_, program, width) => {
  expect(type1GlyphWidth(Uint8Array.from(program))).toBe(width);
});
