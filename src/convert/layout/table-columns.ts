/** The widths of a table's columns, so that they suit their words. */

import { sum } from '../../formats/arithmetic.ts';
import type { EmbeddedImage } from '../../pdf/drawing/embed-png.ts';
import type { LayoutToken } from '../../pdf/typesetting/typesetter.ts';
import type { FlowCell, FlowImage } from '../flow-document.ts';
import { pictureSize } from './document-parts.ts';
import type { FlowLayout } from './flow-layout.ts';

export interface CellPicture {
  picture: FlowImage;
  image: EmbeddedImage;
}

export type CellPictures = ReadonlyMap<FlowCell, CellPicture[]>;

export const spanOf = (cell: FlowCell) => Math.max(1, cell.span ?? 1);

function columnCount(rows: readonly FlowCell[][]): number {
  return rows.reduce(
    (most, row) =>
      Math.max(
        most,
        row.reduce((sum, cell) => sum + spanOf(cell), 0),
      ),
    1,
  );
}

/** Only the widest columns give way, all to the same width, so that short words stay whole. */
function cutWidest(widths: readonly number[], total: number): number[] {
  let rest = total;
  const rising = [...widths].sort((a, b) => a - b);
  for (const [index, width] of rising.entries()) {
    const share = rest / (rising.length - index);
    if (width >= share) return widths.map((one) => Math.min(one, share));
    rest -= width;
  }
  return [...widths];
}

/** Looks at this many rows for the widths; further ones are alike. */
const MEASURED_ROWS = 400;

/** Narrower tables keep their own width, others get the whole one. */
const ALMOST_FULL = 0.8;

/** The file's own widths, with room for the longest words taken from wider columns. Null where that can't be done. */
function givenWidths(given: readonly number[], least: readonly number[], width: number): number[] | null {
  const total = sum(given);
  if (given.length !== least.length || !given.every((one) => one > 0) || sum(least) > width) return null;
  const target = total > ALMOST_FULL * width ? width : Math.max(total, sum(least));
  const scaled = given.map((one, at) => Math.max((one * target) / total, least[at]));
  const surplus = scaled.map((one, at) => one - least[at]);
  const excess = sum(scaled) - target;
  return excess > 0 ? scaled.map((one, at) => one - (excess * surplus[at]) / (sum(surplus) || 1)) : scaled;
}

/** In text sizes. An address or a chain of letters longer than this is cut rather than the whole table made smaller. */
const LONGEST_KEPT_WORD = 9;

/** "5 396,54 €" is one amount. */
function isInsideNumber(token: LayoutToken, { text: next } = { text: '' }): boolean {
  const isGrouped = /^[-+]?\d{1,3}$/.test(token.text) && /^\d{3}(?!\d)/.test(next);
  return token.after === 'wrap' && (isGrouped || (/\d[.,]?[–—-]?$/.test(token.text) && /^(?:€|EUR|CHF|%)$/.test(next)));
}

/** Each column gets at least its longest word, where that is possible, and its share of what is left. */
export function columnWidths(
  { layout, size, padding, pictures }: { layout: FlowLayout; size: number; padding: number; pictures: CellPictures },
  rows: readonly FlowCell[][],
  width: number,
  given: readonly number[],
): { widths: number[]; cutsWords: boolean } {
  const count = columnCount(rows);
  const wanted = new Array<number>(count).fill(size * 4);
  const least = new Array<number>(count).fill(size * 1.5);
  const spanning: { column: number; span: number; least: number }[] = [];
  for (const row of rows.slice(0, MEASURED_ROWS)) {
    let column = 0;
    for (const cell of row) {
      const tokens = layout.tokens(cell.runs, size, cell.header);
      let longestLine = 0;
      let longestWord = 0;
      let line = 0;
      let word = 0;
      for (const [index, token] of tokens.entries()) {
        word += token.width;
        line += token.width;
        longestWord = Math.max(longestWord, word);
        longestLine = Math.max(longestLine, line);
        line = token.after === 'end' ? 0 : line + token.space;
        if (isInsideNumber(token, tokens[index + 1])) word += token.space;
        else if (token.after !== 'stay') word = 0;
      }
      for (const { image, picture } of pictures.get(cell) ?? []) {
        longestLine = Math.max(longestLine, pictureSize(image, picture, width / 2, width).width);
        longestWord = Math.max(longestWord, Math.min(longestLine, width / 6));
      }
      const span = spanOf(cell);
      if (span === 1) {
        wanted[column] = Math.max(wanted[column], longestLine + 2 * padding + 4);
        least[column] = Math.max(least[column], longestWord + 2 * padding + 1);
      } else spanning.push({ column, span, least: longestWord + 2 * padding + 1 });
      column += span;
    }
  }
  for (const { column, span, least: needed } of spanning) {
    const inside = least.slice(column, column + span);
    const missing = needed - sum(inside);
    for (let at = column; missing > 0 && at < column + inside.length; at++) least[at] += missing / inside.length;
  }
  const cutsWords = sum(least.map((one) => Math.min(one, LONGEST_KEPT_WORD * size))) > width;
  return { widths: givenWidths(given, least, width) ?? sharedWidths(wanted, least, width), cutsWords };
}

function sharedWidths(wanted: readonly number[], least: readonly number[], width: number): number[] {
  const capped = wanted.map((one, at) => Math.max(Math.min(one, 0.6 * width), Math.min(least[at], 0.6 * width)));
  if (sum(capped) <= width) return capped.map((one) => (one * width) / sum(capped));
  const narrow = least.map((one, at) => Math.min(one, capped[at]));
  const free = width - sum(narrow);
  if (free <= 0) return cutWidest(narrow, width);
  const surplus = capped.map((one, at) => one - narrow[at]);
  return narrow.map((one, at) => one + (free * surplus[at]) / (sum(surplus) || 1));
}
