/** Finds what a page's content draws for a line of text that the reader sees. */

import { type Point, transformPoint } from '../pdf/content/matrix.ts';
import type { PageRuns } from '../pdf/content/page-runs.ts';
import { shownOperand, type TextRun, walkShownCodes } from '../pdf/content/text-runs.ts';
import type { TextLine } from '../pdf/text/text-lines.ts';

/** A refusal to edit, in the words that the user reads. */
export class TextEditError extends Error {
  override name = 'TextEditError';
}

/** What the engine needs to know of a line to find it again. */
export type LineAnchor = Pick<TextLine, 'text' | 'origin' | 'dir' | 'width' | 'size'>;

/** The character codes of a run that belong to a line: one operation may draw several columns. */
export interface RunPart {
  run: TextRun;
  /** Index of the first code, and of the one behind the last. */
  first: number;
  end: number;
  /** Where the first code starts on the page. */
  origin: Point;
}

/** Text that differs more in size is a line of its own, like a raised footnote mark. */
const MAX_SIZE_RATIO = 1.301;

/** The parts of the page's runs that make up the line, in content order. */
export function runsOnLine({ ops, runs }: PageRuns, line: LineAnchor): RunPart[] {
  const parts: RunPart[] = [];
  const [ux, uy] = line.dir;
  const tolerance = 0.05 * line.size;
  for (const run of runs) {
    if (run.glyphs === 0 || run.dir[0] * ux + run.dir[1] * uy < 0.95) continue;
    const [dx, dy] = [run.origin[0] - line.origin[0], run.origin[1] - line.origin[1]];
    const start = dx * ux + dy * uy;
    if (Math.abs(dy * ux - dx * uy) > 0.45 * line.size || start > line.width) continue;
    let code = 0;
    let first = -1;
    let end = 0;
    let offset = 0;
    const scale = Math.hypot(run.matrix[0], run.matrix[1]) * (run.fontSize * run.horizontalScale < 0 ? -1 : 1);
    walkShownCodes(shownOperand(ops[run.index]), run, (position, width) => {
      const middle = start + (position + width / 2) * scale;
      if (middle >= -tolerance && middle <= line.width + tolerance) {
        if (first < 0) {
          first = code;
          offset = position;
        }
        end = code + 1;
      }
      code++;
    });
    if (first >= 0) parts.push({ run, first, end, origin: transformPoint(run.matrix, [offset, run.rise]) });
  }
  return dropOtherSizes(parts, line);
}

/** Leaves out what a reader sees as raised, lowered or other text. */
function dropOtherSizes(parts: RunPart[], line: LineAnchor): RunPart[] {
  const ratio = (a: number, b: number) => Math.max(a, b) / Math.min(a, b);
  const sizes = parts.map(({ run }) => run.userSize);
  // The line's size is its largest; taken from the runs, because fonts with a scale of their own differ from it.
  const own = sizes.reduce((best, size) => (ratio(size, line.size) < ratio(best, line.size) ? size : best), sizes[0]);
  return parts.filter(({ run }) => !(ratio(run.userSize, own) > MAX_SIZE_RATIO));
}

export function offsetAlongLine({ origin }: Pick<RunPart, 'origin'>, line: Pick<LineAnchor, 'origin' | 'dir'>): number {
  return (origin[0] - line.origin[0]) * line.dir[0] + (origin[1] - line.origin[1]) * line.dir[1];
}

/** How wide codes of the run's font are on the page, in the run's size and spacing. */
export function measureEncoded(run: TextRun, bytes: Uint8Array): number {
  const advance = walkShownCodes({ type: 'string', bytes, hex: true }, run, () => {});
  return Math.abs(advance) * Math.hypot(run.matrix[0], run.matrix[1]);
}

/** The size that text has on the page. Some fonts with drawn glyphs have a scale of their own, which only the engine knows. */
export function seenSize({ userSize }: TextRun, engineSize: number): number {
  if (!userSize) return engineSize;
  const ratio = engineSize ? userSize / engineSize : 1;
  return ratio > 2 || ratio < 0.5 ? engineSize : userSize;
}
