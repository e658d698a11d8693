/** The text of a page glyph by glyph: what each stands for, where it is, and which operation shows it. */

import { type Matrix, multiplyMatrix, type Point } from '../geometry/matrix.ts';
import type { ContentOperand } from './content-lexer.ts';
import type { PageRuns } from './page-runs.ts';
import { shownOperand, type TextRun, walkShownCodes } from './text-runs.ts';

export interface Glyph {
  run: TextRun;
  /** Among the codes of its run. */
  index: number;
  code: number;
  /** `undefined` where the font doesn't say. */
  text: string | undefined;
  /** From the glyph's own space, one size high, to the page; its last two numbers are where the glyph starts. */
  matrix: Matrix;
  /** On the page, without spacing. */
  width: number;
}

/** From a glyph's own space to text space. */
export function glyphToText({ fontSize, horizontalScale, rise }: TextRun): Matrix {
  return [fontSize * horizontalScale, 0, 0, fontSize, 0, rise];
}

export const glyphOrigin = ({ matrix }: Glyph): Point => [matrix[4], matrix[5]];

export const isInvisible = ({ renderMode }: TextRun) => renderMode === 3 || renderMode === 7;

export const isBlankGlyph = ({ text, code, run }: Glyph) =>
  text === undefined ? code === 32 && !run.info?.twoByte : text.trim() === '';

/** The marks of a letter such as "ễ" may be drawn by themselves behind it, and have no text of their own then. */
export function isPartOf(mark: Glyph, letter: Glyph): boolean {
  if (mark.text !== undefined || mark.run !== letter.run || mark.index !== letter.index + 1) return false;
  const [[x, y], [left, bottom]] = [glyphOrigin(mark), glyphOrigin(letter)];
  return Math.hypot(x - left, y - bottom) + mark.width / 2 < 0.98 * letter.width;
}

export function glyphsOfRun(run: TextRun, shown: ContentOperand | undefined): Glyph[] {
  const [a, b, c, d, x, y] = multiplyMatrix(glyphToText(run), run.matrix);
  const [stepX, stepY] = run.matrix;
  const scale = Math.hypot(stepX, stepY);
  const glyphs: Glyph[] = [];
  walkShownCodes(shown, run, (start, width, _advance, code) => {
    glyphs.push({
      run,
      index: glyphs.length,
      code,
      text: run.info?.decode(code),
      matrix: [a, b, c, d, x + start * stepX, y + start * stepY],
      width: Math.abs(width) * scale,
    });
  });
  return glyphs;
}

/** In content order. */
export function pageGlyphs({ ops, runs }: PageRuns): Glyph[] {
  return runs.flatMap((run) => glyphsOfRun(run, shownOperand(ops[run.index])));
}
