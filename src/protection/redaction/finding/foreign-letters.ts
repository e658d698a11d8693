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

const TAKEN_FOR: Record<string, string> = { ä: 'a', ö: 'o', ü: 'u', Ä: 'A', Ö: 'O', Ü: 'U', ß: 'B' };

/** What recognition often makes of letters whose dots are small or blurred. Every letter stays in its place. */
export const asMisread = (text: string) => text.replace(/[äöüÄÖÜß]/g, (letter) => TAKEN_FOR[letter]);
