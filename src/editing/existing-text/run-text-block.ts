/** New text in the font, size, colour and slant of a run that the page has already. */

import { formatPdfNumber, hexBytes, serializeOperand } from '../../pdf/content/content-write.ts';
import { fillOperator, type TextRun } from '../../pdf/content/text-runs.ts';
import { matrixOperands, translateMatrix } from '../../pdf/geometry/matrix.ts';
import { measureEncoded } from './run-tools.ts';

/** Codes in a run's font, and movements between them in thousandths of its size, negative ones forwards. */
export type ShownText = readonly (Uint8Array | number)[];

export interface PlacedLine {
  shown: ShownText;
  /** From the run's origin, in points on the page. */
  dx: number;
  dy: number;
}

/** Stands for a blank that the font lacks. */
const BLANK = -280;

/** How the run's font shows the text, or null when it can't. Subsets often have no blank. */
export function encodeInRun({ info }: TextRun, text: string): ShownText | null {
  const whole = info?.encode(text);
  if (whole) return [whole];
  const words = text.split(/\s/).map((word) => (word ? (info?.encode(word) ?? null) : []));
  if (words.length < 2 || words.includes(null)) return null;
  return words.flatMap((word, index) => [...(index > 0 ? [BLANK] : []), ...(word?.length ? [word as Uint8Array] : [])]);
}

/** One size of the run, along its text on the page. */
export function unitOfRun({ fontSize, horizontalScale, matrix }: TextRun): number {
  return Math.abs(fontSize * horizontalScale) * Math.hypot(matrix[0], matrix[1]);
}

/** How wide the text is on the page, in the run's size and spacing. */
export function measureInRun(run: TextRun, shown: ShownText): number {
  const unit = unitOfRun(run);
  return shown.reduce<number>(
    (total, part) => total + (typeof part === 'number' ? (-part * unit) / 1000 : measureEncoded(run, part)),
    0,
  );
}

function showText(shown: ShownText): string {
  const [only] = shown;
  if (shown.length === 1 && typeof only !== 'number') return `${hexBytes(only)} Tj`;
  return `[${shown.map((part) => (typeof part === 'number' ? formatPdfNumber(part) : hexBytes(part))).join(' ')}] TJ`;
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
    ...lines.map(({ shown, dx, dy }) => `${matrixOperands(translateMatrix(matrix, dx, dy))} Tm ${showText(shown)}`),
    'ET',
    'Q',
  ].join('\n');
}
