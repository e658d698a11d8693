/** What a page paints besides text, and what is in force around each piece of text and each picture: clip, marked content, stroke. */

import { intersection } from '../geometry/crop-rect.ts';
import { IDENTITY_MATRIX, type Matrix, multiplyMatrix, type Point, transformPoint } from '../geometry/matrix.ts';
import { boundingRect, type Rect } from '../geometry/rect.ts';
import type { ContentOp } from './content-ops.ts';
import { serializeOperation } from './content-write.ts';
import { operandNumber, operandsMatrix } from './operands.ts';

/** One subpath that is painted. */
export interface Shape {
  /** Indices of its first and last construction operation. */
  first: number;
  last: number;
  ctm: Matrix;
  /** On the page; control points of curves included. */
  points: Point[];
  isCurved: boolean;
  stroked: boolean;
  /** Filled white and not stroked: paper, for all one can see. */
  isBlank: boolean;
  filled: boolean;
  /** As in `Setting`. */
  painting: readonly ContentOp[];
  clip: Rect | undefined;
}

export interface Setting {
  /** The bounds of the clip; `undefined` without one. */
  clip: Rect | undefined;
  /** The operations that opened the marked content around the text, outermost first. */
  marks: readonly ContentOp[];
  /** The operations that set the graphics states and the fill colour in force, in their order. */
  painting: readonly ContentOp[];
  /** The operations that last set the stroke's colour space, colour and width. */
  stroke: { space?: ContentOp; color?: ContentOp; width?: ContentOp };
}

export interface PageScene {
  shapes: Shape[];
  /** The subpaths that limit what is painted after them. */
  clips: Shape[];
  /** By index of the operation that shows the text or the picture. */
  settings: Map<number, Setting>;
}

const STROKING = new Set(['S', 's', 'B', 'B*', 'b', 'b*']);
const FILLING = new Set(['f', 'F', 'f*', 'B', 'B*', 'b', 'b*']);
const SHOWING = new Set(['Tj', 'TJ', "'", '"', 'Do']);

/** Some pages set a state before every stroke and never restore it. */
const MOST_STATES = 16;

export function readPageScene(ops: readonly ContentOp[]): PageScene {
  const scene: PageScene = { shapes: [], clips: [], settings: new Map() };
  let state = {
    ctm: IDENTITY_MATRIX,
    clip: undefined as Rect | undefined,
    isWhite: false,
    stroke: {},
    painting: [] as ContentOp[],
  };
  const saved: (typeof state)[] = [];
  let marks: readonly ContentOp[] = [];
  let path: Omit<Shape, 'stroked' | 'filled' | 'isBlank' | 'painting' | 'clip'>[] = [];
  let clips = false;

  const endPath = (stroked: boolean, filled: boolean) => {
    if (clips && path.length > 0) state.clip = narrowed(state.clip, path);
    const isBlank = !stroked && state.isWhite;
    for (const part of path) {
      const shape = { ...part, stroked, filled, isBlank, painting: state.painting, clip: state.clip };
      if (clips) scene.clips.push(shape);
      if (stroked || filled) scene.shapes.push(shape);
    }
    path = [];
    clips = false;
  };

  ops.forEach((op, index) => {
    const { operator, operands } = op;
    const numbers = operands.map((operand) => operandNumber(operand));
    const points = (values: number[]) =>
      values.flatMap((x, at): Point[] => (at % 2 ? [] : [transformPoint(state.ctm, [x, values[at + 1] ?? 0])]));
    const begin = (values: number[]) =>
      path.push({ first: index, last: index, ctm: state.ctm, points: points(values), isCurved: false });
    if (operator === 'q') saved.push({ ...state });
    else if (operator === 'Q') state = saved.pop() ?? state;
    else if (operator === 'cm') state.ctm = multiplyMatrix(operandsMatrix(operands), state.ctm);
    else if (operator === 'm') begin(numbers);
    else if (operator === 're') {
      const [x = 0, y = 0, width = 0, height = 0] = numbers;
      begin([x, y, x + width, y, x + width, y + height, x, y + height]);
    } else if (/^[lcvyh]$/.test(operator)) {
      const current = path.at(-1);
      if (!current) return;
      current.points.push(...points(numbers));
      current.last = index;
      current.isCurved ||= operator !== 'l' && operator !== 'h';
    } else if (operator === 'W' || operator === 'W*') clips = true;
    else if (operator === 'n' || STROKING.has(operator) || FILLING.has(operator)) {
      endPath(STROKING.has(operator), FILLING.has(operator));
    } else if (/^(g|rg|k|scn?|cs)$/.test(operator)) {
      const replaced = /^scn?$/.test(operator) ? /^scn?$/ : /^(g|rg|k|scn?|cs)$/;
      state.painting = [...state.painting.filter((other) => !replaced.test(other.operator)), op];
      state.isWhite = numbers.every((value) => (numbers.length === 4 ? value < 0.01 : value > 0.99));
    } else if (/^(G|RG|K|CS)$/.test(operator)) state.stroke = { ...state.stroke, space: op, color: undefined };
    else if (/^SCN?$/.test(operator)) state.stroke = { ...state.stroke, color: op };
    else if (operator === 'gs') state.painting = [...state.painting.slice(-MOST_STATES), op];
    else if (operator === 'w') state.stroke = { ...state.stroke, width: op };
    else if (operator === 'BDC' || operator === 'BMC') marks = [...marks, op];
    else if (operator === 'EMC') marks = marks.slice(0, -1);
    else if (SHOWING.has(operator))
      scene.settings.set(index, { clip: state.clip, marks, stroke: state.stroke, painting: state.painting });
  });
  return scene;
}

function narrowed(clip: Rect | undefined, path: readonly { points: Point[] }[]): Rect {
  const bounds = boundingRect(path.flatMap(({ points }) => points));
  return clip ? intersection(clip, bounds) : bounds;
}

/** Sets the stroke of outlined text again, where no matrix scales the page. */
export function strokeOperators({ stroke }: Setting, [a, b]: Matrix): string[] {
  const width = operandNumber(stroke.width?.operands[0], 1) * Math.hypot(a, b);
  const widthOp = { operator: 'w', operands: [{ type: 'number' as const, value: width }] };
  return [stroke.space, stroke.color, widthOp].flatMap((op) => (op ? serializeOperation(op) : []));
}
