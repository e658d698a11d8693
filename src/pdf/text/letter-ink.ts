/** How far the ink of a font's letters reaches. Swashes, accents and odd fonts go beyond the box of a line. */

import { OPS } from 'pdfjs-dist';
import { IDENTITY_MATRIX, type Matrix, multiplyMatrix, type Point, transformPoint } from '../geometry/matrix.ts';
import { boundingRect, cornersOf, normalizeRect, type Rect } from '../geometry/rect.ts';

export interface EngineGlyph {
  unicode: string;
  width: number;
  isSpace: boolean;
  /** The sign that stands for the letter in the font that the engine has loaded. */
  fontChar?: string;
  accent?: { fontChar: string; offset: { x: number; y: number } };
  /** Of fonts whose letters the document draws itself. */
  operatorListId?: string;
}

interface OperatorList {
  fnArray: readonly number[];
  argsArray: readonly unknown[];
}

/** What the engine knows of a font, as far as letters are drawn with it. */
export interface EngineFont {
  fontMatrix?: Matrix;
  bbox?: Rect;
  loadedName?: string;
  fallbackName?: string;
  systemFontInfo?: { css: string };
  black?: boolean;
  bold?: boolean;
  italic?: boolean;
  vertical?: boolean;
  isType3Font?: boolean;
  charProcOperatorList?: ReadonlyMap<string, OperatorList>;
}

/** In pixels: large enough for whole ones to be exact. */
const MEASURED_SIZE = 200;

const UNIT_SQUARE: Rect = [0, 0, 1, 1];

let context: CanvasRenderingContext2D | null | undefined;
const known = new WeakMap<EngineFont, Map<string, Rect | undefined>>();

const cornersIn = (matrix: Matrix, box: Rect) => cornersOf(box).map((corner) => transformPoint(matrix, corner));

/** With the same font as the engine draws it. */
function measureSign(
  { loadedName, fallbackName, systemFontInfo, black, bold, italic }: EngineFont,
  sign: string,
): Rect {
  context ??= document.createElement('canvas').getContext('2d');
  if (!context) return [0, 0, 0, 0];
  const weight = black ? '900' : bold ? 'bold' : 'normal';
  const family = systemFontInfo?.css || `"${loadedName || 'sans-serif'}", ${fallbackName}`;
  context.font = `${italic ? 'italic' : 'normal'} ${weight} ${MEASURED_SIZE}px ${family}`;
  const ink = context.measureText(sign);
  const { actualBoundingBoxLeft: left, actualBoundingBoxRight: right } = ink;
  const edges = [-left, -ink.actualBoundingBoxDescent, right, ink.actualBoundingBoxAscent];
  return edges.map((edge) => edge / MEASURED_SIZE) as Rect;
}

/** Around all that the letter's own operations paint; the box it states may be that of the whole font. */
function drawnBox({ fnArray, argsArray }: OperatorList): Rect | undefined {
  const points: Point[] = [];
  const saved: Matrix[] = [];
  let matrix = IDENTITY_MATRIX;
  let stated: Rect | undefined;
  fnArray.forEach((operator, index) => {
    const args = argsArray[index] as unknown[];
    if (operator === OPS.save) saved.push(matrix);
    else if (operator === OPS.restore) matrix = saved.pop() ?? matrix;
    else if (operator === OPS.transform) matrix = multiplyMatrix(args as unknown as Matrix, matrix);
    else if (operator === OPS.setCharWidthAndBounds) stated = args.slice(2) as unknown as Rect;
    else if (operator === OPS.constructPath && args[2]) {
      points.push(...cornersIn(matrix, Array.from(args[2] as ArrayLike<number>) as Rect));
    } else if (operator >= OPS.paintImageMaskXObject && operator <= OPS.paintSolidColorImageMask) {
      points.push(...cornersIn(matrix, UNIT_SQUARE));
    }
  });
  if (points.length === 0) return stated;
  const box = boundingRect(points);
  if (!stated || stated[0] === stated[2] || stated[1] === stated[3]) return box;
  // What lies beyond the stated box isn't shown.
  const [x1, y1, x2, y2] = normalizeRect(stated);
  return [Math.max(box[0], x1), Math.max(box[1], y1), Math.min(box[2], x2), Math.min(box[3], y2)];
}

function findInk(font: EngineFont, { fontChar, accent, operatorListId }: EngineGlyph): Rect | undefined {
  if (font.isType3Font) {
    const drawing = operatorListId === undefined ? undefined : font.charProcOperatorList?.get(operatorListId);
    const box = drawing && drawnBox(drawing);
    return box && boundingRect(cornersIn(font.fontMatrix ?? IDENTITY_MATRIX, box));
  }
  if (!fontChar || font.vertical) return undefined;
  const letter = measureSign(font, fontChar);
  if (!accent) return letter;
  const { x, y } = accent.offset;
  const [x1, y1, x2, y2] = measureSign(font, accent.fontChar);
  return boundingRect([...cornersOf(letter), ...cornersOf([x1 + x, y1 + y, x2 + x, y2 + y])]);
}

/** From the letter's start on the baseline, as shares of the text size. Undefined where it can't be told. */
export function letterInk(font: EngineFont, glyph: EngineGlyph): Rect | undefined {
  const letters = known.get(font) ?? new Map<string, Rect | undefined>();
  known.set(font, letters);
  const key = `${glyph.operatorListId ?? glyph.fontChar}`;
  if (!letters.has(key)) letters.set(key, findInk(font, glyph));
  return letters.get(key);
}
