/** What the programs of compact and Type 1 glyphs draw, in the units of their font. */

import type { Point } from '../../geometry/matrix.ts';

/** Closed contours. Curves are taken for the lines between their points. */
export type Outline = readonly (readonly Point[])[];

export const scaledOutline = (outline: Outline, scale: number): Outline =>
  outline.map((contour) => contour.map(([x, y]): Point => [x * scale, y * scale]));

interface Subroutines {
  subroutine(number: number): Uint8Array | undefined;
  globalSubroutine?(number: number): Uint8Array | undefined;
}

const MAX_CALLS = 10;
/**
 * Limiting the depth of calls isn't enough: subroutines that each call the next one many times
 * still multiply the work. The limit counts the points of one glyph.
 */
const MOST_STEPS = 20_000;

class Pen {
  readonly contours: Point[][] = [];
  private at: Point = [0, 0];
  private steps = 0;

  /**
   * Makes a new point each time, because the contours hold on to the earlier ones. Before the
   * first move there is no contour, so the position changes but nothing is recorded; the side
   * bearing of Type 1 glyphs relies on that.
   */
  line(dx: number, dy: number): void {
    if (++this.steps > MOST_STEPS) throw new Error('a program without an end');
    this.at = [this.at[0] + dx, this.at[1] + dy];
    this.contours.at(-1)?.push(this.at);
  }

  move(dx: number, dy: number): void {
    // The contour has to exist before the step, so that its starting point is recorded in it.
    this.contours.push([]);
    this.line(dx, dy);
  }

  lines(steps: readonly number[]): void {
    for (let index = 0; index + 1 < steps.length; index += 2) this.line(steps[index], steps[index + 1]);
  }

  axes(steps: readonly number[], isAcross: boolean): void {
    steps.forEach((step, index) => {
      if (isAcross === (index % 2 === 0)) this.line(step, 0);
      else this.line(0, step);
    });
  }

  /** Curves that leave along one axis and arrive along the other, in turns. A fifth step bends the end of the last. */
  quarters(steps: readonly number[], isAcross: boolean): void {
    // Four numbers make a curve, and the axis changes after each. Only at the last curve can
    // exactly five be left, so the bend never reaches an earlier one.
    for (let index = 0, across = isAcross; index + 3 < steps.length; index += 4, across = !across) {
      const [first, x, y, last] = steps.slice(index, index + 4);
      const bend = steps.length - index === 5 ? steps[index + 4] : 0;
      this.lines(across ? [first, 0, x, y, bend, last] : [0, first, x, y, last, bend]);
    }
  }

  /** Curves that leave and arrive along the same axis. An odd step first moves the start off it. */
  waves(steps: readonly number[], isAcross: boolean): void {
    // With 9, 1, 2, 3, 4 across, 9 is the step off the axis, and the points are (1, 9), (2, 3) and
    // (4, 0) further on. Later curves start without it.
    let off = steps.length % 4 === 1 ? steps[0] : 0;
    for (let index = steps.length % 4; index + 3 < steps.length; index += 4) {
      const [first, x, y, last] = steps.slice(index, index + 4);
      this.lines(isAcross ? [first, off, x, y, last, 0] : [off, first, x, y, 0, last]);
      off = 0;
    }
  }
}

/** Gives each operator with the numbers before it. `execute` says how many bytes to skip, or that the program ends. */
function runProgram(
  code: Uint8Array,
  isCompact: boolean,
  stack: number[],
  execute: (operator: number) => number | 'end',
): void {
  for (let at = 0; at < code.length; ) {
    const byte = code[at++];
    // Shifting up and back down keeps the sign: 0xff, 0x38 gives -256 | 56 = -200. In a Type 1
    // program, 28 goes to `execute` like other operators.
    if (byte === 28 && isCompact) stack.push(((code[at++] << 24) >> 16) | code[at++]);
    else if (byte === 255) {
      // The shifts give a signed whole number. Compact fonts keep 16 bits of it for the fraction,
      // so 0x00018000 is 1.5.
      const value = (code[at] << 24) | (code[at + 1] << 16) | (code[at + 2] << 8) | code[at + 3];
      stack.push(isCompact ? value / 65_536 : value);
      at += 4;
    } else if (byte >= 251) stack.push(-(byte - 251) * 256 - code[at++] - 108);
    else if (byte >= 247) stack.push((byte - 247) * 256 + code[at++] + 108);
    else if (byte >= 32) stack.push(byte - 139);
    else {
      // Operators of two bytes become 1200 plus the second byte, which keeps them apart from those
      // of one byte.
      const skipped = execute(byte === 12 ? 1200 + code[at++] : byte);
      if (skipped === 'end') return;
      at += skipped;
    }
  }
}

/**
 * Subroutines share the stack, the pen and the hint count with their caller, since they may leave
 * numbers for it or go on with its contour.
 */
export function compactOutline(program: Uint8Array, around: Subroutines): Outline {
  const pen = new Pen();
  const stack: number[] = [];
  let hints = 0;
  let isOver = false;
  // Empties the array in place, because `runProgram` keeps pushing to the same one.
  const take = () => stack.splice(0);
  const run = (code: Uint8Array, depth: number): void =>
    runProgram(code, true, stack, (operator) => {
      switch (operator) {
        case 10:
        case 29: {
          const number = stack.pop() ?? 0;
          const called = operator === 10 ? around.subroutine(number) : around.globalSubroutine?.(number);
          if (called && depth < MAX_CALLS) run(called, depth + 1);
          // The end of a glyph inside a subroutine must also stop all its callers, whereas a plain
          // return stops just the subroutine.
          return isOver ? 'end' : 0;
        }
        case 11:
          return 'end';
        case 14:
          isOver = true;
          return 'end';
        case 19:
        case 20:
          // Numbers in front of a mask are stems too, two for each. The mask has one bit per stem,
          // in whole bytes: 3 stems take 1 byte, 9 take 2. A wrong count would have mask bytes
          // read as program.
          hints += take().length >> 1;
          return (hints + 7) >> 3;
      }
      // The first operator may have the glyph's width in front of its own numbers. Moves therefore
      // read from the end, and halving the count of stem numbers drops the odd one.
      const steps = take();
      if ([1, 3, 18, 23].includes(operator)) hints += steps.length >> 1;
      else if (operator === 21) pen.move(steps.at(-2) ?? 0, steps.at(-1) ?? 0);
      else if (operator === 22) pen.move(steps.at(-1) ?? 0, 0);
      else if (operator === 4) pen.move(0, steps.at(-1) ?? 0);
      else if ([5, 8, 24, 25].includes(operator)) pen.lines(steps);
      else if (operator === 6 || operator === 7) pen.axes(steps, operator === 6);
      else if (operator === 30 || operator === 31) pen.quarters(steps, operator === 31);
      else if (operator === 26 || operator === 27) pen.waves(steps, operator === 27);
      else if (operator === 1235) pen.lines(steps.slice(0, 12));
      else if (operator === 1234) {
        const [a, b, c, d, e, f, g] = steps;
        pen.lines([a, 0, b, c, d, 0, e, 0, f, -c, g, 0]);
      } else if (operator === 1236) {
        // The last step undoes the sum of the others in height, so the curves end level with their
        // start.
        const [a, b, c, d, e, f, g, h, i] = steps;
        pen.lines([a, b, c, d, e, 0, f, 0, g, h, i, -(b + d + h)]);
      } else if (operator === 1237) {
        // Adds up the first five steps by axis. The eleventh number goes along the longer one, and
        // the other returns to its start: after sums of 50 and 3, the last step is (steps[10],
        // -3).
        const [x, y] = [0, 1].map((axis) =>
          steps.slice(0, 10).reduce((sum, step, at) => (at % 2 === axis ? sum + step : sum), 0),
        );
        pen.lines([...steps.slice(0, 10), ...(Math.abs(x) > Math.abs(y) ? [steps[10], -y] : [-x, steps[10]])]);
      }
      return 0;
    });
  run(program, 0);
  return pen.contours;
}

/** The program comes decrypted. An accented letter gives nothing, since it only names its parts. */
export function type1Outline(program: Uint8Array, around: Subroutines): Outline {
  const pen = new Pen();
  const stack: number[] = [];
  /** What a call of the interpreter's own routines leaves for the program to fetch. */
  let results: number[] = [];
  // While this is set, moves add points to the current contour instead of opening new ones.
  let isBending = false;
  let isOver = false;
  const run = (code: Uint8Array, depth: number): void =>
    runProgram(code, false, stack, (operator) => {
      switch (operator) {
        case 10: {
          const called = around.subroutine(stack.pop() ?? 0);
          if (called && depth < MAX_CALLS) run(called, depth + 1);
          return isOver ? 'end' : 0;
        }
        case 11:
          return 'end';
        case 14:
        case 1206:
          isOver = true;
          return 'end';
        case 1212: {
          const divisor = stack.pop() ?? 1;
          stack.push((stack.pop() ?? 0) / divisor);
          return 0;
        }
        case 1216: {
          // The routine's number is on top, then the count of its arguments, then these. The lower
          // bound of 0 matters when the count exceeds the stack, as a negative start would count
          // from the end.
          const [number, count] = [stack.pop() ?? 0, stack.pop() ?? 0];
          results = stack.splice(Math.max(0, stack.length - count));
          if (number < 2) isBending = number === 1;
          return 0;
        }
        case 1217:
          stack.push(results.pop() ?? 0);
          return 0;
      }
      // Operators without a branch below still clear the stack. So the point set after a bend is
      // dropped, the pen being there already.
      const steps = stack.splice(0);
      const [x = 0, y = 0] = steps;
      const go = (dx: number, dy: number) => (isBending ? pen.line(dx, dy) : pen.move(dx, dy));
      // The second number is the glyph's width and doesn't move the pen.
      if (operator === 13) pen.line(x, 0);
      else if (operator === 1207) pen.line(x, y);
      else if (operator === 21) go(x, y);
      else if (operator === 22) go(x, 0);
      else if (operator === 4) go(0, x);
      else if (operator === 5 || operator === 8) pen.lines(steps);
      else if (operator === 6 || operator === 7) pen.axes(steps, operator === 6);
      else if (operator === 30 || operator === 31) pen.quarters(steps, operator === 31);
      return 0;
    });
  run(program, 0);
  return pen.contours;
}
