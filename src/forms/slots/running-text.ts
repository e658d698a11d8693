/** Tells a sentence that ends with a colon, such as "Die Parteien vereinbaren:", from the label of a place to write on. */

import type { Box } from '../../pdf/geometry/rect.ts';
import { isRealWord, type WordBox } from '../detection/word-boxes.ts';

/** In text sizes: the words of one line stand closer together than this, also where they were recognised on a scan. */
const WIDEST_BLANK = 1.2;
export const LONGEST_LABEL = 40;
/** A line of a paragraph has this many letters. */
const SHORTEST_LINE = 45;
/** In text sizes: the lines of one paragraph, and what follows it. */
const [LINE_ABOVE, NEXT_LINE] = [1.8, 3];

const isOnLine = (one: WordBox, other: WordBox) => Math.abs(one.baseline - other.baseline) <= 0.3 * one.size;

/** The words of a line that stand together with `word`. Recognised text and bold names come in pieces. */
export function lineAround(word: WordBox, words: readonly WordBox[]): WordBox[] {
  const line = words.filter((other) => isOnLine(word, other) && isRealWord(other)).sort((a, b) => a.x1 - b.x1);
  const isApart = (index: number) => line[index].x1 - line[index - 1].x2 > WIDEST_BLANK * word.size;
  const at = line.indexOf(word);
  let [start, end] = [at, at + 1];
  while (start > 0 && !isApart(start)) start--;
  while (end < line.length && !isApart(end)) end++;
  return line.slice(start, end);
}

const joined = (words: readonly WordBox[]) => words.map(({ str }) => str.trim()).join(' ');

/** Words that end a question as often as a sentence: "Geboren am:", "Ich bin erreichbar unter:". */
const OPEN_END = /\s(?:ab|als|am|an|auf|aus|bei|beim|bis|durch|für|im|in|mit|über|um|unter|vom|von|zu|zum|zur)$/;
const SENTENCE =
  /^(?:Bitte|Es|Ich|Wir)\s|^(?:Achtung|Hinweise?|Wichtig)$|[Ff]olgend|[Nn]achstehend|\sSie$|\s\S+\s+\p{Ll}{4,}$/u;

/** "… stellen wir Ihnen folgende" stands right above "Lieferungen und Leistungen in Rechnung:". */
function endsAnnouncement({ x1, baseline, size }: WordBox, words: readonly WordBox[]): boolean {
  const above = words.find(
    (other) =>
      isRealWord(other) &&
      Math.abs(other.x1 - x1) < 1 &&
      other.baseline > baseline + 0.5 * size &&
      other.baseline < baseline + LINE_ABOVE * size,
  );
  const text = above ? joined(lineAround(above, words)) : '';
  return text.length >= SHORTEST_LINE && /(?:folgend|nachstehend)\p{Ll}*(?:\s[^.:!?]*)?$/iu.test(text);
}

/** `word` ends with a colon. Above running text or `ticks`, it may announce them: "Mein Kind darf:". */
export function isSentence(word: WordBox, words: readonly WordBox[], ticks: readonly Box[]): boolean {
  const line = lineAround(word, words);
  const before = line.slice(0, line.indexOf(word) + 1);
  // "Tel.: 0731 1234 Fax:" asks twice.
  const text = joined(before).replace(/:$/, '').split(/:\s/).at(-1)!.trim();
  if (text.length > LONGEST_LABEL || endsAnnouncement(before[0], words)) return true;
  if (!SENTENCE.test(text) || OPEN_END.test(text)) return false;
  const { baseline, size } = word;
  const isNext = (x: number, y: number) =>
    y < baseline - 0.5 * size && y > baseline - NEXT_LINE * size && Math.abs(x - before[0].x1) <= 2 * size;
  const isRunning = (line: string) => line.length >= SHORTEST_LINE && !line.endsWith(':');
  return (
    ticks.some(({ x1, y1 }) => isNext(x1, y1)) ||
    words.some((other) => isNext(other.x1, other.baseline) && isRunning(joined(lineAround(other, words))))
  );
}
