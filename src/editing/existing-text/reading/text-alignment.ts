/** How lines are aligned, as what stands around them shows. */

import { median } from '../../../formats/arithmetic.ts';
import type { Box } from '../../../pdf/geometry/rect.ts';
import type { BoxAlignment } from '../../rich-text/editor-keys.ts';
import { isBlank, type OldLine } from './line-letters.ts';
import {
  ASCENT,
  DESCENT,
  type Extent,
  freeRoom,
  hasNeighbours,
  type Stretch,
  type Surroundings,
} from './surroundings.ts';

/** Shares of the text size. */
const SAME_EDGE = 0.08;
const SAME_MIDDLE = 0.2;

/** Dots that lead to a page number, or underscores to write on. */
export const LEADER = /_{4,}|\.{5,}|…{2,}|(?:\. ){4,}/;

export const AMOUNT =
  /^[-+−]?\s?(?:[€$£]|EUR|CHF)?\s?[-−]?\d[\d.,' ]*(?:[.,]\d\d\s?(?:[€$£%]|EUR|CHF)?|\s?(?:[€%]|EUR|CHF))$/;

export function findAlignment(around: Surroundings, lines: readonly OldLine[]): BoxAlignment {
  return lines.length > 1 ? alignmentOfLines(around, lines) : alignmentOfLine(around, lines[0]);
}

export const blanksOf = ({ letters }: OldLine) => letters.filter(isBlank).map(({ width }) => width);

/** Careful typesetting lets these hang out of the column a little. */
const HANGING = /[-\u2010.,;:]$/;
const HANG = 0.35;

/** Without words that are too long for their column and run past it. */
function withinEdge(lines: readonly OldLine[]): readonly OldLine[] {
  const hasWords = (line: OldLine) => blanksOf(line).length > 0;
  const edge = Math.max(...lines.filter(hasWords).map(({ right }) => right));
  const atEdge = lines.filter((line) => hasWords(line) && edge - line.right < 0.03 * line.size);
  return atEdge.length > 2 ? lines.filter((line) => hasWords(line) || line.right < edge) : lines;
}

/** Where lines end that are all set to one width. */
export function evenEdge(all: readonly OldLine[]): number {
  const lines = withinEdge(all);
  const widest = Math.max(...lines.map(({ right }) => right));
  const plain = lines.filter(({ anchor }) => !HANGING.test(anchor.text)).map(({ right }) => right);
  const edge = Math.max(...plain);
  const isShared = plain.filter((right) => edge - right < 0.03 * lines[0].size).length > 1;
  return isShared && widest - edge < HANG * lines[0].size ? edge : widest;
}

/** What a table repeats in several rows ends at one edge in any alignment. */
function otherTexts(texts: readonly Stretch[], lines: readonly OldLine[]): Stretch[] {
  const known = new Set(lines.map(({ anchor }) => anchor.text.trim()));
  return texts.filter(({ text }) => !known.has(text.trim()) && known.add(text.trim()));
}

function alignmentOfLines({ texts, page }: Surroundings, lines: readonly OldLine[]): BoxAlignment {
  const { size } = lines[0];
  const spread = (values: number[]) => Math.max(...values) - Math.min(...values);
  const isRagged = spread(lines.map(({ left }) => left)) > 0.1 * size;
  const offCentre = spread(lines.map(({ left, right }) => (left + right) / 2));
  const areBothRagged = [lines.map(({ left }) => left), lines.map(({ right }) => right)].every(
    (edges) => spread(edges) > 0.8 * size,
  );
  // Typed text is centred with blanks, and so only nearly.
  if (isRagged && offCentre < (areBothRagged ? 0.3 : SAME_EDGE) * size) return 'center';
  const edge = evenEdge(lines);
  const isFull = ({ anchor, right }: OldLine) =>
    Math.abs(edge - right) < 0.15 * size || (HANGING.test(anchor.text) && right > edge && right - edge < HANG * size);
  const full = lines.slice(0, -1).filter((line) => isFull(line) && blanksOf(line).length > 1);
  const blanks = lines.map(blanksOf).filter((widths) => widths.length > 0);
  const differ = (usual: (widths: number[]) => number) => spread(blanks.map(usual)) > 0.012 * size;
  // A single blank may be narrowed by kerning or widened by a tab.
  const areStretched = differ((widths) => Math.min(...widths)) && differ((widths) => median(widths) ?? 0);
  // A justified paragraph that goes on in the next column or on the next page has no short last line.
  const isIndented =
    spread(lines.slice(1).map(({ left }) => left)) < 0.1 * size &&
    lines[0].left > lines[1].left &&
    (lines.length > 2 || areStretched);
  const endsAtEdge = edge - lines[lines.length - 1].right < SAME_EDGE * size;
  if (isRagged && !isIndented && endsAtEdge && spread(lines.map(({ right }) => right)) < SAME_EDGE * size) {
    if (lines.every(({ left, right }) => right - left < 18 * size)) return 'right';
  }
  // Long words leave lines of one or two, which say nothing.
  const telling = lines.slice(0, -1).filter((line) => blanksOf(line).length > 1 || line.right < edge - 0.15 * size);
  if (full.length === 0 || full.length < 0.6 * telling.length) return 'left';
  const fellows = otherTexts(
    texts.filter(({ x1, x2 }) => Math.abs(x2 - edge) < 0.03 * size && x2 - x1 > 12 * size),
    lines,
  );
  // Justified lines stretch their blanks each in its own way, or their letters where typesetting is careful. Lines of a
  // typewriter share their ends by chance.
  const stretched = full.map((line) => median(blanksOf(line)) ?? 0);
  const shown = lines.flatMap(({ letters }) => letters.filter((letter) => !isBlank(letter)));
  const isTyped = spread(shown.map(({ width }) => width)) < 0.1 * size;
  const isExact = spread(full.map(({ right }) => Math.min(right, edge))) < 0.03 * size;
  const areLettersStretched = !isTyped && isExact && (full.length > 2 || fellows.length > 1);
  if (full.length > 1 && spread(stretched) < 0.004 * size && !areLettersStretched) return 'left';
  // One full line may end at the edge by chance: its blanks, its neighbours or the page's margins have to agree.
  const [leftMargin, rightMargin] = [Math.min(...texts.map(({ x1 }) => x1), lines[1].left) - page.x1, page.x2 - edge];
  const endsAtMargin = !isTyped && full.length > 0 && Math.abs(leftMargin - rightMargin) < 0.03 * size;
  return areStretched || endsAtMargin || full.length > 2 || fellows.length > 1 ? 'justify' : 'left';
}

/** Text goes before it, and the lines above and below run through where it begins. */
function isRestOfLine({ texts }: Surroundings, { left, y, size }: OldLine): boolean {
  const isBefore = (text: Stretch) => Math.abs(text.y - y) < 0.3 * size && text.x2 < left && text.x2 > left - 3 * size;
  const runsThrough = (text: Stretch) =>
    Math.abs(text.y - y) < 3 * size && text.x1 < left - size && text.x2 > left + 2 * size;
  return texts.some(isBefore) && texts.some(runsThrough);
}

/** Whether the line is the number of the text behind it, as in a list or a table of contents. */
function numbers({ texts }: Surroundings, { left, right, y, size }: OldLine): boolean {
  const row = texts.filter((text) => Math.abs(text.y - y) < 0.3 * size);
  return row.every(({ x1 }) => x1 > left) && row.some(({ x1, text }) => x1 < right + 3 * size && /\p{L}/u.test(text));
}

/** The room on both sides of text in a cell or another box; `undefined` where there is none around it. */
function roomInBox(around: Surroundings, { left, right, y, size }: Extent): [number, number] | undefined {
  const [from, to] = freeRoom({ ...around, texts: [] }, { left, right, y, size });
  const isBoxed = from > around.page.x1 + 1.1 * size && to < around.page.x2 - 1.1 * size;
  return isBoxed ? [left - from, to - right] : undefined;
}

/** In text sizes: no cell has as much room before text that begins at its left edge. */
const FAR_FROM_SIDES = 1.5;

/** One cell may look centred by chance, but not together with most others of its row. */
function isCentredInBox(around: Surroundings, { left, right, y, size }: OldLine): boolean {
  const isEven = ([before, behind]: [number, number]) => Math.abs(before - behind) < 0.25 * size;
  const room = roomInBox(around, { left, right, y, size });
  if (!room || !isEven(room)) return false;
  // A column is as wide as its longest text, which so has the same room on both sides.
  const fellows = around.texts.filter(
    (text) => Math.abs(text.x1 - left) < 0.04 * size && Math.abs(text.x2 - right) > 0.1 * size,
  );
  const isNear = (text: Stretch) => Math.abs(text.y - y) < 3 * size;
  const isInColumn = ({ x1, x2, y }: Stretch) => {
    const beside = roomInBox(around, { left: x1, right: x2, y, size });
    return beside && Math.abs(x1 - beside[0] - left + room[0]) < 1 && Math.abs(x2 + beside[1] - right - room[1]) < 1;
  };
  if (fellows.some((text) => (isNear(text) && right - text.x2 > 0.5 * size) || isInColumn(text))) return false;
  const row = around.texts
    .filter((text) => Math.abs(text.y - y) < 0.3 * size)
    .flatMap(({ x1, x2, y }) => {
      const beside = roomInBox(around, { left: x1, right: x2, y, size });
      return beside ? [isEven(beside)] : [];
    });
  if (row.filter(Boolean).length >= row.length / 2) return true;
  // An answer beside a label that begins at its cell's left edge: far from both sides of a cell that it has to itself.
  const isInBox = ({ x1, x2, y: other }: Stretch) =>
    Math.abs(other - y) < 0.3 * size && x1 < right + room[1] && x2 > left - room[0];
  const isApart = room[0] > FAR_FROM_SIDES * size && !around.texts.some(isInBox);
  if (isApart && row.length > 0 && !fellows.some(isNear)) return true;
  // A label on a ground of its own; a cell may be just as wide as its column's longest text.
  return room[0] < 1.5 * size && around.texts.every(({ x1 }) => Math.abs(x1 - left) > 0.3 * size);
}

/** Text begins at its left edge where nothing stands further left, or where prose shares its indent with other text. */
function isSetFromLeft({ texts }: Surroundings, { left, right, y, size }: OldLine, isProse: boolean): boolean {
  const isOutermost = texts.every(({ x1 }) => x1 > left - 0.3 * size) && texts.some(({ x2 }) => x2 > right + 2 * size);
  const sharesIndent = (text: Stretch) =>
    Math.abs(text.x1 - left) < 0.04 * size && Math.abs(text.x2 - right) > size && Math.abs(text.y - y) > size / 2;
  return isOutermost || (isProse && texts.some(sharesIndent));
}

/** Alone on its height, in the middle of the page's text or exactly above or below the middle of a shorter line. */
function isCentredInText(around: Surroundings, { left, right, y, size }: OldLine): boolean {
  const { texts } = around;
  const isMiddleOf = (x1: number, x2: number) => Math.abs(x1 + x2 - left - right) < SAME_EDGE * size;
  const isNext = (text: Stretch) =>
    Math.abs(text.y - y) < 1.75 * size && Math.abs(text.y2 - text.y1 - (ASCENT + DESCENT) * size) < 0.1 * size;
  // A page's number stands below the middle of any full line.
  const isCentredToo = (text: Stretch) =>
    isNext(text) && text.x2 - text.x1 > 6 * size && Math.abs(text.x1 - left) > 2 * size && isMiddleOf(text.x1, text.x2);
  if (hasNeighbours(around, { y, size })) return false;
  if (texts.some(isCentredToo)) return true;
  const [from, to] = [Math.min(...texts.map(({ x1 }) => x1)), Math.max(...texts.map(({ x2 }) => x2))];
  return left - from > size && isMiddleOf(from, to) && texts.every(({ x1 }) => Math.abs(x1 - left) > 0.02 * size);
}

/** Whether a box to tick stands before the line. */
const followsBox = ({ frames }: Surroundings, { left, y, size }: OldLine) =>
  frames.some(
    ({ x1, x2, y1, y2 }) =>
      x2 < left &&
      x2 > left - 2 * size &&
      y1 < y + 0.3 * size &&
      y2 > y + 0.3 * size &&
      y2 - y1 < 1.7 * size &&
      Math.abs(x2 - x1 - y2 + y1) < 0.2 * size,
  );

function alignmentOfLine(around: Surroundings, line: OldLine): BoxAlignment {
  const { left, right, y, size, anchor } = line;
  const isSame = (a: number, b: number) => Math.abs(a - b) < Math.max(0.3, SAME_EDGE * size);
  if (followsBox(around, line)) return 'left';
  if (isCentredInBox(around, line) || isCentredInText(around, line)) return 'center';
  const column = around.texts.filter((text) => text.x1 < right && text.x2 > left && Math.abs(text.y - y) > size / 2);
  const near = column.sort((a, b) => Math.abs(a.y - y) - Math.abs(b.y - y)).slice(0, 8);
  const isHead = near.filter(({ x1, x2 }) => isSame(x2, right) && !isSame(x1, left)).length > 1;
  const isRest = !isHead && !AMOUNT.test(anchor.text) && isRestOfLine(around, line);
  if (LEADER.test(anchor.text) || isRest) return 'left';
  const isProse = blanksOf(line).length > 3 && right - left > 14 * size;
  // Nothing this wide is set to the right: its left edge only differs by an indent or a word in the margin.
  const isWide = right - left > 25 * size;
  const fellows = near.filter((text) => isSame(text.x2, right) && (isWide || Math.abs(text.x1 - left) < 3 * size));
  if (isProse && otherTexts(fellows, [line]).length > 1) return 'justify';

  const [from, to] = freeRoom({ ...around, texts: [] }, line);
  const [before, behind] = [left - from, to - right];
  // The edge of all text on the page, like that of a letter's date: other text ends near it, or both margins are alike.
  const { page, texts } = around;
  const leftMargin = Math.min(...texts.map(({ x1 }) => x1)) - page.x1;
  const isAtMargin =
    !isWide &&
    before > 3 * behind &&
    texts.every(({ x2 }) => x2 < right + 0.3 * size) &&
    (texts.some(({ x2 }) => x2 > right - 2 * size) || Math.abs(page.x2 - right - leftMargin) < 0.3 * size);
  // Cells of a table further down have their middle there by chance.
  const isDate = isAtMargin && !hasNeighbours(around, line);
  const isCell = (text: Stretch) => texts.some((other) => other !== text && Math.abs(other.y - text.y) < 1);

  const votes = { left: 0, right: 0, center: 0 };
  for (const text of near) {
    const { x1, x2, y: other } = text;
    const weight = 1 / (1 + Math.abs(other - y) / (4 * size));
    if (isSame(x1, left) !== isSame(x2, right)) votes[isSame(x1, left) ? 'left' : 'right'] += weight;
    // Long lines that differ little have nearly the same middle anyhow.
    else if (
      Math.abs(x1 - left) > (right - left > 8 * size ? 0.75 * size : SAME_EDGE * size) &&
      Math.abs(x1 + x2 - left - right) < 2 * SAME_MIDDLE * size &&
      !(isDate && isCell(text))
    )
      votes.center += weight;
  }
  // A rule below a head or above a foot ends where its text does.
  const isRule = ({ x1, x2, y1, y2 }: Box) => y2 - y1 < 0.15 * size && x2 - x1 > 1.5 * (right - left);
  for (const { x1, x2 } of around.frames.filter((frame) => isRule(frame) && Math.abs(frame.y1 - y) < 1.5 * size))
    if (isSame(x1, left) !== isSame(x2, right)) votes[isSame(x1, left) ? 'left' : 'right'] += 0.3;
  const isFromLeft = isSetFromLeft(around, line, isProse);
  if (isFromLeft) votes.right = 0;
  // Of many lines some have their middle there by chance.
  if (isFromLeft || votes.left > 0.4) votes.center = 0;
  const [best] = (['left', 'right', 'center'] as const).toSorted((a, b) => votes[b] - votes[a]);
  if (votes[best] > 0) return best;

  const hasFellow = near.some(({ x1 }) => Math.abs(x1 - left) < 3 * size);
  if (!hasFellow && !isFromLeft && before > size && Math.abs(before - behind) < 0.25 * size) return 'center';
  // Figures of one length in a column: their edges say nothing, but sums are added up from the right.
  const isFigure = (text: string) => /^[-+−]?\d{1,3}(?:\.?\d{3})*$/.test(text.trim());
  const isInColumn = isFigure(anchor.text) && near.some((text) => isFigure(text.text) && isSame(text.x1, left));
  if (isInColumn && !numbers(around, line)) return 'right';
  // The two ends of a head or a foot stand equally far from the sides of the page.
  const isOtherEnd = (text: Stretch) =>
    Math.abs(text.y - y) < 0.1 * size && text.x2 < left && Math.abs(text.x1 - page.x1 - page.x2 + right) < 0.3 * size;
  const isEndOfFoot = before > 3 * behind && texts.some(isOtherEnd);
  return isAtMargin || isEndOfFoot || AMOUNT.test(anchor.text) ? 'right' : 'left';
}
