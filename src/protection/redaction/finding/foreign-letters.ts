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
