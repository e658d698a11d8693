/** Bullets in front of the lines of styled text. */

import { mergeRuns, type RichRun, runsText } from './rich-runs.ts';

const BULLET = '• ';

/** Starts of the lines that a range of the text touches. An empty line at the very end doesn't count. */
function touchedLines(text: string, from: number, to: number): number[] {
  const starts: number[] = [];
  for (let start = 0; start >= 0 && start <= to; start = text.indexOf('\n', start) + 1 || -1) {
    const end = text.indexOf('\n', start);
    const isEmptyEnd = start === text.length && start > 0;
    if (!isEmptyEnd && (end < 0 ? text.length : end) >= from) starts.push(start);
  }
  return starts;
}

/** Gives every touched line a bullet, or takes them all away when every line has one. */
export function toggleBullets(runs: readonly RichRun[], from: number, to: number): RichRun[] {
  const text = runsText(runs);
  const lines = touchedLines(text, Math.min(from, to), Math.max(from, to));
  const without = lines.filter((start) => !text.startsWith(BULLET, start));
  const removes = without.length === 0;
  const changed = new Set(removes ? lines : without);
  if (!text) return [{ text: BULLET }];

  const result: RichRun[] = [];
  let position = 0;
  for (const run of runs) {
    let own = '';
    for (const character of run.text.split('')) {
      const isBullet = removes && (changed.has(position) || (changed.has(position - 1) && text[position - 1] === '•'));
      if (!removes && changed.has(position)) own += BULLET;
      if (!isBullet) own += character;
      position++;
    }
    result.push({ ...run, text: own });
  }
  return mergeRuns(result);
}
