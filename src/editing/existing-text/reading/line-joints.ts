/** What the end of a line means for the text: a blank, a divided word, or a break that somebody wanted. */

import { goesOnWithConjunction, isInAddress } from '../../../pdf/text/kept-hyphens.ts';
import type { BoxAlignment } from '../../rich-text/editor-keys.ts';
import { isBlank, type OldLine, SOFT_HYPHEN } from './line-letters.ts';

/** `division`: the hyphen only stands while the word is divided. `tight`: the text goes on without a blank. */
export type Joint = 'blank' | 'division' | 'tight' | 'break';

const HYPHEN = /[-\u2010]$/;
export const NO_BLANKS = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\u3000-\u303f\uff00-\uffef]/u;

const textOf = ({ letters }: OldLine) => letters.map(({ text }) => text).join('');
const lastWord = (line: OldLine) => textOf(line).split(/\s/).at(-1) ?? '';
const firstWord = (line: OldLine) => textOf(line).split(/\s/)[0];

/** Shorter beginnings, like "re" or "vor", are syllables of too many words. */
const SHORTEST_MEMBER = 4;

/** Whether the page writes the word with a hyphen, or others that begin like it: "type-safe" speaks for "type-stable". */
function isCompound(head: string, tail: string, pageText: string): boolean {
  if (pageText.includes(`${head}-${tail}`)) return true;
  if (head.length < SHORTEST_MEMBER || pageText.toLowerCase().includes((head + tail).toLowerCase())) return false;
  const members = pageText.match(/(?<!\p{L})\p{L}+(?=[-\u2010]\p{Ll})/gu) ?? [];
  return members.some((member) => member.toLowerCase() === head.toLowerCase());
}

/** How the words on both sides belong together, supposing that the text flows. `pageText` holds the page's words. */
export function jointOfWords(before: string, after: string, pageText: string): Joint {
  if (before.endsWith(SOFT_HYPHEN)) return 'division';
  if (/https?:|www\./.test(before)) {
    const goesOn = /[-/_=?&:]$/.test(before)
      ? !goesOnWithConjunction(before, after)
      : /^\S*(?:\/|\w\.\w)|^\./.test(after);
    if (goesOn && !/^https?:/.test(after)) return 'tight';
  }
  if (NO_BLANKS.test(before.slice(-1)) || NO_BLANKS.test(after.slice(0, 1))) return 'tight';
  if (!HYPHEN.test(before) || before.length < 2) return /\p{L}[/—]$/u.test(before) ? 'tight' : 'blank';
  if (isInAddress(before, after)) return 'tight';
  if (goesOnWithConjunction(before, after)) return 'blank';
  const head = /\p{L}+(?=.$)/u.exec(before)?.[0] ?? '';
  const tail = /^\p{L}+/u.exec(after)?.[0] ?? '';
  const isCapitals = head.length > 3 && tail.length > 1 && !/\p{Ll}/u.test(head + tail);
  const isDivided = head.length > 1 && (isCapitals || (/^\p{Ll}/u.test(tail) && /\p{Ll}$/u.test(head)));
  return isDivided && !isCompound(head, tail, pageText) ? 'division' : 'tight';
}

export interface LineRoom {
  /** The right edge of the column that the lines stand in. */
  column: number;
  /** Where the next thing on the page begins. */
  free: number;
  align: BoxAlignment;
  /** Whether a bullet or number stands apart before the line. */
  isItem(line: OldLine): boolean;
}

/** Narrower blocks than this many sizes are addresses and the like, unless something shows that they flow. */
const NARROW_BLOCK = 22;

/**
 * Where each line would have ended with the next line's first word on it. Centred and right-aligned lines are measured
 * as if they began where the longest one does: only their lengths tell whether the word had room.
 */
export function reachWithNextWords(lines: readonly OldLine[], align: BoxAlignment): number[] {
  const leftmost = Math.min(...lines.map(({ left }) => left));
  return lines.slice(1).map((next, index) => {
    const line = lines[index];
    const gap = next.letters.find((letter) => isBlank(letter) || NO_BLANKS.test(letter.text));
    const word = gap ? Math.max(gap.x - next.left, line.size) : next.right - next.left;
    const indent = align === 'center' || align === 'right' ? line.left - leftmost : 0;
    return line.right - indent + word + 0.5 * line.size;
  });
}

/** Whether all lines begin alike, or are numbered. */
const areItems = (starts: readonly string[]) =>
  starts.every((start) => start === starts[0]) ||
  starts.every((start, index) => /^\d+$/.test(start) && Number(start) === Number(starts[0]) + index);

const ENDS_WITH_AMOUNT = /\d,(?:\d\d|-)\s?(?:€|EUR|Euro)?\s*$/;

/** Whether most lines end with an amount. */
const areAmounts = (lines: readonly OldLine[]) =>
  2 * lines.filter((line) => ENDS_WITH_AMOUNT.test(textOf(line))).length > lines.length;

/** One joint for each line but the last. */
export function findJoints(lines: readonly OldLine[], room: LineRoom, pageText: string): Joint[] {
  const { size } = lines[0];
  const widest = Math.max(...lines.map(({ right }) => right));
  const reaches = reachWithNextWords(lines, room.align);
  const pairs = lines.slice(1).map((next, index) => {
    const line = lines[index];
    const joint = jointOfWords(lastWord(line), firstWord(next), pageText);
    const startsLow = /^\p{Ll}[^@]*$/u.test(firstWord(next)) && !/^(?:www\.|https?:)/.test(firstWord(next));
    return { joint, reach: reaches[index], goesOn: startsLow || joint !== 'blank' };
  });
  const isList = (lines.length > 2 && areItems(lines.map(firstWord))) || areAmounts(lines);
  const flows = !isList && (room.align === 'justify' || pairs.some(({ reach, goesOn }) => goesOn && reach > widest));
  const isNarrow = widest - Math.min(...lines.map(({ left }) => left)) < NARROW_BLOCK * size;
  const edge = flows ? widest : isNarrow ? room.free : Math.min(room.free, Math.max(widest, room.column));
  const joints = pairs.map(({ joint, reach, goesOn }, index): Joint => {
    const spare = goesOn ? 2 * size : 0;
    const isBroken = isList || room.isItem(lines[index + 1]) || (joint !== 'division' && reach + spare < edge);
    return isBroken ? 'break' : joint;
  });
  // Where half of the lines end early the others were only as long by chance, as in a program's text.
  const breaks = joints.filter((joint) => joint === 'break').length;
  return breaks > 1 && 2 * breaks >= joints.length ? joints.map(() => 'break') : joints;
}
