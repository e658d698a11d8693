/** Glyphs at given places as the operators of a text object, in the state in which a run was shown. */

import type { ContentOp } from '../../../pdf/content/content-ops.ts';
import { formatPdfNumber, serializeName } from '../../../pdf/content/content-write.ts';
import { operandNumber } from '../../../pdf/content/operands.ts';
import { glyphToText } from '../../../pdf/content/page-glyphs.ts';
import { type FillColor, fillOperator, type TextRun } from '../../../pdf/content/text-runs.ts';
import {
  IDENTITY_MATRIX,
  invertMatrix,
  type Matrix,
  multiplyMatrix,
  translationMatrix,
} from '../../../pdf/geometry/matrix.ts';
import type { Sign } from '../setting/letter-faces.ts';

export interface Impression {
  sign: Sign;
  /** From the glyph's own space to the page. */
  matrix: Matrix;
  /** Only where it differs from the run's. */
  fill?: FillColor;
}

/** More places than elsewhere, because some pages scale their text space a thousandfold. */
export const exact = (value: number) =>
  value
    .toFixed(8)
    .replace(/\.?0+$/, '')
    .replace(/^-0$/, '0');
const matrixOperator = (matrix: Matrix) => `${matrix.map(exact).join(' ')} Tm`;
const fontOperator = (font: string, { fontSize }: TextRun) => `${serializeName(font)} ${exact(fontSize)} Tf`;

/** How far `to` lies ahead of `from` in text space; `undefined` unless that is all they differ in. */
function distanceAlong(from: Matrix, to: Matrix, { fontSize }: TextRun): number | undefined {
  const [a, b, c, d, x, y] = multiplyMatrix(to, invertMatrix(from));
  const isSame = [a - 1, b, c, d - 1, y / fontSize].every((difference) => Math.abs(difference) < 1e-4);
  return isSame ? x : undefined;
}

/**
 * Leaves font and colour as the run had them. `pen` is the text matrix times `ctm`, where the operators begin and,
 * when `end` is given and lies on their line, where they leave it.
 */
function show(run: TextRun, impressions: readonly Impression[], ctm: Matrix, pen?: Matrix, end?: Matrix) {
  const { fontSize, horizontalScale, charSpacing, wordSpacing } = run;
  const unit = fontSize * horizontalScale;
  const fromGlyph = invertMatrix(glyphToText(run));
  const operators: string[] = [];
  let items = '';
  let isLineLeft = false;
  const state = { font: run.font, fill: fillOperator(run) };
  const add = (operator?: string) => {
    if (items) operators.push(`[${items.replaceAll('><', '')}] TJ`);
    if (operator) operators.push(operator);
    items = '';
  };
  const setState = (font: string, fill: string) => {
    if (font !== state.font) add(fontOperator(font, run));
    if (fill !== state.fill) add(fill);
    Object.assign(state, { font, fill });
  };
  const moveBy = (distance: number) => {
    const adjustment = formatPdfNumber((-distance * 1000) / unit);
    if (adjustment !== '0') items += adjustment;
  };
  for (const { sign, matrix, fill } of impressions) {
    setState(sign.font, fillOperator(fill ? { fill } : run));
    const wanted = multiplyMatrix(fromGlyph, matrix);
    const distance = pen && distanceAlong(pen, wanted, run);
    if (distance === undefined) add(matrixOperator(multiplyMatrix(wanted, invertMatrix(ctm))));
    else moveBy(distance);
    isLineLeft ||= distance === undefined;
    items += `<${sign.code.toString(16).padStart(sign.twoByte ? 4 : 2, '0')}>`;
    const spacing = charSpacing + (!sign.twoByte && sign.code === 32 ? wordSpacing : 0);
    pen = multiplyMatrix(translationMatrix((sign.width / 1000) * unit + spacing * horizontalScale, 0), wanted);
  }
  if (pen && end && !isLineLeft) moveBy(distanceAlong(pen, end, run) ?? 0);
  add();
  setState(run.font, fillOperator(run));
  return { operators, isLineLeft };
}

/** What the quote operators do besides showing text. */
function lineStart({ operator, operands }: ContentOp): string[] {
  if (operator === "'") return ['T*'];
  if (operator !== '"') return [];
  const [word, character] = [0, 1].map((index) => formatPdfNumber(operandNumber(operands[index])));
  return [`${word} Tw ${character} Tc T*`];
}

const PLACES_TEXT = /^(?:Tj|TJ|T[dDm*]|['"]|ET|BT)$/;

/** What takes the place of the run's operation. Whatever follows it in the content stays where it was. */
export function showInstead(ops: readonly ContentOp[], run: TextRun, impressions: readonly Impression[]): string {
  let index = run.index + 1;
  while (index < ops.length && !PLACES_TEXT.test(ops[index].operator)) index++;
  const next = ops[index]?.operator ?? 'ET';
  const goesOn = next === 'Tj' || next === 'TJ';
  const end = multiplyMatrix(translationMatrix(run.advance, 0), run.matrix);
  const { operators, isLineLeft } = show(run, impressions, run.ctm, run.matrix, goesOn ? end : undefined);
  if (isLineLeft && !['ET', 'BT', 'Tm'].includes(next)) operators.push(matrixOperator(run.lineMatrix));
  if (isLineLeft && goesOn) {
    operators.push(
      `[${formatPdfNumber((-(run.lineOffset + run.advance) * 1000) / (run.fontSize * run.horizontalScale))}] TJ`,
    );
  }
  return [...lineStart(ops[run.index]), ...operators].join(' ');
}

/** A text object for behind the page's content, in the font, size, spacing and colour of the run. */
export function textBlockInRunFont(run: TextRun, impressions: readonly Impression[]): string[] {
  const { font, charSpacing, wordSpacing, horizontalScale, rise, renderMode, states } = run;
  return [
    ...states.map((state) => `${serializeName(state)} gs`),
    'BT',
    fontOperator(font, run),
    `${exact(charSpacing)} Tc ${exact(wordSpacing)} Tw ${exact(horizontalScale * 100)} Tz`,
    `${exact(rise)} Ts ${renderMode} Tr`,
    fillOperator(run),
    ...show(run, impressions, IDENTITY_MATRIX).operators,
    'ET',
  ];
}
