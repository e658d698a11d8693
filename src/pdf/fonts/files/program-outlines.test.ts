/*
 * Runs small hand-assembled programs through both outline readers and compares the contours point
 * by point. The numbers in a program are relative steps, while the expected points are absolute
 * sums of them.
 */
import { expect, test } from 'vitest';
import { compactOutline, type1Outline } from './program-outlines.ts';

/** As both formats write small numbers. */
const number = (value: number) => value + 139;
const numbers = (...values: number[]) => values.map(number);
const [STEMS, MOVE, LINES, ACROSS, CALL, RETURN, MASK, CURVE] = [18, 21, 5, 6, 10, 11, 19, 31];
const around = { subroutine: () => Uint8Array.of(...numbers(5, 0), LINES, RETURN) };

// In the last case the steps 1 to 5 become (1, 0), (2, 3) and (5, 4): the fifth number joins the
// end of the curve.
test.each([
  [
    'lines in a subroutine',
    [...numbers(1, 2), MOVE, number(0), CALL],
    [
      [1, 2],
      [6, 2],
    ],
  ],
  [
    'a mask behind its stems',
    [...numbers(1, 2, 3, 4), STEMS, ...numbers(1, 2), MASK, 224, ...numbers(7), 22],
    [[7, 0]],
  ],
  [
    'lines along the axes',
    [...numbers(0, 0), MOVE, ...numbers(3, 4, 5), ACROSS],
    [
      [0, 0],
      [3, 0],
      [3, 4],
      [8, 4],
    ],
  ],
  [
    'a curve with a bent end',
    [...numbers(0, 0), MOVE, ...numbers(1, 2, 3, 4, 5), CURVE],
    [
      [0, 0],
      [1, 0],
      [3, 3],
      [8, 7],
    ],
  ],
])('a compact glyph of %s', (_, program, contour) => {
  expect(compactOutline(Uint8Array.from(program), around)).toEqual([contour]);
});

test('a Type 1 glyph begins at its side, and its shallow curves stay in their contour', () => {
  const [SIDE, CALL_OTHER, POP, SET_POINT] = [13, [12, 16], [12, 17], [12, 33]];
  // Routine 1 turns the move by (2, 1) into a line from (10, 5) to (12, 6). Routine 2 changes
  // nothing, and routine 0 ends the bend, so moves would open contours again.
  const bend = [...numbers(0, 1), ...CALL_OTHER, ...numbers(2, 1), MOVE, ...numbers(0, 2), ...CALL_OTHER];
  const end = [...numbers(0, 0), ...CALL_OTHER, ...POP, ...POP, ...SET_POINT];
  const program = [...numbers(10, 100), SIDE, ...numbers(0, 5), MOVE, ...bend, ...end, ...numbers(4), ACROSS];
  expect(type1Outline(Uint8Array.from(program), around)).toEqual([
    [
      [10, 5],
      [12, 6],
      [16, 6],
    ],
  ]);
});
