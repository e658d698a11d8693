/** The text of a page in rows, as it is read: from top to bottom, and column by column. */

import { median } from '../../formats/arithmetic.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { PlacedLine } from '../../pdf/text/placed-lines.ts';
import type { Barriers } from '../../pdf/text/tables/rulings.ts';
import { textWidthFractions } from '../../pdf/text/text-item-quad.ts';
import { crossesVerticalRuling, type TextLine, withSingleBlanks } from '../../pdf/text/text-lines.ts';
import { areTwoValues } from '../../pdf/text/touching-values.ts';
import type { SeenItem } from '../layout/seen-page.ts';
import type { FlowTable } from './flow-text.ts';
import { isNumeric } from './tables/cells/numeric-text.ts';

export interface FlowWord {
  text: string;
  left: number;
  right: number;
}

/** Text that stands by itself on its row, as in the cell of a table. */
export interface FlowPiece extends FlowWord {
  words: FlowWord[];
  size: number;
  bold: boolean;
}

export interface FlowRow {
  pieces: FlowPiece[];
  /** Grows towards the top of the page. */
  baseline: number;
  left: number;
  right: number;
  size: number;
  /** Which of the page's texts its first was written as. */
  written?: number;
  /** Dots lead from its first text to the next. */
  hasLeader?: boolean;
  /** Of a chart or an address, and so in no table. */
  isLabel?: boolean;
  /** A label beside the text, which parts no table that it was put into. */
  isInMargin?: boolean;
  /** Stands in a column of a table, but could not be put into it. */
  isInColumn?: boolean;
  /** As near below a table as a further line of a text. */
  isBelowTable?: boolean;
}

export type FlowPart = FlowRow | FlowTable;

export const isRow = (part: FlowPart | undefined): part is FlowRow => part !== undefined && !('kind' in part);

/** Between the lines of a paragraph, in text sizes. */
export const WIDEST_PITCH = 1.75;

/** What is read one after another: a column, or what stands above or below columns. */
export type FlowPage = FlowPart[][];

/** A wider gap in a row, in text sizes, sets its texts apart. */
const PIECE_GAP = 0.9;
const NARROWEST_BLANK = 0.15;

/** Of the number before a footnote, which stands higher than its text. */
const LONGEST_MARK = 2;
const LARGEST_MARK = 0.88;
const FOOTNOTE_NUMBER = /^\d{1,3}$/;

/** Dots that lead to the next text part it from the one before, also without blanks: "Kopien....0,10....0,08". */
const WORD = /(?:\.{4,}|…{2,}|·{4,})(?=[^\s.…·])|(?:(?!(?:\.{4,}|…{2,}|·{4,})[^\s.…·])\S)+/g;

/** The words of a line, which may be spread over several items. */
function wordsOf({ items: indices, dir: [ux, uy], size }: TextLine, items: readonly PageTextItem[]): FlowWord[] {
  const words: FlowWord[] = [];
  let isOpen = false;
  for (const { str, width, transform, letterStops: exact } of indices.map((index) => items[index])) {
    const stops = exact ?? textWidthFractions(str);
    const start = ux * transform[4] + uy * transform[5];
    for (const { 0: text, index } of str.matchAll(WORD)) {
      const [left, right] = [start + stops[index] * width, start + stops[index + text.length] * width];
      const last = words.at(-1);
      const isNear = last && isOpen && index === 0 && left - last.right < NARROWEST_BLANK * size;
      if (isNear && !areTwoValues(last.text, text)) {
        last.text += text;
        last.right = Math.max(last.right, right);
      } else words.push({ text, left, right });
      isOpen = true;
    }
    isOpen = /\S$/.test(str);
  }
  return words;
}

/** In letters: a typewriter's blank with the room that narrow letters leave beside it. */
const TYPED_BLANK = 1.8;
const FEWEST_TYPED_WORDS = 8;

/**
 * How wide the blanks between two words are at most on scans from a typewriter or a till, where each letter takes the
 * same room; 0 on other pages. They are wider than in print, and would make columns of the words of a letter.
 */
function widestTypedBlank(items: readonly SeenItem[]): number {
  const steps = items.flatMap(({ str, width }) => (/^\S{4,}\s*$/.test(str) ? [width / str.length] : []));
  const usual = median(steps) ?? 0;
  const even = steps.filter((step) => Math.abs(step - usual) < 0.08 * usual);
  return steps.length >= FEWEST_TYPED_WORDS && even.length >= 0.8 * steps.length ? TYPED_BLANK * usual : 0;
}

export interface RowSource {
  /** What the lines were made of. */
  items: readonly SeenItem[];
  /** The names of the bold fonts. */
  boldFonts: ReadonlySet<string>;
  rulings?: Barriers;
}

/** The rows of lines that are in reading order. */
export function rowsOf(lines: readonly PlacedLine[], { items, boldFonts, rulings }: RowSource): FlowRow[] {
  const rows: FlowRow[] = [];
  const typedBlank = widestTypedBlank(items);
  const isBold = (line: TextLine) =>
    line.items.every((index) => items[index].heavy || boldFonts.has(items[index].fontName));
  for (const { line, left, right, baseline } of lines) {
    const text = withSingleBlanks(line.text).trim();
    const piece = { text, words: wordsOf(line, items), left, right, size: line.size, bold: isBold(line) };
    const row = rows.at(-1);
    const last = row?.pieces.at(-1);
    const isMark = last && Math.min(last.text.length, piece.text.length) <= LONGEST_MARK;
    const tolerance = isMark ? 0.45 * Math.max(row!.size, line.size) : 0.25 * Math.min(row?.size ?? 0, line.size);
    if (!row || !last || Math.abs(row.baseline - baseline) > tolerance || left < last.left) {
      rows.push({ pieces: [piece], baseline, left, right, size: line.size, written: line.items[0] });
      continue;
    }
    const isBehindMarker = row.pieces.length === 1 && (LONE_MARK.test(last.text) || FOOTNOTE_NUMBER.test(last.text));
    const gap = left - last.right;
    const widestBlank = Math.max(PIECE_GAP * line.size, typedBlank);
    if (gap < widestBlank && !crossesVerticalRuling(rulings, last.right, left, baseline, line.size)) {
      const isNote = row.pieces.length === 1 && FOOTNOTE_NUMBER.test(last.text) && row.size < LARGEST_MARK * line.size;
      last.text += `${isNote || gap > NARROWEST_BLANK * line.size ? ' ' : ''}${piece.text}`;
      last.words.push(...piece.words);
      last.right = Math.max(last.right, right);
      last.bold &&= piece.bold;
    } else row.pieces.push(piece);
    row.right = Math.max(row.right, right);
    row.size = isBehindMarker ? line.size : Math.max(row.size, line.size);
  }
  return rows.map(joinRow);
}

/** A bullet or number that a tab sets apart from its text. */
const LONE_MARK = /^(?:[•●▪◦‣∙·∗*■□○☐☑☒–—-]|\(?(?:\d{1,3}|[a-z]|[ivx]{1,4})[.)])$/i;
export const SECTION_NUMBER = /^(?:(?:\d{1,3}|[A-Z])\.)*(?:\d{1,3}|[A-Z])\.?$/;
/** Dots or lines that lead from a text to what belongs to it; `LEADER_PART` is one with blanks between its dots. */
const LEADER = /(?:\.{4,}|…{2,}|_{4,}|·{4,})$/;
const LEADER_PART = /^[.…·]{1,3}$/;
const FEWEST_LEADER_PARTS = 4;
/** As in "von … bis unter … Jahren". */
const BEFORE_VALUE = /^(?:von|ab|bis|unter|über)$/i;
/** In text sizes; dots further apart stand for numbers that aren't known, each in its own column. */
const WIDEST_LEADER_GAP = 1.5;

export const withWords = (piece: FlowPiece, words: FlowWord[]): FlowPiece => ({
  ...piece,
  words,
  text: words.map(({ text }) => text).join(' '),
  left: words[0].left,
  right: words[words.length - 1].right,
});

export const withPieces = (row: FlowRow, pieces: FlowPiece[]): FlowRow => ({
  ...row,
  pieces,
  left: pieces[0].left,
  right: pieces[pieces.length - 1].right,
});

/** No table, and no label that stands for itself. */
export const isTextRow = (part: FlowPart | undefined): part is FlowRow =>
  part !== undefined && 'pieces' in part && !part.isLabel;

/** A gap to fill in, as on a worksheet ("Der ______ frisst Gras."): behind it, the text goes on. */
function isGapInText(words: readonly string[], index: number): boolean {
  if (!LEADER.test(words[index]) || index === words.length - 1 || /^\P{L}*\d/u.test(words[index + 1])) return false;
  // As in "ab 20 €".
  if (isNumeric(words.slice(index + 1).join(' '))) return false;
  if (words[index].endsWith('_')) return true;
  return index === 0 || (/^\p{Ll}/u.test(words[index + 1]) && index < words.length - 2);
}

/** Parts a row where dots lead from one text to the next. Those that lead to nothing are a place to write on, and stay. */
function withoutLeaders(row: FlowRow): FlowRow {
  const all = row.pieces.flatMap((piece) => piece.words.map((word) => ({ word, piece })));
  const isNear = (index: number) =>
    index > 0 && index < all.length && all[index].word.left - all[index - 1].word.right < WIDEST_LEADER_GAP * row.size;
  const isDot = all.map(({ word }, index) => LEADER_PART.test(word.text) && (isNear(index) || isNear(index + 1)));
  const isLeader = isDot.map((dot, index) => {
    if (!dot) return false;
    const [start, found] = [isDot.lastIndexOf(false, index), isDot.indexOf(false, index)];
    const end = found < 0 ? isDot.length : found;
    const isBeforeGap = end < all.length && all[end].piece !== all[end - 1].piece;
    // A dot by itself stands for a number that isn't known.
    const isValue =
      end - start === 2 && (all[start]?.piece !== all[index].piece || BEFORE_VALUE.test(all[start]?.word.text ?? ''));
    return end - start > (isBeforeGap ? 1 : FEWEST_LEADER_PARTS) && !isValue;
  });
  if (!isLeader.includes(true) && !all.some(({ word }) => LEADER.test(word.text))) return row;
  if (isLeader.at(-1) || LEADER.test(all[all.length - 1].word.text)) return row;
  const words = all.map(({ word }) => word.text);
  if (words.some((_, index) => isGapInText(words, index))) return row;
  const pieces: { piece: FlowPiece; words: FlowWord[] }[] = [];
  let isParted = true;
  for (const [index, { word, piece }] of all.entries()) {
    const text = word.text.replace(LEADER, '');
    if (text && !isLeader[index]) {
      // The first dot of the leader often follows the text without a blank. Behind a full stop, dots without blanks begin.
      const open = isLeader[index + 1] ? text.replace(/(?<=\p{L})\.$/u, '') : text;
      // Its last one can touch the next text, where no room was left for more.
      const clean = isLeader[index - 1] ? open.replace(/^\.(?=\S)/, '') : open;
      if (isParted || pieces.at(-1)!.piece !== piece) pieces.push({ piece, words: [] });
      pieces.at(-1)!.words.push({ ...word, text: clean });
      isParted = false;
    }
    if (isLeader[index] || text !== word.text) isParted = true;
  }
  if (pieces.length === 0) return row;
  return { ...row, pieces: pieces.map(({ piece, words }) => withWords(piece, words)), hasLeader: true };
}

/** Rows that look like those of a table and are none: items of lists and headings with a number. */
function joinRow(row: FlowRow): FlowRow {
  const { pieces } = row;
  const [{ text: mark, bold }] = pieces;
  const isNumbered = pieces.length === 2 && (LONE_MARK.test(mark) || (SECTION_NUMBER.test(mark) && bold));
  if (!isNumbered || pieces[1].left - pieces[0].right >= 5 * row.size) return withoutLeaders(row);
  const words = pieces.flatMap((piece) => piece.words);
  return { ...row, pieces: [{ ...withWords(pieces[0], words), bold: pieces.every((piece) => piece.bold) }] };
}
