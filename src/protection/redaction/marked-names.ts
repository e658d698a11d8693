/**
 * Who drags a mark over a name easily misses that it stands elsewhere too. This recognises the names and numbers under
 * the marks, and finds them where the pages still show them.
 */

import { accountNumbersOf } from '../../formats/iban.ts';
import { breathe, mapBreathing, type PageStep } from '../../pdf/pause.ts';
import { closeLetterSpacing } from './finding/letter-spacing.ts';
import { partedWords } from './finding/parted-words.ts';
import { maskMatch } from './finding/sensitive-matches.ts';
import { amountsIn } from './finding/written-amounts.ts';
import type { SortedItem } from './invisible-text.ts';
import { fold, IN_PIECES, spellings, tellsSomething, WORD } from './lost-words.ts';

/** More words in a row are a passage, which shares many of them with the rest of the text, but no numbers. */
const LONGEST_PASSAGE = 12;
const SHORTEST = { name: 3, number: 6, amount: 6 };
/** What forms and letters call things. Shorter ones may be names, as "Hartung" and "Sonntag" are. */
const NO_NAME =
  /.{5}(?:ung|heit|keit|schaft|tion|nummer|nr|datum|betrag|stra[sß]+e|zeit|tag|name|vertrag)(?:e?[ns])?$/i;
/** Whom the addresses of offices begin with, and what their letterheads call them. */
const NO_PERSON = /^(?:info|kontakt|kanzlei|praxis|service|office|b(?:ü|ue)ro|anfrage|support|team)$/i;
/** What stands before numbers and addresses. */
const NO_NUMBER = /^(?:iban|bic|swift|blz|konto|kto|tel|telefon|(?:tele)?fax|mobil|handy|e-?mail|plz)$/i;
/**
 * Only other nouns follow these. Of "der" and "die" that holds at the start of a sentence: elsewhere they may begin a
 * clause, as in "den Schönfeld unterschrieb". Companies do follow it.
 */
const AFTER_ARTICLE =
  /(?<![\p{L}\p{N}])(?:(?:[Kk]?[Ee]in|[Dd]ies|[Jj]ed)(?:e[mnrs]?)?|[Dd]es|[Zz]u[mr]|[Ii]m|[Bb]eim|[Vv]om|D(?:er|ie|as|e[mn]))\s+(\p{Lu}[\p{L}\p{M}]+)(?!\s+(?:GmbH|mbH|AG|KG|OHG|UG|SE|GbR|Gruppe|Holding|Stiftung)|[-\p{L}])/gu;
const AFTER_TITLE = /(?<!\p{L})(?:Herrn?|Frau|Familie|Dr\.|Prof\.|\p{Lu}\.)\s+(\p{Lu}[\p{L}\p{M}]+)/gu;
/**
 * "Dieser" and "Große" only begin a sentence: elsewhere they stand small before a noun. Surnames such as "Braun" have no
 * such ending; those in -er may be typed small, but seldom before a noun.
 */
const SMALL_WORD = /(?<![\p{L}\p{N}@._/-])\p{Ll}[\p{L}\p{M}]*e[mnrs]?(?=\s+\p{Lu})/gu;
/** "von der Heide", "van den Berg": the small words belong to the name, and make no passage of it. */
const BEFORE_SURNAME = /(?<![\p{L}\p{N}])(?:v[ao]n|de)\s+(?:de[mnr]?\s+|la\s+)?(?=\p{Lu}[\p{L}\p{M}-]+\P{L}*$)/u;
/** "Schönfelds". From this length the beginning of a longer word is still that name. */
const SHORTEST_STEM = 5;
const LONGEST_ENDING = 2;

export interface ReadableNames {
  /** Ascending. */
  pageNumbers: number[];
  /** Masked, words before numbers: a page full of dates would hide the one name. Short ones would show nothing. */
  masked: string[];
}

interface Word {
  text: string;
  /** With a capital letter, or as a part of an address or a file name. */
  isName: boolean;
  isNumber: boolean;
}

function wordAt(context: string, text: string, index: number): Word {
  const around = `${context[index - 1] ?? ''}${context[index + text.length] ?? ''}`;
  return { text, isName: /^\p{Lu}/u.test(text) || /[@_/]/.test(around), isNumber: /\p{N}$/u.test(text) };
}

const matchesOf = (text: string, pattern: RegExp): Word[] =>
  Array.from(text.matchAll(pattern), ({ 0: word, index }) => wordAt(text, word, index));

/** What is written in groups or divided counts as one. */
function wholeWords(text: string): Word[] {
  return [...matchesOf(text, IN_PIECES), ...matchesOf(text.replace(IN_PIECES, ' '), WORD)];
}

export class MarkedNames {
  /** By each way to write them, as folded. */
  private readonly names = new Map<string, string>();
  /** The text of pages with marks, without what lies under these. */
  private readonly shown = new Map<number, string>();
  /** What the marks cover, piece by piece. */
  private readonly passages: string[] = [];

  notePage(pageIndex: number, sorted: readonly SortedItem[]): void {
    let shown = '';
    let reached = '';
    let covered = '';
    for (const { item, fates } of sorted) {
      for (const [at, letter] of item.str.split('').entries()) {
        // A letter that is only touched may or may not be readable.
        shown += fates[at] === 'kept' ? letter : '\0';
        reached += fates[at] !== 'kept' || !letter.trim() ? letter : '\0';
        covered += fates[at] === 'covered' ? letter : '\0';
      }
      if (item.hasEOL) [shown, reached, covered] = [`${shown}\n`, `${reached}\n`, `${covered}\n`];
    }
    // On a slanted scan a mark may only touch the first or last letters of the word that it is meant for.
    const words = reached.replace(/[^\s\0]+/g, (word, at) => {
      const isMeant = 2 * covered.slice(at, at + word.length).replaceAll('\0', '').length > word.length;
      return isMeant ? word : '\0'.repeat(word.length);
    });
    for (const passage of words.split(/\0+/)) this.noteText(passage);
    this.shown.set(pageIndex, shown);
  }

  /** What a mark covered in one piece. */
  noteText(text: string): void {
    this.passages.push(text);
    const whole = closeLetterSpacing(text);
    const words = wholeWords(whole);
    const names = words.filter(({ isName, isNumber }) => isName || isNumber);
    const { length } = wholeWords(whole.replace(BEFORE_SURNAME, ''));
    const isPassage = length > LONGEST_PASSAGE || 2 * names.length < length;
    // A name that its mark covers in two parts, and nothing else.
    const [parted] = words.length === 2 ? partedWords(text) : [];
    if (parted) names.push(wordAt(parted.word, parted.word, 0));
    for (const { text, isNumber } of isPassage ? names.filter(({ isNumber }) => isNumber) : names) {
      const name = fold(text);
      const isLong = name.length >= (isNumber ? SHORTEST.number : SHORTEST.name);
      if (isLong && tellsSomething(name) && ![NO_NAME, NO_PERSON, NO_NUMBER].some((pattern) => pattern.test(text)))
        for (const spelling of spellings(name)) this.names.set(spelling, text);
      for (const number of accountNumbersOf(name)) if (number.length >= SHORTEST.number) this.names.set(number, number);
    }
    for (const { digits, key } of amountsIn(whole)) if (key.length >= SHORTEST.amount) this.names.set(key, digits);
  }

  private namesOn(text: string): string[] {
    const whole = closeLetterSpacing(text);
    const words = [WORD, IN_PIECES]
      .flatMap((pattern) => matchesOf(whole, pattern))
      .filter(({ isName, isNumber }) => isName || isNumber);
    const parted = partedWords(whole).map(({ word }) => word);
    const texts = [...words.map(({ text }) => text), ...parted];
    const amounts = amountsIn(whole).map(({ key }) => key);
    return [...new Set([...texts.map(fold), ...amounts])].flatMap((word) => this.nameIn(word) ?? []);
  }

  private nameIn(word: string): string | undefined {
    const isWhole = this.names.get(word);
    if (isWhole || /\d$/.test(word)) return isWhole;
    for (let end = word.length - 1; end >= Math.max(SHORTEST_STEM, word.length - LONGEST_ENDING); end--) {
      const name = this.names.get(word.slice(0, end));
      if (name) return name;
    }
  }

  /** Those that the texts use for anything, such as "Klägerin". */
  private async nounsIn(texts: readonly string[]): Promise<Set<string>> {
    const nouns = new Set<string>();
    const titled = new Set<string>();
    const followers = (text: string, pattern: RegExp) =>
      Array.from(text.matchAll(pattern), ([, word]) => this.nameIn(fold(word)) ?? '');
    for (const text of texts) {
      for (const name of followers(text, AFTER_ARTICLE)) nouns.add(name);
      for (const [word] of text.matchAll(SMALL_WORD)) nouns.add(this.names.get(fold(word)) ?? '');
      for (const name of followers(text, AFTER_TITLE)) titled.add(name);
      await breathe();
    }
    return new Set([...nouns].filter((name) => !titled.has(name)));
  }

  /** Reads the other pages as well, if there is a name to look for. `typedOn` gives what fields and notes show. */
  async stillReadable(
    pageCount: number,
    readText: (pageIndex: number) => Promise<string>,
    typedOn: (pageIndex: number) => string,
    onPage: PageStep = breathe,
  ): Promise<ReadableNames> {
    const texts: string[] = [];
    for (let pageIndex = 0; pageIndex < pageCount && this.names.size > 0; pageIndex++) {
      await onPage(pageIndex);
      const text = this.shown.get(pageIndex) ?? (await readText(pageIndex).catch(() => ''));
      texts.push(`${text}\n${typedOn(pageIndex)}`);
    }
    const nouns = await this.nounsIn([...this.passages, ...texts]);
    const found = await mapBreathing(texts, (text) => this.namesOn(text).filter((name) => !nouns.has(name)));
    const masked = [...new Set(found.flat().map(maskMatch))].filter((name) => /[^•]/.test(name));
    const [numbers, words] = [true, false].map((isNumber) => masked.filter((name) => /\d$/.test(name) === isNumber));
    const pageNumbers = found.flatMap((names, pageIndex) => (names.length > 0 ? pageIndex + 1 : []));
    return { pageNumbers, masked: [...words, ...numbers] };
  }
}
