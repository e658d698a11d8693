/** Headers, footers and page numbers that only a few pages share, and footnotes, which stand where these do. */

import { median } from '../../formats/arithmetic.ts';
import { groupBy } from '../../formats/group-by.ts';
import {
  HAS_WORD,
  isSameHeader,
  isSeries,
  isShortSeries,
  isTitleSize,
  NEAR_TEXT,
  pagePlace,
} from '../../pdf/text/running-lines.ts';
import { LONGEST_OWN_LINE } from '../own-lines.ts';
import { type FlowPage, type FlowPart, type FlowRow, isRow, WIDEST_PITCH } from './flow-rows.ts';
import { type LeftOut, PAGE_NUMBER } from './left-out.ts';

/** Within a header. Amounts and dates are longer, or have signs between their digits. */
const CHANGING_NUMBER = /(?<![\d.,])\d{1,3}(?![.,]?\d)/g;
/** A number before its text, and none that goes on as an amount or a date. */
export const NOTE_START = /^(\d{1,3})\)? *(?=[\p{L}§„"(])/u;
/** No sentence ends with "d. h." or its first letter; the number of a footnote can follow its end. */
export const SENTENCE_END =
  /(?:[:!?;…]|(?<!(?:^|[\s(])(?:[dimsuz]|d\.\s?h|z\.\s?B|bzw|ca|vgl|Vgl|Abs|Art|Nr|Dr|Prof|Mio|Mrd))\.)["“”»«')\]¹²³\u2070-\u2079]*$/;

const textOf = ({ pieces }: FlowRow) => pieces.map(({ text }) => text).join('  ');

/**
 * A year ends a title page, and a value or a size such as "XL" a list. No other page has to go on counting: often only
 * one is exported.
 */
function isPageNumber(row: FlowRow, others: readonly FlowRow[]): boolean {
  const isNear = (other: FlowRow) =>
    other !== row && Math.abs(other.baseline - row.baseline) < WIDEST_PITCH * Math.max(row.size, other.size);
  const text = row.pieces.map((piece) => piece.text).join();
  const isOfText = row.isBelowTable || others.some(isNear);
  return PAGE_NUMBER.test(text) && !/^\d{4,}$/.test(text) && !(/^\w+$/.test(text) && isOfText);
}

const withoutNumbers = (text: string) => text.replace(/\d+/g, '#');

/** Receipts and time sheets repeat the rows of their tables, and letters their lines. */
function arePagesFilledIn(pages: readonly FlowPage[], heights: readonly number[]): boolean {
  const keysOf = (part: FlowPart): string[] =>
    isRow(part)
      ? [`${withoutNumbers(textOf(part))}@${Math.round(part.baseline / 12)}`]
      : part.rows.map((cells) => withoutNumbers(cells.join('  ')));
  const countRows = (isCounted: (part: FlowPart, height: number) => boolean) => {
    const rows = pages.flatMap((page, index) => {
      const parts = heights[index] > 0 ? page.flat().filter((part) => isCounted(part, heights[index])) : [];
      return parts.flatMap((part) => keysOf(part).map((key) => ({ key, index })));
    });
    const repeated = [...groupBy(rows, ({ key }) => key)].filter(
      ([key, alike]) => HAS_WORD.test(key) && alike.some(({ index }) => index !== alike[0].index),
    );
    return [rows.length, repeated.flatMap(([, alike]) => alike).length] as const;
  };
  const isInside = (part: FlowPart, height: number) => !isRow(part) || pagePlace(part.baseline, 0, height) === 'inside';
  return isSeries(...countRows(isInside)) || isShortSeries(pages.length, ...countRows(() => true));
}

const ITEM = /^[•●▪◦‣∙·∗■□○]\s*\S|^\(?[a-z]\)/;
const END_OF_SENTENCE = /\p{Ll}{2}\.$/u;

/**
 * Whether a row at the edge of a page belongs to the text beside it: items and the last lines of paragraphs can say the
 * same on several pages.
 */
function goesWith(row: FlowRow, other: FlowRow): boolean {
  const text = textOf(row);
  const isLine = ITEM.test(text) || END_OF_SENTENCE.test(text) || text.length > LONGEST_OWN_LINE;
  const isAlike = Math.abs(row.size - other.size) < 0.05 * row.size;
  return isLine && isAlike && Math.abs(row.baseline - other.baseline) < NEAR_TEXT * row.size;
}

/**
 * Headers change from chapter to chapter, so few pages share one. At the edge of a page, a text that comes back at the
 * same height on another is a header all the same, and a number is that of the page.
 */
export function withoutHeaders(
  pages: readonly FlowPage[],
  leftOut?: LeftOut,
  heights: readonly number[] = [],
): FlowPage[] {
  const isInside = (row: FlowRow, index: number, far: 'top' | 'foot') =>
    heights[index] > 0 && ['inside', far].includes(pagePlace(row.baseline, 0, heights[index]));
  const outermost = (page: FlowPage, index: number) => {
    const [first, last] = [page[0]?.[0], page.at(-1)?.at(-1)];
    const isHeader = isRow(first) && !isInside(first, index, 'foot');
    const isFooter = isRow(last) && last !== first && !isInside(last, index, 'top');
    return [...(isHeader ? [first] : []), ...(isFooter ? [last] : [])];
  };
  const keyOf = (row: FlowRow) => `${textOf(row).replace(CHANGING_NUMBER, '#')}@${Math.round(row.baseline / 12)}`;
  const edges = pages.flatMap((page, index) => outermost(page, index).map((row) => ({ row, index })));
  const alike = groupBy(edges, ({ row }) => keyOf(row));
  const areFilledIn = arePagesFilledIn(pages, heights);
  const comesBack = (row: FlowRow, index: number, textSize = Number.POSITIVE_INFINITY) =>
    alike.get(keyOf(row))!.some((other) => {
      const [text, otherText] = [textOf(row), textOf(other.row)];
      const isText = text === otherText ? areFilledIn : isTitleSize(row.size, textSize);
      return !isText && isSameHeader(text, otherText, other.index - index);
    });
  return pages.map((page, index) => {
    const rows = page.flat().filter(isRow);
    const isOfText = (row: FlowRow) => rows.some((other) => other !== row && goesWith(row, other));
    const sizeBeside = (row: FlowRow) => median(rows.flatMap((other) => (other === row ? [] : other.size)));
    const last = page.at(-1)?.at(-1);
    // "2 Ebd., S. 13." may end the page behind "1 Ebd., S. 12."
    const isNote = (row: FlowRow) => row === last && NOTE_START.test(textOf(row)) && SENTENCE_END.test(textOf(row));
    const isHeader = (row: FlowRow) =>
      row.pieces.length < 4 &&
      !isNote(row) &&
      (isPageNumber(row, rows) || (comesBack(row, index, sizeBeside(row)) && !isOfText(row)));
    const headers = new Set<FlowPart>(outermost(page, index).filter(isHeader));
    const rest = page.map((parts) => parts.filter((part) => !headers.has(part))).filter(({ length }) => length > 0);
    if (rest.length === 0) return page;
    for (const { pieces } of [...headers].filter(isRow)) {
      leftOut?.note('Kopf- oder Fußzeile', pieces.map(({ text }) => text).join(' · '));
    }
    return rest;
  });
}
