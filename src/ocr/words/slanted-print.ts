/** Print that runs slantwise over a sheet, such as a stamp. The engine reads little of it, and of the text that it covers. */

import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { PixelBox } from './words.ts';

const FEWEST_LETTERS = 5;
/** Of a letter's height: how far away the next one stands, above or below, and how much smaller it may be. */
const [GAP, STEP, SMALLER] = [0.8, 0.6, 0.5];
/** How much a line rises over its length, and of a letter's height over all of it: curved sheets do less. */
const [LEAST_SLOPE, LEAST_RISE] = [0.08, 0.9];
/** Of a letter's height: how even feet or heads are, and how many of them. */
const [EVEN, ALIKE] = [0.15, 0.7];

const heightOf = ({ y1, y2 }: InkPiece) => y2 - y1;
const middleOf = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

/** Each letter follows the one before it, which may stand a little higher or lower. */
function chainsOf(letters: readonly InkPiece[]): InkPiece[][] {
  const chains: InkPiece[][] = [];
  for (const letter of [...letters].sort((a, b) => a.x1 - b.x1)) {
    const chain = chains.find((other) => {
      const last = other[other.length - 1];
      const size = Math.max(heightOf(last), heightOf(letter));
      return (
        letter.x1 - last.x2 < GAP * size &&
        letter.x1 > last.x1 &&
        Math.abs(letter.y1 + letter.y2 - last.y1 - last.y2) < 2 * STEP * size &&
        Math.min(heightOf(last), heightOf(letter)) > SMALLER * size
      );
    });
    if (chain) chain.push(letter);
    else chains.push([letter]);
  }
  return chains.filter(({ length }) => length >= FEWEST_LETTERS);
}

function isSlanted(chain: readonly InkPiece[]): boolean {
  const size = middleOf(chain.map(heightOf));
  const half = chain.length >> 1;
  const edges = [({ y1 }: InkPiece) => y1, ({ y2 }: InkPiece) => y2, ({ y1, y2 }: InkPiece) => (y1 + y2) / 2];
  const slopes = edges.map((levelOf) =>
    middleOf(
      chain
        .slice(half)
        .map((letter, index) => (levelOf(letter) - levelOf(chain[index])) / (letter.x1 - chain[index].x1)),
    ),
  );
  // In a level word, high letters may stand at one end only, but feet stay on the line.
  if (new Set(slopes.map(Math.sign)).size > 1 || slopes.some((slope) => Math.abs(slope) < LEAST_SLOPE / 2))
    return false;
  return edges.some((levelOf, edge) => {
    const slope = slopes[edge];
    const rise = Math.abs(slope) * (chain[chain.length - 1].x1 - chain[0].x1);
    if (Math.abs(slope) < LEAST_SLOPE || rise < LEAST_RISE * size) return false;
    const levels = chain.map((letter) => levelOf(letter) - (slope * (letter.x1 + letter.x2)) / 2);
    const level = middleOf([...levels]);
    return levels.filter((at) => Math.abs(at - level) < EVEN * size + 1).length >= ALIKE * chain.length;
  });
}

/** The lines of it. `letters` are those of the picture. */
export function slantedPrint(letters: readonly InkPiece[]): PixelBox[] {
  return chainsOf(letters)
    .filter(isSlanted)
    .map((chain) => ({
      x0: chain[0].x1,
      x1: Math.max(...chain.map(({ x2 }) => x2)),
      y0: Math.min(...chain.map(({ y1 }) => y1)),
      y1: Math.max(...chain.map(({ y2 }) => y2)),
    }));
}
