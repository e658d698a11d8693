/**
 * "Gisela Müller Ludenscheigt" for "Gisela Müller-Lüdenscheidt". The longer a name, the less likely is another one like it,
 * so long ones count with letters that look nothing alike, too.
 */

import { differences } from './letter-differences.ts';

/** Of its letters, how many may be misread. Names with fewer than this gives one for have too many neighbours. */
const MISREAD_SHARE = 0.12;
/** In one word of a name: "Schreiner" is no misread "Schneider". */
const LONG_WORD = 10;
/** "Reichert" is no misread "Reichelt", nor "Martina" a "Martin": such names differ in their last letters. */
const OWN_ENDING = 2;

/** Words as they are on the paper, also those that go on in the next line. */
const WORD = /[^\s.,;:()/–—-]+(?:-\n(?=\p{Ll})[^\s.,;:()/–—-]+)*/gu;

/** Signs and groups of letters that recognition takes for each other become one. */
const LOOKS: readonly [pattern: RegExp, as: string][] = [
  [/ß/g, 'ss'],
  [/\p{M}|-\n/gu, ''],
  [/[1|!ıj]/g, 'i'],
  [/l/g, 'i'],
  [/0/g, 'o'],
  [/[5$]/g, 's'],
  [/rn/g, 'm'],
  [/vv/g, 'w'],
  [/ci/g, 'd'],
  [/f/g, 't'],
];
const asSeen = (word: string) =>
  LOOKS.reduce((text, [pattern, as]) => text.replace(pattern, as), word.toLowerCase().normalize('NFD')).normalize(
    'NFC',
  );
const asNumber = (word: string) => word.replace(/[Il|!]/g, '1').replace(/[Oo]/g, '0');

interface Word {
  text: string;
  seen: string;
  start: number;
  end: number;
  /** To the word before it, by a hyphen. */
  isJoined: boolean;
}

interface Sought {
  words: readonly Word[];
  /** Letters that may be misread. */
  most: number;
}

const wordsOf = (text: string): Word[] =>
  Array.from(text.matchAll(WORD), ({ 0: word, index }) => ({
    text: word,
    seen: asSeen(word),
    start: index,
    end: index + word.length,
    isJoined: text[index - 1] === '-',
  }));

/** Infinite for another word. Recognition may overlook a hyphen, but hardly sees one too many. */
function misreadLetters(read: Word, printed: Word): number {
  if (read.isJoined && !printed.isJoined) return Number.POSITIVE_INFINITY;
  if (/\d/.test(printed.text)) return asNumber(read.text) === asNumber(printed.text) ? 0 : Number.POSITIVE_INFINITY;
  if (read.seen === printed.seen) return 0;
  const most = printed.seen.length < LONG_WORD ? 1 : 2;
  if (Math.abs(read.seen.length - printed.seen.length) > most) return Number.POSITIVE_INFINITY;
  const first = [...printed.seen].findIndex((letter, at) => letter !== read.seen[at]);
  const isOther = first < 0 || (printed.seen.length < LONG_WORD && first >= printed.seen.length - OWN_ENDING);
  const misread = isOther ? Number.POSITIVE_INFINITY : differences(read.seen, printed.seen);
  return misread <= most ? misread : Number.POSITIVE_INFINITY;
}

/** Blanks are read within words, and none between them: "Wolfg ang Böttcher". */
const MOST_BLANKS = 2;

/** How many words of the text, from `at` on, are the name; undefined when they are another one. */
function lengthAt(read: readonly Word[], at: number, { words, most }: Sought): number | undefined {
  if (isCommonWord(read[at].text, words[0].text)) return undefined;
  const misread = words.reduce(
    (sum, word, index) =>
      sum + (at + index < read.length ? misreadLetters(read[at + index], word) : Number.POSITIVE_INFINITY),
    0,
  );
  if (misread <= most) return words.length;
  const whole = words.map(({ seen }) => seen).join('');
  // A speck before a name isn't part of it.
  if (words.some(({ text }) => /\d/.test(text)) || read[at].seen[0] !== whole[0]) return undefined;
  const counts = Array.from({ length: words.length + MOST_BLANKS }, (_, index) => index + 1).filter(
    (count) => count !== words.length && count >= words.length - 1 && at + count <= read.length,
  );
  const close = counts
    .map((count) => ({ count, seen: read.slice(at, at + count).reduce((seen, word) => seen + word.seen, '') }))
    .filter(({ seen }) => Math.abs(seen.length - whole.length) <= most)
    .map(({ count, seen }) => ({ count, misread: differences(seen, whole) }))
    .filter(({ misread }) => misread <= most);
  return close.sort((one, other) => one.misread - other.misread || other.count - one.count)[0]?.count;
}

/** "groß" isn't the beginning of a name. A capital I is often read as a small l. */
const isCommonWord = (read: string, printed: string) => /^\p{Lu}/u.test(printed) && /^(?![il])\p{Ll}/u.test(read);

/** As typed, and with the surname first. */
function ordersOf(term: string): Word[][] {
  const typed = wordsOf(term);
  const first = wordsOf(/^\s*\S+/.exec(term)?.[0] ?? '').length;
  return first < typed.length && !/\d/.test(term)
    ? [typed, [...typed.slice(first), ...typed.slice(0, first)]]
    : [typed];
}

/** `text` is that of a scan. */
export function findMisreadNames(text: string, terms: readonly string[]): { start: number; end: number }[] {
  const sought = terms.flatMap((term) => {
    const most = Math.floor(MISREAD_SHARE * term.replace(/\P{L}/gu, '').length);
    return most > 0 ? ordersOf(term.normalize('NFC')).map((words) => ({ words, most })) : [];
  });
  const read = sought.length > 0 ? wordsOf(text) : [];
  return read.flatMap(({ start }, at) => {
    const lengths = sought.flatMap((name) => lengthAt(read, at, name) ?? []);
    return lengths.length > 0 ? [{ start, end: read[at + Math.max(...lengths) - 1].end }] : [];
  });
}
