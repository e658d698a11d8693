/** TeX's older fonts have no "ü": it draws the accent, steps back and draws the letter below it. */

const ACCENTS: Record<string, string> = {
  '`': '\u0300',
  '´': '\u0301',
  ˆ: '\u0302',
  '˜': '\u0303',
  '¯': '\u0304',
  '˘': '\u0306',
  '˙': '\u0307',
  '¨': '\u0308',
  '˚': '\u030a',
  '˝': '\u030b',
  ˇ: '\u030c',
  '¸': '\u0327',
};
const DOTLESS: Record<string, string> = { ı: 'i', ȷ: 'j' };

/** For a class of characters in a pattern. */
export const LOOSE_ACCENTS = Object.keys(ACCENTS).join('');

/** The letter below it is drawn next, farther back, and so seems to begin a line. */
export const endsInAccent = (text: string) => !!text && LOOSE_ACCENTS.includes(text.at(-1)!);

/** The letter that both show together; `undefined` where there is none. */
export function letterUnderAccent(letter: string, accent: string): string | undefined {
  const whole = ((DOTLESS[letter] ?? letter) + ACCENTS[accent]).normalize('NFC');
  return accent in ACCENTS && whole.length === 1 ? whole : undefined;
}

/** The accent that TeX draws for a mark which Unicode joins to the letter before it. */
export const looseAccent = (mark: string) => Object.keys(ACCENTS).find((accent) => ACCENTS[accent] === mark);

const LOOSE = new RegExp(` ?([${LOOSE_ACCENTS}])(\\p{L})`, 'gu');

/** For text whose accents are known to stand over the letters behind them. */
export const withWholeLetters = (text: string) =>
  text.replace(LOOSE, (pair, accent, letter) => letterUnderAccent(letter, accent) ?? pair);
