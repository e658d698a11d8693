/** Numbers as the labels of lists and headings write them: digits, letters, Roman numerals. */

function letters(number: number): string {
  // Word repeats the letter: z, aa, bb.
  const letter = String.fromCharCode(97 + ((number - 1) % 26));
  return letter.repeat(Math.min(10, Math.ceil(number / 26)));
}

const ROMAN: [value: number, digits: string][] = [
  [1000, 'm'],
  [900, 'cm'],
  [500, 'd'],
  [400, 'cd'],
  [100, 'c'],
  [90, 'xc'],
  [50, 'l'],
  [40, 'xl'],
  [10, 'x'],
  [9, 'ix'],
  [5, 'v'],
  [4, 'iv'],
  [1, 'i'],
];

function roman(number: number): string {
  let rest = number;
  let text = '';
  for (const [value, digits] of ROMAN) {
    for (; rest >= value; rest -= value) text += digits;
  }
  return text;
}

/** Signs that notes use where numbers could be taken for others: *, †, ‡, §, then each of them twice. */
const signs = (number: number) => '*†‡§'[(number - 1) % 4].repeat(Math.min(10, Math.ceil(number / 4)));

/** As OpenDocument and HTML name them. */
export const FORMAT_BY_SIGN: Record<string, string> = {
  a: 'lowerLetter',
  A: 'upperLetter',
  i: 'lowerRoman',
  I: 'upperRoman',
  '01, 02, 03, ...': 'decimalZero',
  '001, 002, 003, ...': '001',
  '0001, 0002, 0003, ...': '0001',
  '00001, 00002, 00003, ...': '00001',
  '1st': 'ordinal',
};

export function numberText(number: number, format: string): string {
  if (format === 'none') return '';
  if (number > 0 && number < 5000) {
    if (format === 'lowerLetter') return letters(number);
    if (format === 'upperLetter') return letters(number).toUpperCase();
    if (format === 'lowerRoman') return roman(number);
    if (format === 'upperRoman') return roman(number).toUpperCase();
    if (format === 'chicago') return signs(number);
    // "①", also where the format's name adds what stands around the circle.
    if (/^decimalEnclosedCircle/.test(format) && number <= 20) return String.fromCodePoint(0x245f + number);
  }
  if (format === 'numberInDash') return `- ${number} -`;
  if (format === 'ordinal') return `${number}.`;
  const digits = /^0+1$/.test(format) ? format.length : format === 'decimalZero' ? 2 : 1;
  return String(number).padStart(digits, '0');
}
