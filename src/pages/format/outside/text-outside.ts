/** Takes text out that lies beyond a part of the page. A clip only hides it: search, exports and readers find it. */

import { signOfGlyph } from '../../../editing/existing-text/setting/letter-faces.ts';
import { showInstead } from '../../../editing/existing-text/writing/show-operators.ts';
import type { ContentOp } from '../../../pdf/content/content-ops.ts';
import { type Glyph, glyphsOfRun } from '../../../pdf/content/page-glyphs.ts';
import { shownOperand, type TextRun } from '../../../pdf/content/text-runs.ts';
import { intersection, shortSide } from '../../../pdf/geometry/crop-rect.ts';
import type { Point } from '../../../pdf/geometry/matrix.ts';
import { boundingRect, type Rect } from '../../../pdf/geometry/rect.ts';
import { skipText } from '../../../protection/sanitising/cut-hidden-content.ts';

/** As shares of the text's height. Only an accent rises further, and nobody can read a line by its accents. */
const [RISE, FALL] = [0.75, 0.3];

/** The line just above or below the crop is gone as well, so its letters count only as far as they reach. */
function roomOf(from: Point, to: Point, { dir: [across, up], matrix, info }: TextRun, height: number): Rect {
  // Of letters that the file draws, and of mirrored ones, nobody knows where they are.
  const isKnown = !info?.drawnByFile && matrix[0] * matrix[3] - matrix[1] * matrix[2] > 0;
  const [rise, fall] = isKnown ? [RISE * height, FALL * height] : [height, height];
  const corners = [from, to].flatMap(([x, y]): Point[] => [
    [x - up * rise, y + across * rise],
    [x + up * fall, y - across * fall],
  ]);
  return boundingRect(corners);
}

const isBeyond = (room: Rect, part: Rect) => shortSide(intersection(room, part)) < 0;

/** Slanted letters and accents reach over into their neighbours' places, by less than half the text's height. */
function isGlyphBeyond({ run, matrix: [, , , , x, y], width }: Glyph, height: number, part: Rect): boolean {
  const [across, up] = run.dir;
  const at = (distance: number): Point => [x + across * distance, y + up * distance];
  return isBeyond(roomOf(at(-height / 2), at(width + height / 2), run, height), part);
}

/** What takes the place of the run's operation, so that what follows in the same line stays; `undefined` for no change. */
export function textWithin(
  ops: readonly ContentOp[],
  run: TextRun,
  part: Rect,
): { text: string; isGone: boolean } | undefined {
  if (run.fontSize === 0) return undefined;
  const room = roomOf(run.origin, run.end, run, run.userSize);
  const isWithin = room[0] >= part[0] && room[1] >= part[1] && room[2] <= part[2] && room[3] <= part[3];
  if (isWithin && !run.info?.drawnByFile) return undefined;
  const glyphs = glyphsOfRun(run, shownOperand(ops[run.index]));
  // A font that the file draws itself has a scale of its own: only its widths tell how large the letters are.
  const drawn = run.info?.drawnByFile ? 2 * Math.max(0, ...glyphs.map(({ width }) => width)) : 0;
  const height = Math.max(run.userSize, drawn);
  if (isBeyond(roomOf(run.origin, run.end, run, height), part)) {
    return { text: skipText(ops[run.index], run), isGone: true };
  }
  // Else the file doesn't say where each letter stands.
  if (!run.info?.measurable || run.horizontalScale === 0) return undefined;
  const seen = glyphs.filter((glyph) => !isGlyphBeyond(glyph, height, part));
  if (seen.length === glyphs.length) return undefined;
  const shown = seen.map((glyph) => ({ sign: signOfGlyph(glyph), matrix: glyph.matrix }));
  return { text: showInstead(ops, run, shown), isGone: seen.length === 0 };
}
