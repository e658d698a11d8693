/** Dots that lead to a page number, and underscores to write on, give way: what stands behind them keeps its place. */

import { LEADER } from '../reading/text-alignment.ts';
import type { SetLetter } from './set-letters.ts';

/** For a text of one line, which ended at `right`. A price behind its dots ends there again. */
export function withLeaderAdjusted(text: readonly SetLetter[], right: number): readonly SetLetter[] {
  const firstChange = text.findIndex(({ isKept, model: { offset } }, index) => {
    const before = index > 0 ? text[index - 1].model : undefined;
    const expected = before?.offset === undefined ? 0 : before.offset + before.text.length;
    return !isKept || (offset !== undefined && offset > expected && (!before || before.offset !== undefined));
  });
  const shown = text.map(({ text: letter, isKept }) => (isKept && letter.length === 1 ? letter : 'x')).join('');
  const leaders = [...shown.matchAll(new RegExp(LEADER, 'g'))].filter(({ index }) => index > 0);
  const next = leaders.find(({ index }) => index >= firstChange);
  const found = next ?? leaders.findLast(([dots]) => !dots.startsWith('_'));
  if (!found || firstChange < 0) return text;
  const step = found[0][1] === ' ' ? 2 : 1;
  const [start, end] = [found.index, found.index + found[0].length];
  const origin = next ? text[end - 1].model.x : right;
  const now = text.slice(0, next ? end - 1 : undefined).reduce((total, { width }) => total + width, 0);
  const pitch = text.slice(start, start + step).reduce((total, { width }) => total + width, 0);
  // The frame begins with the line, so a letter's old place is its distance from the start.
  const growth = now - origin;
  const dropped = Math.ceil(growth / pitch - 0.01);
  if (!(pitch > 0) || (dropped + 2) * step > end - start) return text;
  const unit = text.slice(start, start + step).map((letter) => ({ ...letter, isKept: false }));
  const added = Array.from({ length: Math.max(0, -dropped) }, () => unit).flat();
  const before = text[start - 1];
  const widened = { ...before, width: before.width + dropped * pitch - growth };
  return [...text.slice(0, start - 1), widened, ...added, ...text.slice(start + Math.max(0, dropped) * step)];
}
