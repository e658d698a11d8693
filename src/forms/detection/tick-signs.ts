/** Tick boxes that are letters of a font, "☐ Ja" or "( ) Ja", and the words that they belong to. */

import type { Rect } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { TICK_SIGN } from './field-labels.ts';
import { type FormRun, letterBounds } from './letter-bounds.ts';

/** Of the text's size. */
const BRACKET_WIDTH = 0.33;
const WIDEST_BRACKETS = 2;
/** Of the text's size: what is further away stands in another column. */
const WIDEST_GAP = 4;

const endOf = ({ transform, width }: PageTextItem) => transform[4] + width;
const isOnLine = (a: PageTextItem, b: PageTextItem) => Math.abs(a.transform[5] - b.transform[5]) < 2;

/** The engine parts "(    )" at its wide blank. Gives the items with such brackets in one piece. */
export function joinBrackets(items: readonly PageTextItem[]): PageTextItem[] {
  const joined = [...items];
  for (let at = 1; at < joined.length - 1; at++) {
    const [open, blank, close] = joined.slice(at - 1, at + 2);
    const isPair = /(^|\s)\($/.test(open.str ?? '') && /^\)/.test(close.str ?? '');
    const isSquare = /(^|\s)\[$/.test(open.str ?? '') && /^\]/.test(close.str ?? '');
    if (!(isPair || isSquare) || blank.str?.trim() || !isOnLine(open, close)) continue;
    const width = BRACKET_WIDTH * open.height;
    const [start, end] = [endOf(open) - width, close.transform[4] + width];
    if (end - start > WIDEST_BRACKETS * open.height) continue;
    const from = (item: PageTextItem, x: number) => item.transform.with(4, x);
    joined.splice(
      at - 1,
      3,
      { ...open, str: open.str.slice(0, -1), width: open.width - width },
      { ...open, str: isPair ? '( )' : '[ ]', transform: from(open, start), width: end - start },
      { ...close, str: close.str.slice(1), transform: from(close, end), width: close.width - width },
    );
  }
  return joined;
}

/** A letter that stands alone; behind a comma it begins a line of a song. */
const LETTER_RING = /(?<!\S)(?<!,\s*)[Oo](?=\s+\p{L}|\s*$)/gu;
/** What a word beside such letters is, and no other letter alone: "P r o t o k o l l" is only set wide. */
const ANSWER_WORD = /^\P{L}*\p{L}{2}/u;
/** Of the text's size: how far answers below each other stand apart. */
const NEXT_ROW = 2.5;
const MOST_WORDS = 4;

/** "O ja  O nein". In the sentences of some languages the letter is a word. */
function hasAnswers(line: string): boolean {
  const [, ...answers] = line.split(LETTER_RING).map((part) => part.split(/[:_]/)[0].trim().split(/\s+/));
  return answers.length > 1 && answers.every((words) => words.length <= MOST_WORDS && ANSWER_WORD.test(words[0]));
}

/** Forms written in a hurry have letters for rings. One alone may be a blood group. */
export function withRings(items: readonly PageTextItem[]): PageTextItem[] {
  const found = items.filter(({ str }) => str && str.search(LETTER_RING) >= 0);
  const lineOf = (item: PageTextItem) =>
    items
      .filter((other) => isOnLine(item, other))
      .sort((one, other) => one.transform[4] - other.transform[4])
      .map(({ str }) => str)
      .join(' ');
  const isShortAnswer = ({ str }: PageTextItem) =>
    /^[Oo]\s+[^,]+$/.test(str) && str.split(/\s+/).length <= MOST_WORDS + 1;
  const isBelow = (a: PageTextItem, b: PageTextItem) =>
    Math.abs(a.transform[4] - b.transform[4]) < 1 &&
    Math.abs(a.transform[5] - b.transform[5]) < NEXT_ROW * a.height &&
    isShortAnswer(a) &&
    isShortAnswer(b);
  const rings = new Set(
    found.filter((item) => hasAnswers(lineOf(item)) || found.some((other) => other !== item && isBelow(item, other))),
  );
  return items.map((item) => (rings.has(item) ? { ...item, str: item.str.replace(LETTER_RING, '○') } : item));
}

export interface TickSign {
  rect: Rect;
  /** Whether words stand behind it on its line. */
  hasWords: boolean;
}

interface Line {
  size: number;
  items: PageTextItem[];
}

function linesOf(items: readonly PageTextItem[]): Line[] {
  const lines: Line[] = [];
  for (const item of items) {
    if (!item.str?.trim()) continue;
    const line = lines.find(({ items: [first] }) => isOnLine(first, item));
    if (line) line.items.push(item);
    else lines.push({ size: item.height, items: [item] });
  }
  for (const { items } of lines) items.sort((a, b) => a.transform[4] - b.transform[4]);
  return lines;
}

/** The pieces of a line that stand together, each as the texts before, between and behind its signs. */
function partsOf({ items, size }: Line): string[][] {
  const parts: string[][] = [['']];
  for (const [index, item] of items.entries()) {
    const gap = index > 0 ? item.transform[4] - endOf(items[index - 1]) : 0;
    if (gap > WIDEST_GAP * size) parts.push(['']);
    const [first, ...others] = item.str.split(TICK_SIGN);
    const part = parts[parts.length - 1];
    part[part.length - 1] += ` ${first}`;
    part.push(...others);
  }
  return parts.map((part) => part.map((text) => text.replace(/\s+/g, ' ').trim()));
}

/** Line by line, from left to right. */
export function findTickSigns(items: readonly PageTextItem[], runs: readonly FormRun[]): TickSign[] {
  return linesOf(items).flatMap((line) => {
    const parts = partsOf(line);
    const hasWords = parts.flatMap((part, index) =>
      part.slice(1).map((text, sign) => Boolean(text || (sign === part.length - 2 && parts[index + 1]?.[0]))),
    );
    return line.items
      .flatMap((item) => [...item.str.matchAll(TICK_SIGN)].map((match) => ({ item, match })))
      .flatMap(({ item, match: { index, 0: sign } }, at): TickSign[] => {
        const bounds = letterBounds(item, index, index + sign.length, runs);
        if (!bounds) return [];
        const [middle, baseline] = [(bounds[0] + bounds[2]) / 2, item.transform[5]];
        const side = Math.max(8, 0.9 * item.height);
        const bottom = baseline + 0.35 * item.height - side / 2;
        return [
          {
            rect: [middle - side / 2, bottom, middle + side / 2, bottom + side],
            hasWords: hasWords[at],
          },
        ];
      });
  });
}
