/** Names from other languages, as addresses, file names and people without the keys for them write them. */

const PLAIN: Record<string, string> = {
  ø: 'o',
  Ø: 'O',
  ł: 'l',
  Ł: 'L',
  đ: 'd',
  Đ: 'D',
  æ: 'ae',
  Æ: 'Ae',
  œ: 'oe',
  Œ: 'Oe',
};

/** Umlauts stay: they have spellings of their own. */
export const withoutForeignMarks = (text: string) =>
  text
    .normalize('NFC')
    .replace(/[^\p{ASCII}äöüÄÖÜß]/gu, (letter) => PLAIN[letter] ?? letter.normalize('NFD').replace(/\p{M}/gu, ''));

/** Turkish has two letters i, and the capital of each is no capital of the other. Every letter stays in its place. */
export const withOneI = (text: string) => text.replaceAll('ı', 'i').replaceAll('İ', 'I');

/** In place of letters that a printer's fonts only number. */
export const UNKNOWN_LETTERS = /[^\P{Cc}\0\s]/gu;

/**
 * The name as it reads in files that went through a PostScript printer: letters that Western fonts don't have lose theirs,
 * and "ı" has the place of "ß" in the fonts of older TeX documents. A name without any other letter could be any.
 */
export function withUnknownLetters(term: string): string[] {
  const numbered = term.normalize('NFC').replace(/[^\p{ASCII}\u00a0-\u00ff\P{L}]/gu, '\u0001');
  if (!numbered.includes('\u0001') || !/[a-z]{2}/i.test(numbered)) return [term];
  return [...new Set([term, numbered, term.replaceAll('ı', 'ß')])];
}

const TAKEN_FOR: Record<string, string> = { ä: 'a', ö: 'o', ü: 'u', Ä: 'A', Ö: 'O', Ü: 'U', ß: 'B' };

/** What recognition often makes of letters whose dots are small or blurred. Every letter stays in its place. */
export const asMisread = (text: string) => text.replace(/[äöüÄÖÜß]/g, (letter) => TAKEN_FOR[letter]);
