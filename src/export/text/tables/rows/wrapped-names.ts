/** Rows of price lists and menus whose text takes several lines: tabs or dots lead to the price beside the last one. */

import { median } from '../../../../formats/arithmetic.ts';
import { joinBlockLines } from '../../../../pdf/text/page-blocks.ts';
import type { FlowPiece, FlowRow } from '../../flow-rows.ts';
import { isNumeric } from '../cells/numeric-text.ts';
import { isInBrackets } from '../table-columns.ts';
import { type CentredRow, distance } from './centred-rows.ts';
import {
  NARROWEST_PITCH,
  NEARER_THAN_ROWS,
  OPEN_END,
  WIDEST_INDENT as WIDEST_HANGING_INDENT,
  WIDEST_PITCH,
} from './table-rows.ts';

const MOST_LINES = 5;
/** In text sizes; the further lines of a text can stand to either side of its first. */
const WIDEST_INDENT = 3;
/** In text sizes: the sentences above a list without dots go on further to the right than its prices. */
const FARTHEST_END = 3;
const BLANK = 0.25;
/** Of the room before the price, where the text keeps clear of that. */
const LEAST_FILLED = 0.7;

/** In points. */
const SAME_EDGE = 1;
const AMOUNT = /^[-−–]?\d[\d.]*,\d\d(?: ?€)?$/;

/** As in "12 500". */
const MOST_WORDS_OF_PRICE = 2;

const isPriced = ({ pieces, parts }: CentredRow) => {
  const values = pieces.slice(1);
  return !parts && values.length > 0 && values.every(({ text }) => /\d/.test(text) && isNumeric(text));
};

/** In text sizes. */
const SMALLEST_INDENT = 0.3;
const SAME_INDENT = 0.2;

/**
 * Whether a name goes on further in, as the lines of one text hang below its first; several rows that stand further in are
 * those of a group. `end` is where the longest names end.
 */
function hangs(above: FlowPiece, below: FlowPiece, next: FlowRow | undefined, end: number): boolean {
  const indent = (below.left - above.left) / below.size;
  if (indent < SMALLEST_INDENT || indent > WIDEST_HANGING_INDENT) return false;
  if (next && Math.abs(next.left - below.left) < SAME_INDENT * below.size) return false;
  const [word] = below.words;
  return (
    isInBrackets(above.text, below.text) || above.right + BLANK * below.size + word.right - word.left > end + SAME_EDGE
  );
}

/** Whether a row goes on with the line above, which holds nothing else and broke off at the edge of its text. */
function goesOn(
  upper: CentredRow,
  lower: CentredRow,
  row: CentredRow,
  { usual, end, next }: { usual: number; end: number; next: CentredRow | undefined },
): boolean {
  const [[above, ...others], [below]] = [upper.pieces, lower.pieces];
  if (others.length > 0 || upper.parts || above.size !== below.size || above.bold !== below.bold) return false;
  const pitch = distance(upper, lower);
  if (pitch < NARROWEST_PITCH || pitch > WIDEST_PITCH) return false;
  if (Math.abs(above.left - below.left) > WIDEST_INDENT * below.size || /[.:!?]$/.test(above.text)) return false;
  if (![above, below].every(({ text }) => /\p{L}/u.test(text))) return false;
  // A name can stand as near to its price as words do, and so can the numbers of several columns.
  const last = above.words.at(-1)!.text;
  const numbers = row.pieces.slice(1).flatMap((piece) => piece.words);
  const isValue = AMOUNT.test(last) || (numbers.length > MOST_WORDS_OF_PRICE && isNumeric(last));
  if (Math.abs(above.right - row.right) < SAME_EDGE && isValue) return false;
  if (!row.hasLeader && above.right - row.right > FARTHEST_END * below.size) return false;
  if (hangs(above, below, next, end)) return true;
  const [word] = below.words;
  const isWithin = /^\p{Ll}/u.test(below.text) || OPEN_END.test(above.text);
  // Above several columns of numbers it can be a remark on the rows below.
  const isOfList = row.hasLeader || row.pieces.length === 2;
  if (above.right + BLANK * below.size + word.right - word.left > row.right) return isWithin || isOfList;
  const isLong = above.right - row.left > LEAST_FILLED * (row.pieces[1].left - row.left);
  return row.hasLeader === true && isLong && (isWithin || pitch < NEARER_THAN_ROWS * usual);
}

/** Joins each such text. Its place is that of its last line, because the others may run on above the price. */
export function joinWrappedNames(rows: readonly CentredRow[]): CentredRow[] {
  const priced = rows.map(isPriced);
  const usual =
    median(rows.flatMap((row, index) => (priced[index] && priced[index - 1] ? distance(rows[index - 1], row) : []))) ??
    0;
  const end = Math.max(...rows.flatMap(({ pieces }, index) => (priced[index] ? pieces[0].right : [])));
  const joined: CentredRow[] = [];
  for (const [index, row] of rows.entries()) {
    const lines = [row];
    while (priced[index] && lines.length < MOST_LINES) {
      const above = joined.at(-1);
      if (!above || !goesOn(above, lines[0], row, { usual, end, next: rows[index + 1] })) break;
      lines.unshift(joined.pop()!);
    }
    if (lines.length === 1) {
      joined.push(row);
      continue;
    }
    const [first, ...others] = row.pieces;
    const text = joinBlockLines(lines.map(({ pieces }) => pieces[0].text));
    const name = { ...first, text, words: [{ text, left: first.left, right: first.right }] };
    joined.push({ ...row, pieces: [name, ...others], baseline: lines[0].baseline, parts: lines });
  }
  return joined;
}
