/** Keeps words struck out in flowing text: without the line through them, an old price or clause would count again. */

import type { Box } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { itemSize } from '../layout/seen-page.ts';
import type { FlowBlock } from './flow-text.ts';
import { findStrikes } from './struck-words.ts';

interface Piece {
  text: string;
  isStruck: boolean;
}

/** A row of a page with struck words, in stretches that stand apart, such as the cells of a table. */
export type StruckRow = Piece[][];

/** In text sizes. */
const [SAME_HEIGHT, WIDEST_BLANK] = [0.3, 1];

export function struckRows(items: readonly PageTextItem[], strokes: readonly Box[]): StruckRow[] {
  const words = findStrikes(items, strokes).flatMap((strike) => strike.words);
  const rows: StruckRow[] = [];
  const done = new Set<PageTextItem>();
  for (const { item: struck } of words) {
    if (done.has(struck)) continue;
    const size = itemSize(struck);
    const row = items
      .filter(
        ({ transform: [a, b, , , , y] }) => a > 0 && b === 0 && Math.abs(y - struck.transform[5]) < SAME_HEIGHT * size,
      )
      .sort((a, b) => a.transform[4] - b.transform[4]);
    const stretches: StruckRow = [];
    let end = Number.NEGATIVE_INFINITY;
    for (const item of row) {
      done.add(item);
      const x = item.transform[4];
      if (x - end > WIDEST_BLANK * size) stretches.push([]);
      end = x + item.width;
      let at = 0;
      for (const word of words.filter((other) => other.item === item).sort((a, b) => a.start - b.start)) {
        // Two lines may run through the same word.
        if (word.start < at) continue;
        stretches.at(-1)!.push({ text: item.str.slice(at, word.start), isStruck: false });
        stretches.at(-1)!.push({ text: item.str.slice(word.start, word.end), isStruck: true });
        at = word.end;
      }
      stretches.at(-1)!.push({ text: item.str.slice(at), isStruck: false });
    }
    rows.push(stretches);
  }
  return rows;
}

/** Stand around struck words in the texts of blocks. Unicode has promised that no text holds them. */
const [START, END] = ['\ufdd0', '\ufdd1'];

export function struckPieces(text: string): Piece[] {
  return text
    .split(/(\ufdd0[^\ufdd0\ufdd1]*\ufdd1)/)
    .map((piece) => ({ text: piece.replace(/[\ufdd0\ufdd1]/g, ''), isStruck: piece.startsWith(START) }))
    .filter((piece) => piece.text);
}

/** What stays the same when lines are joined to paragraphs: all but blanks and hyphens. */
function lettersOf(text: string): { letters: string; places: number[] } {
  const letters: string[] = [];
  const places: number[] = [];
  for (let index = 0; index < text.length; index++) {
    if (/[\s\u00ad\u2010-]/.test(text[index])) continue;
    for (const letter of text[index].normalize('NFKC')) {
      letters.push(letter);
      places.push(index);
    }
  }
  return { letters: letters.join(''), places };
}

/** In letters; what is shorter may also stand inside another word. */
const LONG = 16;

interface Wanted {
  letters: string;
  /** Where the struck words stand in them. */
  struck: [from: number, to: number][];
  rows: StruckRow[];
}

/** Rows whose letters are the same are looked for together. */
function wantedOf(found: readonly { pieces: readonly Piece[]; row: StruckRow }[]): Wanted[] {
  const wanted = new Map<string, Wanted>();
  for (const { pieces, row } of found) {
    const struck: Wanted['struck'] = [];
    let letters = '';
    for (const { text, isStruck } of pieces) {
      const from = letters.length;
      letters += lettersOf(text).letters;
      if (isStruck && letters.length > from) struck.push([from, letters.length]);
    }
    const key = `${letters} ${struck}`;
    const same = wanted.get(key);
    if (same) same.rows.push(row);
    else if (struck.length > 0) wanted.set(key, { letters, struck, rows: [row] });
  }
  return [...wanted.values()];
}

const textsOf = (blocks: readonly FlowBlock[]) =>
  blocks.flatMap((block) => (block.kind === 'table' ? block.rows.flat() : block.text));

function withTexts(blocks: readonly FlowBlock[], texts: Iterator<string>): FlowBlock[] {
  const next = () => texts.next().value as string;
  return blocks.map((block) =>
    block.kind === 'table' ? { ...block, rows: block.rows.map((row) => row.map(next)) } : { ...block, text: next() },
  );
}

/**
 * Marks the struck words of these rows. The blocks no longer tell where on a page their texts stood, so each row is looked
 * for by its letters: as a whole, then by what stands apart in it. `note` gets the words that can't be told from others.
 */
export function withStruckWords(
  blocks: readonly FlowBlock[],
  rows: readonly StruckRow[],
  note: (text: string) => void,
): FlowBlock[] {
  if (rows.length === 0) return [...blocks];
  const texts = textsOf(blocks);
  const whole = texts.join('\n');
  const { letters, places } = lettersOf(whole);
  const isInWord = (place: number) => /[\p{L}\p{N}]/u.test(whole[place] ?? '');

  function findAll(text: string): number[] {
    const found: number[] = [];
    for (let at = letters.indexOf(text); at >= 0; at = letters.indexOf(text, at + text.length)) {
      const [first, last] = [places[at], places[at + text.length - 1]];
      if (text.length >= LONG || !(isInWord(first - 1) || isInWord(last + 1))) found.push(at);
    }
    return found;
  }

  const marks: [from: number, to: number][] = [];
  function mark(found: Parameters<typeof wantedOf>[0]): StruckRow[] {
    return wantedOf(found).flatMap((wanted) => {
      const starts = findAll(wanted.letters);
      if (starts.length !== wanted.rows.length) return wanted.rows;
      for (const start of starts)
        for (const [from, to] of wanted.struck) marks.push([places[start + from], places[start + to - 1] + 1]);
      return [];
    });
  }
  const parted = mark(rows.map((row) => ({ pieces: row.flat(), row })));
  const stretches = parted.flatMap((row) => row.filter((pieces) => pieces.some(({ isStruck }) => isStruck)));
  for (const row of mark(stretches.map((pieces) => ({ pieces, row: [pieces] })))) {
    note(row.flatMap((pieces) => pieces.flatMap(({ text, isStruck }) => (isStruck ? text : []))).join(' '));
  }

  marks.sort(([a], [b]) => a - b);
  let marked = '';
  let at = 0;
  for (const [from, to] of marks) {
    if (from < at) continue;
    const between = whole.slice(at, from);
    // Two rows of one sentence.
    if (at > 0 && !/[^ ]/.test(between)) marked = marked.slice(0, -END.length) + between;
    else marked += between + START;
    marked += whole.slice(from, to) + END;
    at = to;
  }
  return withTexts(blocks, splitLike(marked + whole.slice(at), texts));
}

/** The texts with their marks; some have line feeds of their own. */
function* splitLike(marked: string, texts: readonly string[]): Generator<string> {
  let at = 0;
  for (const { length } of texts) {
    const start = at;
    for (let left = length; left > 0; at++) if (marked[at] !== START && marked[at] !== END) left--;
    while (marked[at] === END) at++;
    yield marked.slice(start, at);
    at++;
  }
}
