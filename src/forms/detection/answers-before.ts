/** Boxes to tick that stand behind their words: "ja ☐ nein ☐". Which way a row is meant shows only as a whole. */

import type { Rect } from '../../pdf/geometry/rect.ts';
import { cleanLabel, type LabelSpan } from './field-labels.ts';
import { joinNames } from './joined-text.ts';
import { middleOf, rawText, type TickName, type TickRow } from './tick-rows.ts';

/** In points: words further away from a box belong to something else. */
const [FARTHEST_BEFORE, FARTHEST_BEHIND] = [160, 40];
/** Of a line's height: how much nearer to one box than to the other words are that clearly belong to it. */
const CLEARLY_NEARER = 0.5;
/** Of a line's height: boxes of one list stand this close below each other. */
const NEXT_ROW = 4;

const YES_OR_NO = /(?:^|[:?] ?|\p{L} )(?:ja|nein|yes|no)$/iu;
/** Asks for an entry, also without a colon: "Frau ☐ Herr ☐ Vorname ____". */
const OWN_PLACE =
  /^(?:(?:familien|vor|nach)?name|titel|datum|geboren|stra(?:ß|ss)e|plz|ort|anschrift|beruf)(?!\p{L})/iu;
/** "Anrede: Frau": a question, then the first answer. */
const QUESTION_AND_ANSWER = /^(.*[:?]) (.+)$/;

const heightOf = ({ rect: [, y1, , y2] }: LabelSpan) => y2 - y1;

/** The words right before a box, and those behind the last one. */
function endsOf({ ticks, words, isBeforePlace }: TickRow) {
  const first = words[0].at(-1);
  const [last] = words[ticks.length];
  const end = ticks[ticks.length - 1][2];
  const before = first && ticks[0][0] - first.rect[2] < FARTHEST_BEFORE ? first : undefined;
  const behind = last && last.rect[0] - end < FARTHEST_BEHIND ? last : undefined;
  const isTaken =
    isBeforePlace &&
    behind !== undefined &&
    (OWN_PLACE.test(behind.text) || (/:$/.test(rawText(behind)) && !/^(ja|nein)\b|,/i.test(behind.text)));
  return { before, behind: isTaken || /^\(/.test(rawText(behind)) ? undefined : behind, isTaken };
}

/** For words between two boxes: above 0 when all belong to the box behind them, below 0 when to that before them. */
function innerSide({ ticks, words }: TickRow): number {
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
function standBehindWords(row: TickRow): boolean | undefined {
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

function answersOf({ ticks, words }: TickRow): Map<Rect, TickName> {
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

/** What the boxes that stand behind their words are called. Those in `loose` may as well be signs of a text. */
export function findAnswersBefore(tickRows: readonly TickRow[], loose: ReadonlySet<Rect>): Map<Rect, TickName> {
  const rows = tickRows.map((row) => ({ row, isBehind: standBehindWords(row) }));
  const open = rows.filter(({ isBehind }) => isBehind !== false).map(({ row }) => row);
  /** Several in a row or a list are no squares at the end of a proof. */
  const hasTwin = (row: TickRow) => {
    const [tick] = row.ticks;
    return open.some(
      (other) => other !== row && Math.abs(middleOf(other.ticks[0]) - middleOf(tick)) < NEXT_ROW * (tick[3] - tick[1]),
    );
  };
  const isMeant = (row: TickRow) =>
    !row.ticks.some((tick) => loose.has(tick)) || (hasTwin(row) && !/[.!]$/.test(rawText(row.words[0].at(-1))));
  return new Map(rows.flatMap(({ row, isBehind }) => ((isBehind ?? isMeant(row)) ? [...answersOf(row)] : [])));
}
