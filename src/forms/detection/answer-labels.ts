/** The labels of tick boxes. Words that several of them carry, and "ja" and "nein" always, get their question before them. */

import type { Rect } from '../../pdf/geometry/rect.ts';
import { findLabel, type LabelSpan, wholeLabel } from './field-labels.ts';
import { joinNames } from './joined-text.ts';
import type { TickName } from './tick-rows.ts';
import { smallest } from './word-boxes.ts';

/** In points: how far an answer stands behind its box, and a question above its answers. */
const [TO_ANSWER, TO_QUESTION] = [20, 30];

/** Without their question, a column "ja" that says "nein" tells nobody anything. */
const [YES, NO] = [/^(ja|yes)\P{L}*$/iu, /^(nein|no)\P{L}*$/iu];

/** "nein, wenn ja, seit ____" and "ja (bitte angeben)": the box stands for the first word. */
const FIRST_WORD = /^(ja|nein|yes|no)(?=\s*[,;:(–-])/iu;
/** "Ja, ich möchte den Newsletter" needs no question, and the "nein" below it has none either. */
const STATEMENT = /^(ja|nein|yes|no)\P{L}+(ich|wir|mein|unser|i|we|my|our)(\P{L}|e[nmrs]?\s)/iu;

const isBetween = (y: number, [, y1, , y2]: Rect) => y1 < y && y < y2;
const isOnRow = (a: Rect, b: Rect) => isBetween((a[1] + a[3]) / 2, b) || isBetween((b[1] + b[3]) / 2, a);

/** The box of the answer before, where they stand below each other. */
const tickAbove = (tick: Rect, ticks: readonly Rect[]) =>
  ticks.find(([x1, y1]) => Math.abs(x1 - tick[0]) < 3 && y1 >= tick[3] && y1 - tick[3] < TO_QUESTION);

/** The words left of the answers, else those above the first of them. */
function questionOf(questions: readonly LabelSpan[], tick: Rect, ticks: readonly Rect[]): LabelSpan | undefined {
  const beside = questions.filter(({ rect }) => isOnRow(rect, tick) && rect[2] <= tick[0] + 2);
  if (beside.length > 0) return smallest(beside, ({ rect }) => -rect[2]);
  const above = questions.filter(
    ({ rect }) => rect[1] >= tick[3] - 2 && rect[1] - tick[3] < TO_QUESTION && rect[0] <= tick[2],
  );
  const upper = above.length > 0 ? undefined : tickAbove(tick, ticks);
  return upper ? questionOf(questions, upper, ticks) : smallest(above, ({ rect }) => rect[1]);
}

/** `others` are all places for entries on the page, `before` the names that are known from whole rows. */
export function labelTicks(
  labels: readonly LabelSpan[],
  ticks: readonly Rect[],
  others: readonly Rect[],
  before: ReadonlyMap<Rect, TickName>,
): Map<Rect, string | undefined> {
  const besides = (tick: Rect) => others.filter((other) => other !== tick);
  const answerOf = (rect: Rect) => {
    const label = findLabel(labels, rect, { preferRight: true, others: besides(rect) });
    return (STATEMENT.test(label ?? '') ? null : FIRST_WORD.exec(label ?? ''))?.[0] ?? label;
  };
  const answers = new Map(ticks.map((tick) => [tick, before.get(tick)?.answer ?? answerOf(tick)]));
  const counts = new Map<string | undefined, number>();
  for (const answer of answers.values()) counts.set(answer, (counts.get(answer) ?? 0) + 1);
  const spansBefore = new Set([...before.values()].map(({ span }) => span));
  const isAnswer = (label: LabelSpan) =>
    spansBefore.has(label) ||
    ticks.some(
      (tick) => isOnRow(label.rect, tick) && label.rect[0] >= tick[2] - 2 && label.rect[0] - tick[2] < TO_ANSWER,
    );
  const questions = labels.filter((label) => /\p{L}{3}/u.test(label.text) && !isAnswer(label));
  /** A "nein" answers what the "ja" before it does, whatever stands between them: "ja, seit ____ Jahren". */
  const firstAnswer = (tick: Rect, answer: string) => {
    const before = ticks.filter((other) => isOnRow(other, tick) && other[2] <= tick[0]);
    const last = smallest(before, (other) => -other[2]);
    return last && NO.test(answer) && YES.test(answers.get(last) ?? '') ? last : tick;
  };
  /** "Telefon: ____" asks for a number, not for the "nein" in a later line. */
  const hasOwnPlace = ({ rect }: LabelSpan) =>
    others.some((other) => !ticks.includes(other) && isOnRow(rect, other) && Math.abs(other[0] - rect[2]) < TO_ANSWER);
  const answersItself = (tick: Rect) => {
    const above = tickAbove(tick, ticks);
    return !!above && STATEMENT.test(answers.get(above) ?? '');
  };
  const asked = [...answers].map(([tick, answer = '']) => ({ tick, answer, first: firstAnswer(tick, answer) }));
  for (const { tick, answer, first } of asked) {
    const isBare = YES.test(answer) || NO.test(answer);
    if (!answer || (counts.get(answer) === 1 && !isBare)) continue;
    const question = questionOf(questions, first, ticks);
    if (question && answersItself(first) && hasOwnPlace(question)) continue;
    if (question) answers.set(tick, joinNames(wholeLabel(labels, question, first, false, besides(first)), answer));
  }
  return answers;
}
