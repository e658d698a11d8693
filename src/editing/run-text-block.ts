/** New text in the font, size, colour and slant of a run that the page has already. */

import { formatPdfNumber, hexBytes, serializeOperand } from '../pdf/content/content-write.ts';
import { matrixOperands, translateMatrix } from '../pdf/content/matrix.ts';
import { fillOperator, type TextRun } from '../pdf/content/text-runs.ts';

export interface PlacedLine {
  /** Codes in the run's font. */
  bytes: Uint8Array;
  /** From the run's origin, in points on the page. */
  dx: number;
  dy: number;
}

/** Operators for behind the page's content: the run's matrix holds everything that placed the run there. */
export function textBlockInRunFont(run: TextRun, lines: readonly PlacedLine[]): string {
  const { font, fontSize, charSpacing, wordSpacing, horizontalScale, rise, renderMode, matrix } = run;
  const number = formatPdfNumber;
  return [
    'q',
    'BT',
    `${serializeOperand({ type: 'name', value: font })} ${number(fontSize)} Tf`,
    `${number(charSpacing)} Tc ${number(wordSpacing)} Tw ${number(horizontalScale * 100)} Tz`,
    `${number(rise)} Ts ${renderMode} Tr`,
    fillOperator(run),
    ...lines.map(({ bytes, dx, dy }) => `${matrixOperands(translateMatrix(matrix, dx, dy))} Tm ${hexBytes(bytes)} Tj`),
    'ET',
    'Q',
  ].join('\n');
}
