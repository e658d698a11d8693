/** Whether a piece of text, as the content draws it, stands on a line, as the engine reads it. */

import type { TextRun } from '../../pdf/content/text-runs.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';

/** Measured along the line, so that turned pages work too. */
export function runOnLine({ origin, dir, size, width }: TextLine, run: TextRun): boolean {
  const tolerance = 0.45 * Math.max(size, run.userSize);
  const x = run.origin[0] - origin[0];
  const y = run.origin[1] - origin[1];
  const along = x * dir[0] + y * dir[1];
  return Math.abs(y * dir[0] - x * dir[1]) <= tolerance && along >= -tolerance && along <= width + tolerance;
}
