/** The words that redacting has taken out, to recognise them where the file repeats them. */

import { accountNumbersOf } from '../../formats/iban.ts';
import { breathe, type PageStep } from '../../pdf/pause.ts';
import { LOOSE_ACCENTS, withWholeLetters } from '../../pdf/text/loose-accents.ts';
import { withOneI, withoutForeignMarks } from './finding/foreign-letters.ts';
import { closeLetterSpacing } from './finding/letter-spacing.ts';
import { partedWords } from './finding/parted-words.ts';
import { inOneForm, WRITTEN_NUMBER } from './finding/written-numbers.ts';
import type { SortedItem } from './invisible-text.ts';

/** TeX draws the dots of "ü" before the letter, as a character of their own that may end a line. */
export const WORD = new RegExp(`(?:[${LOOSE_ACCENTS}]\\s?(?=\\p{L})|[\\p{L}\\p{M}\\p{N}])+`, 'gu');
/** Account and telephone numbers, which some write in groups, and words that are divided at the end of a line, or may be. */
const GROUPED =
  /(?<![\p{L}\p{N}])\p{L}{0,4}\p{Nd}+(?:[ \u00a0\u202f./-]{1,3}\p{Nd}+)+(?!\p{L})|[\p{L}\p{M}]+(?:(?:\u00AD\n?|[-\u2010]\n)\p{Ll}[\p{L}\p{M}]*)+/u;
export const IN_PIECES = new RegExp(`${WRITTEN_NUMBER}|${GROUPED.source}`, 'gu');
const BETWEEN_PIECES = /[^\p{L}\p{M}\p{N}]+/gu;

/** "200" is no part of "1.200,00" that tells anything. */
const GROUPED_AMOUNT = /(?<![\p{L}\p{N}.,])\d{1,3}(?:\.\d{3})+(?![\p{L}\p{N}]|\.\d)/gu;

/** Shorter ones tell nothing by themselves. */
const SHORTEST = { word: 2, number: 3 };
/** Of a word that isn't covered from end to end; one letter more or less is only an inexact mark. */
const SHORTEST_PIECE = 4;
/** From this length a word also counts inside a longer one: "Mustermanns", "Kapitel20Mustermann". */
const SHORTEST_PART = 5;
const LONGEST = 60;
/** Every letter, note and form has these. */
const COMMON = new Set(
  `ab ag als am an auf aus auswählen bei bis bitte co da danke das dass datum de dem den der des die dr du durch ein eine
  einem einen einer er es et für gmbh haben hat herr herrn frau ich ihnen ihr ihre ihren im in ist ja je kann kein keine
  kg mit nach name nein nicht noch nr nur ob oder ohne ort pdf sehr sich sie sind so st str tel um und uns unser unter vom
  von vor war was wer wie wird wir wo wählen zu zum zur über and for from of the to with www com
  eur euro euros cent chf usd`.split(/\s+/),
);

export const fold = (word: string) =>
  withOneI(withWholeLetters(inOneForm(word).replace(/\s/g, '')))
    .normalize('NFKC')
    .toLowerCase()
    .replaceAll('ß', 'ss')
    .replace(BETWEEN_PIECES, '');
const wordsIn = (text: string) =>
  [WORD, IN_PIECES].flatMap((pattern) => (closeLetterSpacing(text).match(pattern) ?? []).map(fold));

/** The words of a text whose loss counts, at their places. */
function tellingWords(text: string): RegExpExecArray[] {
  const amounts = [...text.matchAll(GROUPED_AMOUNT)];
  const isInAmount = ({ index }: RegExpExecArray) =>
    amounts.some((amount) => index >= amount.index && index < amount.index + amount[0].length);
  return [...[...text.matchAll(WORD)].filter((word) => !isInAmount(word)), ...text.matchAll(IN_PIECES)];
}

const HYPHEN = /[-\u2010\u2011]/;
/** What may stand between the parts of a name: "Thomas Müller", "Müller, Thomas", "thomas.mueller". */
const BETWEEN_NAMES = /^[\s,._+\u2010-\u2013-]{1,3}$/;

/** Neighbours in a text, by their places in the list of its words. */
function neighboursIn(text: string, words: readonly RegExpExecArray[]): [number, number][] {
  return words.slice(1).flatMap((next, at) => {
    const { 0: word, index } = words[at];
    return BETWEEN_NAMES.test(text.slice(index + word.length, next.index)) ? [[at, at + 1]] : [];
  });
}

/** Shorter ones are often another word without their dots: "schön". */
const SHORTEST_BARE = 6;

/** Addresses and the names of files and destinations mostly do without umlauts. */
export function spellings(word: string): string[] {
  const bare = word.length >= SHORTEST_BARE ? withoutForeignMarks(word).normalize('NFD').replace(/\p{M}/gu, '') : word;
  return [word, word.replaceAll('ä', 'ae').replaceAll('ö', 'oe').replaceAll('ü', 'ue'), bare];
}

export const tellsSomething = (word: string) =>
  word.length >= (/^\p{N}/u.test(word) ? SHORTEST.number : SHORTEST.word) && !COMMON.has(word);

/** Lists and bookmarks turn names round, so either order counts. */
const pairKey = (one: string, other: string) => [one, other].sort().join(' ');

/** One for each way to spell them. */
function pairKeys(one: string, other: string): string[] {
  const others = spellings(fold(other));
  return spellings(fold(one)).map((spelling, at) => pairKey(spelling, others[at]));
}

const isNamePart = (word: string) => /^\p{Lu}/u.test(word) && tellsSomething(fold(word));

/** The same words as `pairKeys` takes, from any text. */
function pairsIn(text: string): string[] {
  const whole = closeLetterSpacing(text);
  const words = [...whole.matchAll(WORD)];
  return neighboursIn(whole, words).map(([one, other]) => pairKey(fold(words[one][0]), fold(words[other][0])));
}

export class LostWords {
  private readonly covered = new Set<string>();
  /** Those that also count inside a longer word. */
  private readonly coveredParts = new Set<string>();
  private readonly standing = new Set<string>();
  /**
   * First and last names: "Thomas Müller" is a secret even where other people are called Thomas and Müller.
   */
  private readonly coveredPairs = new Set<string>();
  private readonly standingPairs = new Set<string>();
  private readonly notedPages = new Set<number>();

  notePage(pageIndex: number, sorted: readonly SortedItem[]): void {
    this.notedPages.add(pageIndex);
    const text = sorted.map(({ item }) => (item.hasEOL ? `${item.str}\n` : item.str)).join('');
    const fates = sorted.flatMap(({ item, fates }) => (item.hasEOL ? [...fates, 'kept'] : fates));
    for (const { 0: word, index } of tellingWords(text)) {
      const covered = word.split('').filter((_, at) => fates[index + at] === 'covered');
      if (covered.length === 0) this.noteStanding(fold(word));
      else this.noteCovered(fold(word));
      // Letters set with wide gaps may hold several words in a row.
      if (covered.length >= SHORTEST_PIECE) this.noteCovered(fold(covered.join('')));
    }
    for (const { word, index } of partedWords(text)) {
      // With the gap.
      const around = fates.slice(index, index + word.length + 1);
      if (around.every((fate) => fate === 'covered')) this.noteCovered(fold(word));
    }
    const words = [...text.matchAll(WORD)];
    const isCovered = words.map(({ 0: word, index }) => fates.slice(index, index + word.length).includes('covered'));
    for (const [one, other] of neighboursIn(text, words)) {
      if (isCovered[one] !== isCovered[other]) continue;
      if (isCovered[one]) this.noteCoveredPair(words[one][0], words[other][0]);
      else for (const key of pairKeys(words[one][0], words[other][0])) this.standingPairs.add(key);
    }
  }

  /** What stood in fields and annotations that are gone. */
  noteText(text: string): void {
    for (const [word] of tellingWords(closeLetterSpacing(text))) this.noteCovered(fold(word));
    const words = [...text.matchAll(WORD)];
    for (const [one, other] of neighboursIn(text, words)) this.noteCoveredPair(words[one][0], words[other][0]);
  }

  private noteCoveredPair(one: string, other: string): void {
    if (!isNamePart(one) || !isNamePart(other)) return;
    for (const key of pairKeys(one, other)) this.coveredPairs.add(key);
  }

  private noteCovered(word: string): void {
    if (!tellsSomething(word)) return;
    for (const spelling of spellings(word)) {
      this.covered.add(spelling);
      if (word.length >= SHORTEST_PART) this.coveredParts.add(spelling);
    }
    for (const number of accountNumbersOf(word)) if (tellsSomething(number)) this.covered.add(number);
  }

  private noteStanding(word: string): void {
    for (const spelling of spellings(word)) this.standing.add(spelling);
  }

  private isLost(word: string): boolean {
    if (this.standing.has(word)) return false;
    if (this.covered.has(word)) return true;
    for (let start = 0; start < Math.min(word.length, LONGEST); start++) {
      for (let end = start + SHORTEST_PART; end <= Math.min(word.length, start + LONGEST); end++) {
        const part = word.slice(start, end);
        if (this.coveredParts.has(part) && !this.standing.has(part)) return true;
      }
    }
    return false;
  }

  private readonly isSecretPair = (pair: string) => this.coveredPairs.has(pair) && !this.standingPairs.has(pair);

  /** The places of names whose parts tell nothing each by itself. "Akte" isn't one beside a name that is lost anyway. */
  private lostPairs(text: string): Set<number> {
    const words = [...text.matchAll(WORD)];
    const folded = words.map(([word]) => fold(word));
    const isLost = ([one, other]: [number, number]) => {
      const isDouble = HYPHEN.test(text[words[other].index - 1]);
      const isEnough = isDouble || !(this.isLost(folded[one]) || this.isLost(folded[other]));
      return isEnough && this.isSecretPair(pairKey(folded[one], folded[other]));
    };
    return new Set(neighboursIn(text, words).filter(isLost).flat());
  }

  foundIn(text: string): boolean {
    if (this.covered.size === 0) return false;
    return wordsIn(text).some((word) => this.isLost(word)) || this.lostPairs(closeLetterSpacing(text)).size > 0;
  }

  /** A word that another page still shows is no secret. These pages are read only as long as one of the texts is in doubt. */
  async compareWithPages(
    texts: string[],
    pageCount: number,
    readText: (pageIndex: number) => Promise<string>,
    onPage: PageStep = breathe,
  ) {
    let doubtful = [...new Set(texts.flatMap(wordsIn))];
    let doubtfulPairs = [...new Set(texts.flatMap(pairsIn))];
    for (let pageIndex = 0; pageIndex < pageCount; pageIndex++) {
      if (this.notedPages.has(pageIndex)) continue;
      doubtful = doubtful.filter((word) => this.isLost(word));
      doubtfulPairs = doubtfulPairs.filter(this.isSecretPair);
      if (doubtful.length + doubtfulPairs.length === 0) return;
      await onPage(pageIndex);
      const text = await readText(pageIndex).catch(() => '');
      for (const word of wordsIn(text)) this.noteStanding(word);
      for (const pair of pairsIn(text)) this.standingPairs.add(pair);
    }
  }

  blackOut(text: string): string {
    if (!this.foundIn(text)) return text;
    const blacken = (word: string) => (this.isLost(fold(word)) ? '[…]' : word);
    return this.blackOutPairs(closeLetterSpacing(text)).replace(IN_PIECES, blacken).replace(WORD, blacken);
  }

  private blackOutPairs(text: string): string {
    const lost = this.lostPairs(text);
    let at = 0;
    return text.replace(WORD, (word) => (lost.has(at++) ? '[…]' : word));
  }
}
