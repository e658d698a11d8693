/** Formulas of several levels, such as fractions and sums: read one after another, their pieces would mean nothing. */

import type { PageBlocks } from '../../pdf/text/page-blocks.ts';
import { type PlacedLine, placeLine, sharedWidth } from '../../pdf/text/placed-lines.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import type { JoinedRows } from './parted-blocks.ts';

const FUNCTIONS = /\b(?:sin|cos|tan|log|exp|lim|max|min|sup|inf|det|arg|mod)\b/g;
const RELATION = /[=<>≤≥≈≡∼∝∑∏∫√∞∈]/;
const isPiece = ({ text }: TextLine) => !/\p{L}{4}/u.test(text.normalize('NFKC').replace(FUNCTIONS, ''));

/** In text sizes: lines of a text are farther apart than the levels of a formula, and formulas than these. */
const [LEAST_LEVEL, LARGEST_LEVEL, LARGEST_GAP] = [0.1, 0.95, 1.6];

const distance = (above: PlacedLine, below: PlacedLine) =>
  (above.baseline - below.baseline) / Math.max(above.line.size, below.line.size);

/** Something stands at the height between two others, as "=" beside a fraction. The raised "2" of "m²" is smaller. */
const hasLevels = (group: readonly PlacedLine[]) =>
  group.some((top, at) =>
    group.slice(at + 2).some((bottom, between) => {
      const size = 0.9 * Math.min(top.line.size, bottom.line.size);
      const isBetween = (line: PlacedLine) =>
        line.line.size > size && distance(top, line) > LEAST_LEVEL && distance(line, bottom) > LEAST_LEVEL;
      return (
        sharedWidth(top, bottom) > 0 &&
        distance(top, bottom) < 2 * LARGEST_LEVEL &&
        group.slice(at + 1, at + 2 + between).some(isBetween)
      );
    }),
  );

/** `isInTable` tells what stands in cells. */
export function findFormulas(
  { stretches }: Pick<PageBlocks, 'stretches'>,
  isInTable: (line: TextLine) => boolean,
): JoinedRows[] {
  return stretches.flatMap(({ lines }) => {
    if (!lines.some(({ line }) => RELATION.test(line.text))) return [];
    const sorted = lines.map(({ line }) => placeLine(line)).sort((a, b) => b.baseline - a.baseline);
    const groups: PlacedLine[][] = [[]];
    for (const [index, line] of sorted.entries()) {
      if (!isPiece(line.line)) groups.push([]);
      else if (index > 0 && distance(sorted[index - 1], line) > LARGEST_GAP) groups.push([line]);
      else groups.at(-1)!.push(line);
    }
    return groups.flatMap((group) => {
      const words = sorted.filter(({ line }) => !isPiece(line));
      const isBesideWords = (piece: PlacedLine) =>
        words.some((other) => Math.abs(distance(other, piece)) < LARGEST_LEVEL);
      const isFormula =
        group.some(({ line }) => RELATION.test(line.text)) &&
        hasLevels(group) &&
        !group.some((piece) => isBesideWords(piece) || isInTable(piece.line));
      if (!isFormula) return [];
      return {
        isFormula,
        rows: group.map(({ baseline, line: { size } }) => ({ y: baseline, size })),
        left: Math.min(...group.map(({ left }) => left)),
        right: Math.max(...group.map(({ right }) => right)),
      };
    });
  });
}
