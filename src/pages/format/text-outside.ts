/** Takes text out that lies wholly beyond a part of the page. A clip only hides it: search, exports and readers find it. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { spliceContent } from '../../pdf/content/page-content.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { intersection, shortSide } from '../../pdf/geometry/crop-rect.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { boundingRect, type Rect } from '../../pdf/geometry/rect.ts';
import { skipText } from '../../protection/sanitising/cut-hidden-content.ts';

/** No letter rises or falls further from its line than the text is high. */
function isBeyond({ origin, end, dir, userSize, fontSize }: TextRun, part: Rect): boolean {
  const corners = [origin, end].flatMap(([x, y]) =>
    [userSize, -userSize].map((aside): Point => [x - dir[1] * aside, y + dir[0] * aside]),
  );
  return fontSize !== 0 && shortSide(intersection(boundingRect(corners), part)) < 0;
}

/** The page's content without it; what follows in the same line stays in its place. */
export function contentWithoutTextBeyond(doc: PDFDocument, page: PDFPage, part: Rect): Uint8Array {
  const { content, ops, runs } = readPageRuns(doc, page);
  const edits = runs
    .filter((run) => isBeyond(run, part))
    .map((run) => ({ start: ops[run.index].start, end: ops[run.index].end, text: skipText(ops[run.index], run) }));
  return spliceContent(content, edits);
}
