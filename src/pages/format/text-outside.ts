/** Takes text out that lies wholly beyond a part of the page. A clip only hides it: search, exports and readers find it. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { signOfGlyph } from '../../editing/existing-text/setting/letter-faces.ts';
import { showInstead } from '../../editing/existing-text/writing/show-operators.ts';
import { spliceContent } from '../../pdf/content/page-content.ts';
import { type Glyph, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { intersection, shortSide } from '../../pdf/geometry/crop-rect.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { boundingRect, type Rect } from '../../pdf/geometry/rect.ts';
import { skipText } from '../../protection/sanitising/cut-hidden-content.ts';

/** No letter rises or falls further from its line than the text is high. */
function isBeyond(from: Point, to: Point, { dir, userSize }: TextRun, part: Rect): boolean {
  const corners = [from, to].flatMap(([x, y]) =>
    [userSize, -userSize].map((aside): Point => [x - dir[1] * aside, y + dir[0] * aside]),
  );
  return shortSide(intersection(boundingRect(corners), part)) < 0;
}

/** Slanted letters and accents reach over into their neighbours' places, by less than half the text's height. */
function isGlyphBeyond({ run, matrix: [, , , , x, y], width }: Glyph, part: Rect): boolean {
  const [across, up] = run.dir;
  const at = (distance: number): Point => [x + across * distance, y + up * distance];
  return isBeyond(at(-run.userSize / 2), at(width + run.userSize / 2), run, part);
}

/** Whether the file says truly where each letter of a run stands. */
const hasSurePlaces = ({ info, horizontalScale }: TextRun) =>
  !!info?.measurable && !info.drawnByFile && horizontalScale !== 0;

/** The page's content without it; what follows in the same line stays in its place. */
export function contentWithoutTextBeyond(doc: PDFDocument, page: PDFPage, part: Rect): Uint8Array {
  const { content, ops, runs } = readPageRuns(doc, page);
  const edits = runs.flatMap((run) => {
    const { start, end } = ops[run.index];
    if (run.fontSize === 0) return [];
    if (isBeyond(run.origin, run.end, run, part)) return [{ start, end, text: skipText(ops[run.index], run) }];
    if (!hasSurePlaces(run)) return [];
    const glyphs = pageGlyphs({ content, ops, runs: [run] });
    const seen = glyphs.filter((glyph) => !isGlyphBeyond(glyph, part));
    if (seen.length === glyphs.length) return [];
    const shown = seen.map((glyph) => ({ sign: signOfGlyph(glyph), matrix: glyph.matrix }));
    return [{ start, end, text: showInstead(ops, run, shown) }];
  });
  return spliceContent(content, edits);
}
