/** Boxes to tick that stand behind their words: "ja ☐ nein ☐". Which way a row is meant shows only as a whole. */

import type { Box, Rect } from '../../pdf/geometry/rect.ts';
import { cleanLabel, type LabelSpan } from './field-labels.ts';
import { joinNames } from './joined-text.ts';
import { boxArea, boxContains, isCheckCell, smallest } from './word-boxes.ts';

/** In points: words further away from a box belong to something else. */
const [FARTHEST_BEFORE, FARTHEST_BEHIND] = [160, 40];
/** Of a line's height: how much nearer to one box than to the other words are that clearly belong to it. */
const CLEARLY_NEARER = 0.5;
/** Of a line's height: boxes of one list stand this close below each other. */
const NEXT_ROW = 2.5;

const YES_OR_NO = /(?:^|[:?] ?|\p{L} )(?:ja|nein|yes|no)$/iu;
/** "Anrede: Frau": a question, then the first answer. */
const QUESTION_AND_ANSWER = /^(.*[:?]) (.+)$/;

export interface AnswerBefore {
  /** With its question, where that stands in the same words. */
  answer: string;
  span: LabelSpan;
}

interface Row {
  ticks: Rect[];
  /** One more than there are boxes: the words before each, and those behind the last. */
  words: LabelSpan[][];
  /** A place for an entry follows. */
  isBeforePlace: boolean;
}

const middleOf = ([, y1, , y2]: Rect) => (y1 + y2) / 2;
const heightOf = ({ rect: [, y1, , y2] }: LabelSpan) => y2 - y1;
const rawText = (span: LabelSpan | undefined) => (span?.ending ?? span?.text ?? '').trim();

/** What stands in one line, and in one cell of a table, up to the next place for an entry. */
function rowsOf(
  labels: readonly LabelSpan[],
  ticks: readonly Rect[],
  places: readonly Rect[],
  cells: readonly Box[],
): Row[] {
  const cellOf = (rect: Rect) =>
    smallest(
      cells.filter((cell) => !isCheckCell(cell) && boxContains(cell, (rect[0] + rect[2]) / 2, middleOf(rect))),
      boxArea,
    );
  const rows: Row[] = [];
  const left = new Set(ticks);
  for (const first of ticks) {
    if (!left.has(first)) continue;
    const cell = cellOf(first);
    const isInRow = (rect: Rect) =>
      Math.min(first[3], rect[3]) - Math.max(first[1], rect[1]) >
        0.4 * Math.min(first[3] - first[1], rect[3] - rect[1]) && cellOf(rect) === cell;
    const ofRow = ticks.filter((tick) => left.has(tick) && isInRow(tick));
    for (const tick of ofRow) left.delete(tick);
    const parts: { rect: Rect; tick?: Rect; label?: LabelSpan }[] = [
      ...ofRow.map((rect) => ({ rect, tick: rect })),
      ...labels.filter(({ rect }) => isInRow(rect)).map((label) => ({ rect: label.rect, label })),
      ...places.filter(isInRow).map((rect) => ({ rect })),
    ].sort((a, b) => a.rect[0] - b.rect[0]);
    let row: Row = { ticks: [], words: [[]], isBeforePlace: false };
    for (const part of parts) {
      if (part.tick) {
        row.ticks.push(part.tick);
        row.words.push([]);
      } else if (part.label) row.words.at(-1)!.push(part.label);
      else {
        row.isBeforePlace = true;
        rows.push(row);
        row = { ticks: [], words: [[]], isBeforePlace: false };
      }
    }
    rows.push(row);
  }
  return rows.filter(({ ticks }) => ticks.length > 0);
}

/** The words right before a box, and those behind the last one. */
function endsOf({ ticks, words, isBeforePlace }: Row) {
  const first = words[0].at(-1);
  const [last] = words[ticks.length];
  const end = ticks[ticks.length - 1][2];
  const before = first && ticks[0][0] - first.rect[2] < FARTHEST_BEFORE ? first : undefined;
  const behind = last && last.rect[0] - end < FARTHEST_BEHIND ? last : undefined;
  const isTaken =
    isBeforePlace && behind !== undefined && /:$/.test(rawText(behind)) && !/^(ja|nein)\b|,/i.test(behind.text);
  return { before, behind: isTaken || /^\(/.test(rawText(behind)) ? undefined : behind, isTaken };
}

/** For words between two boxes: above 0 when all belong to the box behind them, below 0 when to that before them. */
function innerSide({ ticks, words }: Row): number {
  const sides = words.slice(1, -1).map((between, index) => {
    if (between.length === 0) return 0;
    const toLast = between[0].rect[0] - ticks[index][2];
    const toNext = ticks[index + 1][0] - between.at(-1)!.rect[2];
    const difference = toLast - toNext;
    return Math.abs(difference) > CLEARLY_NEARER * heightOf(between[0]) ? Math.sign(difference) : 0;
  });
  return sides.length > 0 && sides.every((side) => side === sides[0]) ? sides[0] : 0;
}

/** Undefined where the words of a lone box may be a sentence that only ends with a square. */
function standBehindWords(row: Row): boolean | undefined {
  const { before, behind, isTaken } = endsOf(row);
  const text = rawText(before);
  if (!before || row.words.slice(1, -1).some((between) => between.length === 0)) return false;
  if (row.ticks.length === 1) {
    if (behind) return /(^|[:?] ?)(ja|nein|yes|no)$/i.test(text) && !YES_OR_NO.test(behind.text);
    return /[:?]( \p{L}+)?$/u.test(text) || YES_OR_NO.test(text) || undefined;
  }
  if (!/[\p{L}\d)]$/u.test(text)) return false;
  if (!behind && !isTaken) return true;
  const side = innerSide(row);
  if (side !== 0) return side > 0;
  return !behind || YES_OR_NO.test(text) || /[:?] \p{L}+$/u.test(text);
}

function answersOf({ ticks, words }: Row): Map<Rect, AnswerBefore> {
  const spans = ticks.map((_, index) => words[index].at(-1)!);
  const areWords = spans.length > 1 && spans.slice(1).every((span) => !rawText(span).includes(' '));
  let question = '';
  return new Map(
    spans.map((span, index) => {
      const text = rawText(span);
      const parted = QUESTION_AND_ANSWER.exec(text) ?? (index === 0 && areWords ? /^(.+) (\S+)$/.exec(text) : null);
      if (parted) question = cleanLabel(parted[1]);
      const answer = cleanLabel(parted?.[2] ?? text);
      return [ticks[index], { answer: question ? joinNames(question, answer) : answer, span }];
    }),
  );
}

/** What the boxes that stand behind their words are called. `others` are places for entries of other kinds. */
export function findAnswersBefore(
  labels: readonly LabelSpan[],
  boxes: readonly { rect: Rect; isLoose?: boolean }[],
  others: readonly { rect: Rect }[],
  cells: readonly Box[],
): Map<Rect, AnswerBefore> {
  const isOver = (a: Rect, b: Rect) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3];
  const ticks = boxes.map(({ rect }) => rect);
  const single = ticks.filter((tick, index) => !ticks.slice(0, index).some((other) => isOver(other, tick)));
  const rects = others.map(({ rect }) => rect);
  const loose = new Set(boxes.filter(({ isLoose }) => isLoose).map(({ rect }) => rect));
  const rows = rowsOf(labels, single, rects, cells).map((row) => ({ row, isBehind: standBehindWords(row) }));
  const open = rows.filter(({ isBehind }) => isBehind !== false).map(({ row }) => row);
  /** Several in a row or a list are no squares at the end of a proof. */
  const hasTwin = (row: Row) => {
    const [tick] = row.ticks;
    return open.some(
      (other) => other !== row && Math.abs(middleOf(other.ticks[0]) - middleOf(tick)) < NEXT_ROW * (tick[3] - tick[1]),
    );
  };
  const isMeant = (row: Row) =>
    !row.ticks.some((tick) => loose.has(tick)) || (hasTwin(row) && !/[.!]$/.test(rawText(row.words[0].at(-1))));
  return new Map(rows.flatMap(({ row, isBehind }) => ((isBehind ?? isMeant(row)) ? [...answersOf(row)] : [])));
}
