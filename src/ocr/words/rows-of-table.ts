/**
 * Between columns that stand far apart the engine sees the gap of two columns of text, and reads one after the other: first
 * all names, then all amounts. Figures beside lines of another block are put back into their rows.
 */

import { groupBy } from '../../formats/group-by.ts';
import { namesOfTimes } from '../figures/doses.ts';
import { isBeside } from './letter-rows.ts';
import type { RecognizedLine } from './words.ts';

/** An amount or a date, a number with its sign, and a word that is too long for a unit. */
const [WITH_MARK, NUMBER, WORD] = [/\d[.,]\d\d(?!\d)/, /^[^\p{L}\d]*\d[^\p{L}]*$/u, /\p{L}{5}/u];
const FEWEST_FIGURES = 3;
/** Of the lines of a column: those that are figures, and those that have a neighbour. */
const LEAST_SHARE = 0.6;

/** The telephone numbers at the foot of a letter are none. */
function isFigure({ words }: RecognizedLine): boolean {
  const texts = words.map(({ text }) => text.trim()).filter(Boolean);
  const isAlone = texts.length > 0 && texts.length < 3 && NUMBER.test(texts[0]);
  return (isAlone || texts.some((text) => WITH_MARK.test(text))) && !texts.some((text) => WORD.test(text));
}

/** What the engine takes a box to tick for, such as "[]", "DH]" and "X]". */
const BOX = /^\p{Lu}{0,2}[[\]|]\p{Lu}{0,2}\]?$/u;
const isBox = ({ text }: RecognizedLine['words'][number]) => BOX.test(text.trim());

/** From the names of their columns on, a list of medicines is a table to its last column, whatever is free in it. */
function findDoses(lines: readonly RecognizedLine[]): (block: readonly RecognizedLine[]) => boolean {
  const names = namesOfTimes(lines.flatMap(({ words }) => words));
  const [left, top] = [Math.min(...names.map(({ x0 }) => x0)), Math.min(...names.map(({ y0 }) => y0))];
  return (block) => block.every(({ bbox: { x0, y0, y1 } }) => x0 > left - (y1 - y0) && y1 > top);
}

const isMostly = (some: readonly unknown[], all: readonly unknown[]) => some.length >= LEAST_SHARE * all.length;

/** Gives the same lines in the order in which they are read. */
export function inRowsOfTable(lines: readonly RecognizedLine[]): RecognizedLine[] {
  const ordered = [...lines];
  const gapBefore = (line: RecognizedLine, other: RecognizedLine) => line.bbox.x0 - other.bbox.x1;
  const nearest = (line: RecognizedLine, gapTo: (other: RecognizedLine) => number) =>
    lines
      .filter((other) => other.block !== line.block && gapTo(other) >= 0 && isBeside(other.bbox, line.bbox))
      .sort((one, other) => gapTo(one) - gapTo(other))[0];
  const leftOf = (block: readonly RecognizedLine[]) => Math.min(...block.map(({ bbox }) => bbox.x0));
  const blocks = [...groupBy(lines, ({ block }) => block).values()];
  const isOfDoses = findDoses(lines);
  for (const block of blocks.sort((one, other) => leftOf(one) - leftOf(other))) {
    const figures = block.filter(isFigure);
    const onLeft = block.map((line) => nearest(line, (other) => gapBefore(line, other)));
    // The last choice of a row may stand apart from the others.
    const isChoice = block.length === 1 && block[0].words.slice(0, 1).some(isBox) && onLeft[0]?.words.some(isBox);
    if (!isChoice && !isOfDoses(block) && (figures.length < FEWEST_FIGURES || !isMostly(figures, block))) continue;
    const onRight = block.map((line) => nearest(line, (other) => gapBefore(other, line)));
    const isBehind = isMostly(onLeft.filter(Boolean), block);
    if (!isBehind && !isMostly(onRight.filter(Boolean), block)) continue;
    for (const [index, line] of block.entries()) {
      const neighbour = isBehind ? onLeft[index] : onRight[index];
      // Without one, it stays with the line above it.
      const place = neighbour ?? block[index - 1];
      if (!place) continue;
      ordered.splice(ordered.indexOf(line), 1);
      ordered.splice(ordered.indexOf(place) + Number(isBehind || !neighbour), 0, line);
    }
  }
  return ordered;
}
