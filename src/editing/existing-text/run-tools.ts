/** What all steps of a text edit share: the refusal, and lines as the reader sees them. */

import type { TextRun } from '../../pdf/content/text-runs.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';

/** A refusal to edit, in the words that the user reads. */
export class TextEditError extends Error {
  override name = 'TextEditError';
}

/** What the engine needs to know of a line to find it again. */
export type LineAnchor = Pick<TextLine, 'text' | 'origin' | 'dir' | 'width' | 'size'>;

/** The size that text has on the page. Some fonts with drawn glyphs have a scale of their own, which only the engine knows. */
export function seenSize({ userSize, info }: TextRun, engineSize: number): number {
  if (!userSize) return engineSize;
  const ratio = engineSize && info?.drawnByFile ? userSize / engineSize : 1;
  return ratio > 2 || ratio < 0.5 ? engineSize : userSize;
}
