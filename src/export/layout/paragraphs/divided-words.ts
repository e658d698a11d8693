/**
 * Slides know no hyphen that shows only at the end of a line: one that stays in its word is wrong as soon as somebody
 * changes the text before it.
 */

import type { MeasureText } from '../fonts/text-fit.ts';
import type { StyledRun } from './placed-paragraphs.ts';

export const SOFT_HYPHEN = '\u00ad';

/** How many lines the text takes where these are at most this wide. */
function countLines(runs: readonly StyledRun[], width: number, measure: MeasureText): number {
  let [count, end, word] = [1, 0, 0];
  for (const run of runs) {
    for (const [part] of run.text.matchAll(/\n| +|[^ \n]+/g)) {
      if (part === '\n') [count, end, word] = [count + 1, 0, 0];
      const partWidth = part === '\n' ? 0 : measure(part, run, run.size) + (run.spacing ?? 0) * part.length;
      if (part.startsWith(' ')) [end, word] = [end + word + partWidth, 0];
      else word += partWidth;
      if (end > 0 && end + word > width) [count, end] = [count + 1, 0];
    }
  }
  return count;
}

/** Divided words become whole where the paragraph then takes no more lines, and keep their hyphens where it would. */
export function joinDividedWords(
  runs: readonly StyledRun[],
  { lines, width }: { lines: number; width: number },
  measure: MeasureText,
): StyledRun[] {
  const written = (hyphen: string) => runs.map((run) => ({ ...run, text: run.text.replaceAll(SOFT_HYPHEN, hyphen) }));
  const whole = written('');
  return countLines(whole, width, measure) <= lines ? whole : written('-');
}
