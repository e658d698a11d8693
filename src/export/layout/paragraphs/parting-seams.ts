/** Which seams between close texts part two cells. A list looks the same, with its bullets or numbers in a narrow column. */

import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { CLAUSE_NUMBER, LIST_MARKER_PATTERN } from '../../../pdf/text/paragraphs.ts';
import type { RulingLine } from '../../../pdf/text/tables/rulings.ts';

const LONGEST_MARKER = 8;

const isMarker = (text: string) =>
  text.length <= LONGEST_MARKER && (LIST_MARKER_PATTERN.test(`${text} `) || CLAUSE_NUMBER.test(text));

/** Dots that lead to a number belong to the text before them. */
const isText = (text: string) => /[\p{L}\p{N}]/u.test(text);

/** "1.489,38 EUR", "12.05.2026" and "2,5 Std." */
const VALUE = /^[^\p{L}\p{N}]{0,3}\d[\d.,:/\s]*(?:[^\p{N}\s]{1,5})?$/u;

/** In points: names of columns stand above their values. */
const NEARBY = { across: 8, along: 60 };

/** Running text can have gaps above each other by chance: only beside values does a seam part two cells. */
export function partingSeams(
  seams: readonly RulingLine[],
  items: readonly Pick<PageTextItem, 'str' | 'transform' | 'width'>[],
): RulingLine[] {
  const middleOf = ({ transform, width }: (typeof items)[number]) => transform[4] + width / 2;
  const found = seams.flatMap((seam) => {
    const { at, from, to } = seam;
    const row = items.filter(({ str, transform: [, , , , , y] }) => str.trim() && y >= from && y <= to);
    const sorted = row.sort((a, b) => middleOf(a) - middleOf(b));
    const next = sorted.findIndex((item) => middleOf(item) > at);
    if (next < 1) return [];
    const sides = [sorted[next - 1], sorted[next]].map(({ str }) => str.trim());
    const isListed = next === 1 && isMarker(sides[0]);
    if (isListed || !sides.every(isText)) return [];
    return { seam, hasValue: sides.some((text) => VALUE.test(text)) };
  });
  const besideValues = found.flatMap(({ seam, hasValue }) => (hasValue ? seam : []));
  const isNear = (a: RulingLine, b: RulingLine) =>
    Math.abs(a.at - b.at) < NEARBY.across && Math.abs(a.from - b.from) < NEARBY.along;
  return found.flatMap(({ seam }) => (besideValues.some((other) => isNear(seam, other)) ? seam : []));
}
