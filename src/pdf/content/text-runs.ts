/** The text a page draws: one run per show operation, with its place, font, spacing and colour. */

import type { FontInfo } from '../fonts/font-info.ts';
import {
  IDENTITY_MATRIX,
  type Matrix,
  multiplyMatrix,
  type Point,
  transformPoint,
  translationMatrix,
} from '../geometry/matrix.ts';
import type { ContentOperand } from './content-lexer.ts';
import type { ContentOp } from './content-ops.ts';
import { formatPdfNumber, serializeOperand } from './content-write.ts';
import { operandNumber, operandsMatrix } from './operands.ts';
import { type ColorMeaning, type PageLook, UNKNOWN_LOOK } from './page-look.ts';

export interface FillColor {
  space: 'gray' | 'rgb' | 'cmyk' | 'other';
  /** 0 to 1, as many as the space has. */
  values: readonly number[];
  /** The operators that set this colour again, when it comes from a colour space of the page's resources. */
  restore?: string;
}

export interface TextRun {
  /** Index of the show operation in the operation list. */
  index: number;
  operator: string;
  /** Font resource name; empty before any Tf. */
  font: string;
  info: FontInfo | null;
  fontSize: number;
  /** The size as seen on the page. */
  userSize: number;
  /** Where the run starts, and where the next glyph would: page points. */
  origin: Point;
  end: Point;
  /** Unit vector of the baseline in the direction in which the glyphs follow each other. */
  dir: Point;
  /** Text matrix × CTM at the start of the show. */
  matrix: Matrix;
  ctm: Matrix;
  /** Where the current line began in text space, and how far the shows before this one have moved on from there. */
  lineMatrix: Matrix;
  lineOffset: number;
  charSpacing: number;
  wordSpacing: number;
  rise: number;
  /** In text space, before the matrix. */
  advance: number;
  horizontalScale: number;
  fill: FillColor;
  /** Names of the graphics states in force that mean the same elsewhere on the page. */
  states: readonly string[];
  /** 0 fill, 3 invisible, 7 clip only … Text beneath a picture or without any opacity counts as invisible. */
  renderMode: number;
  /** Drawn in sight, but beneath a picture that is drawn later. */
  isCovered?: boolean;
  glyphs: number;
}

/** What decides how far a shown character code moves the text position. */
type TextSpacing = Pick<TextRun, 'info' | 'fontSize' | 'charSpacing' | 'wordSpacing' | 'horizontalScale'>;

interface TextState {
  font: string;
  info: FontInfo | null;
  fontSize: number;
  charSpacing: number;
  wordSpacing: number;
  horizontalScale: number;
  leading: number;
  rise: number;
  renderMode: number;
  ctm: Matrix;
  fill: FillColor;
  fillSpace: string;
  states: readonly string[];
  fillAlpha: number;
}

export function interpretTextRuns(
  ops: readonly ContentOp[],
  fontLookup: (name: string) => FontInfo | null,
  start: Matrix = IDENTITY_MATRIX,
  { colorMeaning, isPortableState, fillAlpha }: PageLook = UNKNOWN_LOOK,
): TextRun[] {
  const runs: TextRun[] = [];
  const fonts = new Map<string, FontInfo | null>();
  const saved: TextState[] = [];
  let state: TextState = {
    font: '',
    info: null,
    fontSize: 0,
    charSpacing: 0,
    wordSpacing: 0,
    horizontalScale: 1,
    leading: 0,
    rise: 0,
    renderMode: 0,
    ctm: start,
    fill: { space: 'gray', values: [0] },
    fillSpace: 'DeviceGray',
    states: [],
    fillAlpha: 1,
  };
  let textMatrix = IDENTITY_MATRIX;
  let lineMatrix = IDENTITY_MATRIX;
  let lineOffset = 0;

  const moveLine = (x: number, y: number) => {
    lineMatrix = multiplyMatrix(translationMatrix(x, y), lineMatrix);
    textMatrix = lineMatrix;
  };

  const findFont = (name: string) => {
    let info = fonts.get(name);
    if (info === undefined) {
      info = fontLookup(name);
      fonts.set(name, info);
    }
    return info;
  };

  const show = (index: number) => {
    const { font, info, fontSize, charSpacing, wordSpacing, horizontalScale, rise, fill, renderMode } = state;
    const matrix = multiplyMatrix(textMatrix, state.ctm);
    if (textMatrix === lineMatrix) lineOffset = 0;
    // Some programs write the size with a minus and turn the text back with the matrix.
    const length = (Math.hypot(matrix[0], matrix[1]) || 1) * (fontSize * horizontalScale < 0 ? -1 : 1);
    let glyphs = 0;
    const advance = walkShownCodes(shownOperand(ops[index]), state, () => glyphs++);
    textMatrix = multiplyMatrix(translationMatrix(advance, 0), textMatrix);
    runs.push({
      index,
      operator: ops[index].operator,
      font,
      info,
      fontSize,
      userSize: Math.abs(fontSize) * Math.hypot(matrix[2], matrix[3]),
      origin: transformPoint(matrix, [0, rise]),
      end: transformPoint(multiplyMatrix(textMatrix, state.ctm), [0, rise]),
      dir: [matrix[0] / length, matrix[1] / length],
      matrix,
      ctm: state.ctm,
      lineMatrix,
      lineOffset,
      charSpacing,
      wordSpacing,
      rise,
      advance,
      horizontalScale,
      fill,
      states: state.states,
      renderMode: renderMode === 0 && state.fillAlpha === 0 ? 3 : renderMode,
      glyphs,
    });
    lineOffset += advance;
  };

  for (let index = 0; index < ops.length; index++) {
    const { operator, operands } = ops[index];
    const first = operandNumber(operands[0]);
    switch (operator) {
      case 'q':
        saved.push({ ...state });
        break;
      case 'Q':
        state = saved.pop() ?? state;
        break;
      case 'cm':
        state.ctm = multiplyMatrix(operandsMatrix(operands), state.ctm);
        break;
      case 'gs': {
        const name = operands[0]?.type === 'name' ? operands[0].value : '';
        if (isPortableState(name)) state.states = [...state.states.filter((other) => other !== name), name];
        state.fillAlpha = fillAlpha(name) ?? state.fillAlpha;
        break;
      }
      case 'BT':
        textMatrix = lineMatrix = IDENTITY_MATRIX;
        break;
      case 'Tf':
        if (operands[0]?.type === 'name') {
          state.font = operands[0].value;
          state.info = findFont(state.font);
        }
        state.fontSize = operandNumber(operands[1]);
        break;
      case 'Tc':
        state.charSpacing = first;
        break;
      case 'Tw':
        state.wordSpacing = first;
        break;
      case 'TL':
        state.leading = first;
        break;
      case 'Ts':
        state.rise = first;
        break;
      case 'Tr':
        state.renderMode = first;
        break;
      case 'Tz':
        state.horizontalScale = first / 100;
        break;
      case 'Td':
        moveLine(first, operandNumber(operands[1]));
        break;
      case 'TD':
        state.leading = -operandNumber(operands[1]);
        moveLine(first, operandNumber(operands[1]));
        break;
      case 'Tm':
        textMatrix = lineMatrix = operandsMatrix(operands);
        break;
      case 'T*':
        moveLine(0, -state.leading);
        break;
      case 'Tj':
      case 'TJ':
        show(index);
        break;
      case '"':
        state.wordSpacing = first;
        state.charSpacing = operandNumber(operands[1]);
        moveLine(0, -state.leading);
        show(index);
        break;
      case "'":
        moveLine(0, -state.leading);
        show(index);
        break;
      case 'g':
        state.fill = { space: 'gray', values: [first] };
        state.fillSpace = 'DeviceGray';
        break;
      case 'rg':
        state.fill = { space: 'rgb', values: numbersOf(operands) };
        state.fillSpace = 'DeviceRGB';
        break;
      case 'k':
        state.fill = { space: 'cmyk', values: numbersOf(operands) };
        state.fillSpace = 'DeviceCMYK';
        break;
      case 'cs':
        if (operands[0]?.type === 'name') state.fillSpace = operands[0].value;
        state.fill = initialFill(state.fillSpace, colorMeaning(state.fillSpace));
        break;
      case 'sc':
      case 'scn': {
        const values = numbersOf(operands.filter(({ type }) => type === 'number'));
        const pattern = operands.at(-1)?.type === 'name';
        if (values.length > 0) state.fill = fillColorFrom(state.fillSpace, values, colorMeaning(state.fillSpace));
        if (pattern || (values.length > 0 && !DEVICE_SPACES.has(state.fillSpace))) {
          const set = [...operands.map(serializeOperand), operator].join(' ');
          state.fill = { ...state.fill, restore: `${spaceOperator(state.fillSpace)} ${set}` };
        }
        break;
      }
    }
  }
  return runs;
}

/**
 * Goes through the character codes of a show operand and gives the whole advance in text space. `visit` gets for each
 * code where it starts, how wide its glyph is, how far it moves the position, spacing included, and the code itself.
 */
export function walkShownCodes(
  shown: ContentOperand | undefined,
  spacing: TextSpacing,
  visit: (start: number, width: number, advance: number, code: number) => void,
): number {
  const { info, fontSize, charSpacing, wordSpacing, horizontalScale } = spacing;
  let position = 0;
  for (const item of shown?.type === 'array' ? shown.items : shown ? [shown] : []) {
    if (item.type === 'number') position -= (item.value / 1000) * fontSize * horizontalScale;
    if (item.type !== 'string') continue;
    const { bytes } = item;
    const step = info?.twoByte ? 2 : 1;
    for (let i = 0; i < bytes.length; i += step) {
      const code = step === 2 ? bytes[i] * 256 + (bytes[i + 1] ?? 0) : bytes[i];
      const width = ((info ? info.width(code) : 500) / 1000) * fontSize * horizontalScale;
      const extra = charSpacing + (step === 1 && code === 32 ? wordSpacing : 0);
      const advance = width + extra * horizontalScale;
      visit(position, width, advance, code);
      position += advance;
    }
  }
  return position;
}

/** The operand that a show operation shows. */
export function shownOperand({ operator, operands }: ContentOp): ContentOperand | undefined {
  if (operator !== 'TJ') return operands.at(-1);
  return operands[0]?.type === 'array' ? operands[0] : undefined;
}

const DEVICE_SPACES = new Set(['DeviceGray', 'DeviceRGB', 'DeviceCMYK']);

function fillColorFrom(space: string, values: readonly number[], meaning?: ColorMeaning): FillColor {
  if (meaning === 'tint') return { space: 'gray', values: [1 - (values[0] ?? 1)] };
  if (meaning === 'other') return { space: 'other', values };
  if (space === 'DeviceGray' || space === 'CalGray' || values.length === 1) return { space: 'gray', values };
  if (space === 'DeviceCMYK' || values.length === 4) return { space: 'cmyk', values };
  return { space: values.length === 3 ? 'rgb' : 'other', values };
}

/** The colour that selecting a space sets: black, for inks the full tint. */
function initialFill(space: string, meaning: ColorMeaning): FillColor {
  if (space === 'DeviceCMYK') return { space: 'cmyk', values: [0, 0, 0, 1] };
  if (space === 'DeviceRGB') return { space: 'rgb', values: [0, 0, 0] };
  if (space === 'DeviceGray') return { space: 'gray', values: [0] };
  return { ...fillColorFrom(space, [meaning === 'tint' ? 1 : 0], meaning), restore: spaceOperator(space) };
}

function spaceOperator(space: string): string {
  return `${serializeOperand({ type: 'name', value: space })} cs`;
}

export function colorToRgb({ space, values }: FillColor): [number, number, number] {
  const [a = 0, b = 0, c = 0, k = 0] = values;
  if (space === 'gray') return [a, a, a];
  if (space === 'rgb') return [a, b, c];
  return space === 'cmyk' ? [(1 - a) * (1 - k), (1 - b) * (1 - k), (1 - c) * (1 - k)] : [0, 0, 0];
}

const FILL_OPERATORS = { gray: 'g', rgb: 'rg', cmyk: 'k', other: 'rg' };

/** The operators that give new text exactly the colour of the run. */
export function fillOperator({ fill }: Pick<TextRun, 'fill'>): string {
  if (fill.restore) return fill.restore;
  const values = fill.space === 'other' ? colorToRgb(fill) : fill.values;
  return `${values.map(formatPdfNumber).join(' ')} ${FILL_OPERATORS[fill.space]}`;
}

function numbersOf(operands: readonly ContentOperand[]): number[] {
  return operands.map((operand) => operandNumber(operand));
}
