/** New text in the font, size, colour and slant of a run that the page has already. */

import { formatPdfNumber, hexBytes, serializeOperand } from '../../pdf/content/content-write.ts';
import { matrixOperands, translateMatrix } from '../../pdf/content/matrix.ts';
import { fillOperator, type TextRun } from '../../pdf/content/text-runs.ts';
import { measureEncoded } from './run-tools.ts';

export interface PlacedLine {
  /** Codes in the run's font; more than one when the font has no blank to put between words. */
  words: readonly Uint8Array[];
  /** From the run's origin, in points on the page. */
  dx: number;
  dy: number;
}

/** How far a missing blank moves the text, in thousandths of the size. */
const BLANK_WIDTH = 280;

/** The codes that show the text in the run's font, or null when it can't. Subsets often have no blank. */
export function encodeInRun({ info }: TextRun, text: string): Uint8Array[] | null {
  const whole = info?.encode(text);
  if (whole) return [whole];
  const words = text.split(/\s/).map((word) => info?.encode(word) ?? null);
  return words.length > 1 && words.every((word) => word !== null) ? words : null;
}

/** How wide the words are on the page, in the run's size and spacing. */
export function measureInRun(run: TextRun, words: readonly Uint8Array[]): number {
  const unit = Math.abs(run.fontSize * run.horizontalScale) * Math.hypot(run.matrix[0], run.matrix[1]);
  const blanks = ((words.length - 1) * BLANK_WIDTH * unit) / 1000;
  return words.reduce((total, word) => total + measureEncoded(run, word), blanks);
}

function showWords(words: readonly Uint8Array[]): string {
  return words.length === 1 ? `${hexBytes(words[0])} Tj` : `[${words.map(hexBytes).join(` ${-BLANK_WIDTH} `)}] TJ`;
}

/** Operators for behind the page's content: the run's matrix holds everything that placed the run there. */
export function textBlockInRunFont(run: TextRun, lines: readonly PlacedLine[]): string {
  const { font, fontSize, charSpacing, wordSpacing, horizontalScale, rise, renderMode, matrix } = run;
  const number = formatPdfNumber;
  const name = (value: string) => serializeOperand({ type: 'name', value });
  return [
    'q',
    ...run.states.map((state) => `${name(state)} gs`),
    'BT',
    `${name(font)} ${number(fontSize)} Tf`,
    `${number(charSpacing)} Tc ${number(wordSpacing)} Tw ${number(horizontalScale * 100)} Tz`,
    `${number(rise)} Ts ${renderMode} Tr`,
    fillOperator(run),
    ...lines.map(({ words, dx, dy }) => `${matrixOperands(translateMatrix(matrix, dx, dy))} Tm ${showWords(words)}`),
    'ET',
    'Q',
  ].join('\n');
}
