/** Finds a place for a further line in the blank space above a text as well as below it. */

import type { OldParagraph } from '../reading/old-paragraph.ts';
import { ASCENT, DESCENT } from '../reading/surroundings.ts';
import type { PlacedLine } from './placed-line.ts';

/** Shares of the text size: the least between two baselines, and between the text and its neighbours. */
const LEAST_PITCH = 1.02;
const LEAST_GAP = 0.25;
/** What is left between paragraphs where there is enough. */
const USUAL_GAP = 0.6;
/** As a share of the gap between lines, so that paragraphs stay apart. */
const OUTER_GAP = 2;

/**
 * The lines as far apart as the blank space allows, at most by `pitch`, and raised no more than
 * they have to be and by less than a line.
 * `undefined` where there is no room, or where text beside the old lines would no longer stand on their height.
 */
export function spreadLines(
  { lines: old, around }: OldParagraph,
  lines: readonly PlacedLine[],
  pitch: number,
): PlacedLine[] | undefined {
  const [{ size, y: top }, bottom] = [old[0], old[old.length - 1].y];
  const letters = lines.flatMap((line) => line.letters);
  if (letters.some(({ letter }) => letter.size > size + 1)) return undefined;
  const left = Math.min(...letters.map(({ x }) => x), ...old.map((line) => line.left));
  const right = Math.max(...letters.map(({ x, width }) => x + width), ...old.map((line) => line.right));
  const isBeside = around.texts.some(({ y }) => y > bottom - 0.5 * size && y < top + 0.5 * size);
  if (isBeside) return undefined;

  const edges = [...around.texts, ...around.frames]
    .filter(({ x1, x2 }) => x1 < right && x2 > left)
    .flatMap(({ y1, y2 }) => [y1, y2]);
  const above = Math.min(around.page.y2 - size, ...edges.filter((edge) => edge > top + 0.3 * size));
  const below = Math.max(around.page.y1 + size, ...edges.filter((edge) => edge < bottom));
  const height = (ASCENT + DESCENT) * size;
  const between = (above - below - lines.length * height) / (lines.length - 1 + 2 * OUTER_GAP);
  const step = Math.min(pitch, Math.max(LEAST_PITCH * size, height + between));
  const gap = Math.min(USUAL_GAP * size, (above - below - height - (lines.length - 1) * step) / 2);
  if (gap < LEAST_GAP * size) return undefined;

  const first = Math.max(top, below + gap + DESCENT * size + (lines.length - 1) * step);
  if (first > top + pitch) return undefined;
  const atHeight = (placed: PlacedLine['letters'], y: number) => placed.map((letter) => ({ ...letter, y }));
  return lines.map((line, index) => {
    const y = first - index * step;
    return { ...line, letters: atHeight(line.letters, y), trailing: atHeight(line.trailing, y) };
  });
}
