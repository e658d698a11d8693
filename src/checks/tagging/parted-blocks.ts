/** Divides what stands so close that it was taken for one block: a heading and its table, paragraphs that only an indent parts, notes. */

import { median } from '../../formats/arithmetic.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { joinBlockLines, type PageBlocks } from '../../pdf/text/page-blocks.ts';
import { LEADS_TO_NUMBER } from '../../pdf/text/paragraphs.ts';
import { LONE_MARKER, placeLine } from '../../pdf/text/placed-lines.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { isBulletOf } from './drawn-bullets.ts';

type Block = PageBlocks['blocks'][number];

export type TaggedBlock = Block & { isFormula?: boolean };

interface Row {
  lines: TextLine[];
  text: string;
  size: number;
  left: number;
  right: number;
  baseline: number;
}

function rowOf(lines: TextLine[]): Row {
  const placed = lines.map((line) => placeLine(line));
  return {
    lines,
    text: lines.map((line) => line.text.trim()).join(' '),
    size: Math.max(...lines.map((line) => line.size)),
    left: placed[0].left,
    right: placed[placed.length - 1].right,
    baseline: placed[placed.length - 1].baseline,
  };
}

/** A raised mark is in the row of the text behind it. */
function rowsOf({ lines }: Block): Row[] {
  const rows: TextLine[][] = [];
  for (const line of lines) {
    const last = rows.at(-1)?.at(-1);
    const rise = last ? Math.abs(placeLine(last).baseline - placeLine(line).baseline) : Number.POSITIVE_INFINITY;
    if (last && rise < 0.6 * Math.max(last.size, line.size)) rows.at(-1)!.push(line);
    else rows.push([line]);
  }
  return rows.map(rowOf);
}

function partBlock(block: Block, begins: (row: Row, above: Row) => boolean): Block[] {
  const rows = rowsOf(block);
  const parts: Row[][] = [];
  for (const [index, row] of rows.entries()) {
    if (index === 0 || begins(row, rows[index - 1])) parts.push([row]);
    else parts.at(-1)!.push(row);
  }
  if (parts.length === 1) return [block];
  return parts.map((part, index) => {
    const [{ baseline, size }] = part;
    const text = joinBlockLines(part.map((row) => row.text));
    const lines = part.flatMap((row) => row.lines);
    return index === 0 ? { ...block, text, lines } : { kind: 'paragraph', text, top: baseline + size, lines };
  });
}

/** Or the table would be read before the text that stands above it. */
export function partAtTables(text: PageBlocks, isInTable: (line: TextLine) => boolean): void {
  const isRow = ({ lines }: Row) => lines.some(isInTable);
  text.blocks = text.blocks.flatMap((block) => partBlock(block, (row, above) => isRow(row) !== isRow(above)));
}

/** The items of a list whose bullets are drawn, as browsers do, read like one paragraph, or like the item around them. */
export function partAtBullets(text: PageBlocks, bullets: readonly Rect[]): void {
  if (bullets.length === 0) return;
  const isItem = (row: Row) => bullets.some((bullet) => isBulletOf(bullet, row));
  text.blocks = text.blocks.flatMap((block) =>
    block.kind === 'heading'
      ? [block]
      : partBlock(block, isItem).map((part) => (isItem(rowsOf(part)[0]) ? { ...part, kind: 'item' as const } : part)),
  );
}

/** A number that stands alone before the row of its text, as in lists whose numbers are set in a type of their own. */
const leadsRow = (block: Block, next: Block | undefined) => {
  if (!next || next.kind === 'heading' || !/^\d{1,2}$/.test(block.text.trim())) return false;
  const [mark, text] = [rowsOf(block)[0], rowsOf(next)[0]];
  return mark.right < text.left && Math.abs(mark.baseline - text.baseline) < 0.4 * text.size;
};

/** Brings them together with their texts, where they count from 1. */
export function joinNumbers(text: PageBlocks): void {
  const { blocks } = text;
  const lists: number[][] = [];
  for (const [index, block] of blocks.entries()) {
    if (!leadsRow(block, blocks[index + 1])) continue;
    const number = Number(block.text);
    if (number === 1) lists.push([index]);
    else if (lists.at(-1)?.length === number - 1 && lists.at(-1)!.at(-1) === index - 2) lists.at(-1)!.push(index);
  }
  const marks = new Set(lists.filter(({ length }) => length > 1).flat());
  text.blocks = blocks.flatMap((block, index) => {
    if (marks.has(index)) return [];
    const mark = marks.has(index - 1) && blocks[index - 1];
    if (!mark) return [block];
    return { ...block, kind: 'item', text: `${mark.text} ${block.text}`, lines: [...mark.lines, ...block.lines] };
  });
}

/** `starts` are the rows of the page at which the items of a list begin. */
export function partAtNumbers(text: PageBlocks, starts: readonly { y: number; size: number }[]): void {
  if (starts.length === 0) return;
  const isItem = ({ baseline, text: words }: Row) =>
    /^\d/.test(words) && starts.some(({ y, size }) => Math.abs(y - baseline) < 0.4 * size);
  text.blocks = text.blocks.flatMap((block) =>
    block.kind === 'heading'
      ? [block]
      : partBlock(block, isItem).map((part) => (isItem(rowsOf(part)[0]) ? { ...part, kind: 'item' as const } : part)),
  );
}

/** Rows of the page, or a part of their width, whose pieces are read as one text. */
export interface JoinedRows {
  rows: readonly { y: number; size: number }[];
  left: number;
  right: number;
  isFormula?: boolean;
}

/** Makes one paragraph of each, and gives their blocks. */
export function joinRows(text: PageBlocks, joined: readonly JoinedRows[]): Set<Block> {
  const blocks = new Map<JoinedRows, Block>();
  if (joined.length === 0) return new Set();
  const groupOf = (row: Row) =>
    joined.find(
      ({ rows, left, right }) =>
        row.left > left - row.size &&
        row.right < right + row.size &&
        rows.some(({ y, size }) => Math.abs(y - row.baseline) < 0.4 * size),
    );
  text.blocks = text.blocks
    .flatMap((block) => partBlock(block, (row, above) => groupOf(row) !== groupOf(above)))
    .flatMap((part): Block[] => {
      const group = groupOf(rowsOf(part)[0]);
      const known = group && blocks.get(group);
      if (!group) return [part];
      const lines = [...(known?.lines ?? []), ...part.lines];
      const own = Object.assign(known ?? part, {
        kind: 'paragraph',
        isFormula: group.isFormula,
        lines,
        text: joinBlockLines(lines.map((line) => line.text)),
      });
      blocks.set(group, own);
      return known ? [] : [own];
    });
  return new Set(blocks.values());
}

const isSentenceEnd = (text: string) => /[.!?:]["“”»«)]*$/.test(text);

/** More room than between the lines of a paragraph, in text sizes; and a row that begins by so much further left. */
const PARAGRAPH_GAP = 0.3;
const OUTDENT = 0.8;

/** Behind a bullet or number that stands by itself. */
const textLeft = ({ lines, left }: Row) =>
  lines.length > 1 && LONE_MARKER.test(lines[0].text) ? placeLine(lines[1]).left : left;

/** The text below a list isn't part of its last item, nor are paragraphs one that have only little room between them. */
export function partAtGaps(text: PageBlocks): void {
  const rows = text.blocks.map(rowsOf);
  const distance = (row: Row, above: Row) => (above.baseline - row.baseline) / Math.max(above.size, row.size);
  const distances = rows.flatMap((own) => own.slice(1).map((row, index) => distance(row, own[index])));
  const usual = distances.sort((a, b) => a - b)[Math.floor(distances.length / 4)];
  const ends = new Map(
    text.stretches.flatMap(({ lines }) => {
      const end = Math.max(...lines.map(({ right }) => right));
      return lines.map(({ line }) => [line, end] as const);
    }),
  );
  const isShort = (row: Row) => (ends.get(row.lines[0]) ?? 0) - row.right > WIDEST_INDENT * row.size;
  const isLast = (row: Row) => isSentenceEnd(row.text) || isShort(row);
  const isLeftOf = (row: Row, left: number) => row.left < left - OUTDENT * row.size;
  const endsItem = (row: Row, above: Row) =>
    isLeftOf(row, above.left) ? isLast(above) : isLeftOf(row, textLeft(above)) && isShort(above);
  text.blocks = text.blocks.flatMap((block) => {
    if (block.kind === 'heading') return [block];
    const isItem = block.kind === 'item';
    return partBlock(
      block,
      (row, above) =>
        (isLast(above) && distance(row, above) > usual + PARAGRAPH_GAP) || (isItem && endsItem(row, above)),
    );
  });
}

/** In text sizes. */
const [LEAST_INDENT, WIDEST_INDENT] = [0.8, 3.5];
const SAME_EDGE = 0.1;

const isEntry = ({ text }: Row) => LEADS_TO_NUMBER.test(text);

/** Paragraphs between which there is no room: the entries of a table of contents, and indented ones as in books. */
export function partCloseParagraphs(text: PageBlocks): void {
  text.blocks = text.blocks.flatMap((block) => {
    if (block.kind !== 'paragraph') return [block];
    if (rowsOf(block).some(isEntry)) return partBlock(block, (_, above) => isEntry(above));
    const rows = rowsOf(block);
    const edge = Math.min(...rows.map(({ left }) => left));
    const end = Math.max(...rows.map(({ right }) => right));
    const isAtEdge = ({ left, size }: Row) => left - edge < SAME_EDGE * size;
    const indented = rows.filter((row) => !isAtEdge(row));
    const isEven = indented.every(
      ({ left, size }) =>
        Math.abs(left - indented[0].left) < SAME_EDGE * size &&
        left - edge > LEAST_INDENT * size &&
        left - edge < WIDEST_INDENT * size,
    );
    // Where all lines but the first are indented, they hang below it.
    if (!isEven || !rows.slice(1).some(isAtEdge)) return [block];
    const isEnd = (row: Row) => isSentenceEnd(row.text) || end - row.right > WIDEST_INDENT * row.size;
    return partBlock(block, (row, above) => !isAtEdge(row) && isEnd(above));
  });
}

/** In text sizes; widths of words are estimated by their letters. */
const SPARE_ROOM = 1;
const FEWEST_WORDS = 4;

/** The first lines of rows that end a paragraph: the next word would have had room behind them, as the other rows show. */
function endsOfParagraphs(rows: readonly Row[]): Set<TextLine> {
  const edge = Math.max(...rows.map(({ right }) => right));
  const hasRoom = rows.slice(1).map((next, index) => {
    const [word] = next.text.split(' ');
    const width = ((next.right - next.left) * word.length) / next.text.length;
    return rows[index].right + width + SPARE_ROOM * next.size < edge;
  });
  // A short line alone can be one of an address.
  const isSentence = (index: number) =>
    isSentenceEnd(rows[index].text) &&
    /^["„“»«(]?\p{Lu}/u.test(rows[index + 1].text) &&
    (rows[index].text.split(' ').length >= FEWEST_WORDS || hasRoom[index - 1] === false);
  return new Set(hasRoom.flatMap((isEnd, index) => (isEnd && isSentence(index) ? rows[index].lines[0] : [])));
}

/** Paragraphs in lists and letters often have no room between them at all. */
export function partAtSentenceEnds(text: PageBlocks): void {
  text.blocks = text.blocks.flatMap((block) => {
    if (block.kind === 'heading' || block.lines.length < 2) return [block];
    const ends = endsOfParagraphs(rowsOf(block));
    return ends.size > 0 ? partBlock(block, (_, above) => ends.has(above.lines[0])) : [block];
  });
}

/** Of the text; notes are smaller. */
const NOTE_SIZE = 0.95;

const bodySizeOf = ({ stretches }: Pick<PageBlocks, 'stretches'>) =>
  median(stretches.flatMap(({ lines }) => lines.map(({ line }) => line.size))) ?? 0;

/** Whether the rows are notes, whose numbers stand apart like the first cells of a table. */
export function areNotes(
  rows: readonly { number: string; size: number }[],
  text: Pick<PageBlocks, 'stretches'>,
): boolean {
  const limit = NOTE_SIZE * bodySizeOf(text);
  const first = Number(rows[0].number);
  return rows.every(
    ({ number, size }, index) => /^\d{1,3}$/.test(number) && Number(number) === first + index && size < limit,
  );
}

/** A note on the title or its author has a star, and comes before the first. */
const numberOf = (text: string) =>
  /^\s*[*∗†]/.test(text) ? 0 : Number(/^\s*(\d{1,3})(?=\s*(?:[^\s\d.,:%)]|$))/.exec(text)?.[1] ?? Number.NaN);

/** Each footnote is a paragraph that begins with its number, also where a program sets a tab behind it. */
export function partNotes(text: PageBlocks): void {
  const bodySize = bodySizeOf(text);
  const blocks: Block[] = [];
  let last = Number.NaN;
  const isNote = (row: Row, above?: Row) => {
    const number = numberOf(row.text);
    const isFirst = !above || above.size * NOTE_SIZE > row.size;
    if (row.size > NOTE_SIZE * bodySize || !(number === last + 1 || (isFirst && number >= 0))) return false;
    last = number;
    return true;
  };
  for (const block of text.blocks) {
    const before = blocks.at(-1);
    const mark = before && rowsOf(before).at(-1);
    const [first] = rowsOf(block);
    const isBehindMark =
      before &&
      mark &&
      /^\d{1,3}$/.test(mark.text) &&
      Number(mark.text) === last &&
      Math.abs(mark.baseline - first.baseline) < 0.5 * first.size &&
      first.left > mark.right;
    if (isBehindMark) {
      const rest = joinBlockLines([before.text, block.text]);
      blocks.splice(-1, 1, { ...before, text: rest, lines: [...before.lines, ...block.lines] });
      continue;
    }
    isNote(first);
    blocks.push(...partBlock(block, isNote));
  }
  text.blocks = blocks;
}
