/** Whether a piece of text, as the content draws it, stands on a line, as the engine reads it. */

import type { TextRun } from '../../pdf/content/text-runs.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';

/** Measured along the line, so that turned pages work too. */
function meets({ origin, dir, size, width }: TextLine, run: TextRun, end: TextRun['end']): boolean {
  const tolerance = 0.45 * Math.max(size, run.userSize);
  const x = run.origin[0] - origin[0];
  const y = run.origin[1] - origin[1];
  const along = x * dir[0] + y * dir[1];
  const alongEnd = (end[0] - origin[0]) * dir[0] + (end[1] - origin[1]) * dir[1];
  return Math.abs(y * dir[0] - x * dir[1]) <= tolerance && alongEnd >= -tolerance && along <= width + tolerance;
}

/** Whether the run begins on the line. */
export function runOnLine(line: TextLine, run: TextRun): boolean {
  return meets(line, run, run.origin);
}

/** Whether any part of the run stands on the line: some programs write a whole row in one go, with blanks between its texts. */
export function runAcrossLine(line: TextLine, run: TextRun): boolean {
  return meets(line, run, run.end);
}
