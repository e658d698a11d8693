/**
 * Where a few short lines stand in columns below a wide one, the engine reads across them and mixes their sentences. What
 * it took for one line is parted at the gap between texts that run on below themselves, and each is read for itself.
 */

import { median } from '../../formats/arithmetic.ts';
import { isBeside } from './letter-rows.ts';
import type { PixelBox, RecognizedLine } from './words.ts';

/** What a line shows between two gaps that run down the page. */
interface Piece {
  line: RecognizedLine;
  words: RecognizedLine['words'];
  box: PixelBox;
  strip: number;
  /** Whether it goes on with the text above it, which had no more room. Where that ends a sentence, it may begin anew. */
  goesOn: 'yes' | 'no' | 'maybe';
  /** Whether its first word, or the last one above it, stands in the middle of a sentence. */
  isWithin: boolean;
  /** The pieces below each other that go on like this, from the first one on. */
  text: Piece[];
}

type Span = [from: number, to: number];

/** In heights of a line: the narrowest gap between columns, and the widest room between two of their lines. */
const [NARROWEST_GAP, WIDEST_ROOM] = [0.8, 1.1];
/** How much wider than the blanks beside it that gap is; justified lines have wide ones, too. */
const WIDER_THAN_BLANKS = 1.5;
const FEWEST_ROWS = 2;

const heightOf = ({ bbox, rowAttributes }: RecognizedLine) => rowAttributes?.rowHeight || bbox.y1 - bbox.y0;
const textOf = (words: RecognizedLine['words']) => words.map(({ text }) => text.trim()).join(' ');

const around = (words: RecognizedLine['words']): PixelBox => ({
  x0: Math.min(...words.map(({ bbox }) => bbox.x0)),
  y0: Math.min(...words.map(({ bbox }) => bbox.y0)),
  x1: Math.max(...words.map(({ bbox }) => bbox.x1)),
  y1: Math.max(...words.map(({ bbox }) => bbox.y1)),
});

/** The gaps between the words of a line. */
const blanksOf = ({ words }: RecognizedLine): Span[] =>
  words.slice(1).map(({ bbox }, index) => [words[index].bbox.x1, bbox.x0]);

/** What the words of a line leave of a gap; the widest part of it. */
function freePart([from, to]: Span, { words }: RecognizedLine): Span {
  const inside = words.filter(({ bbox }) => bbox.x0 < to && bbox.x1 > from).sort((a, b) => a.bbox.x0 - b.bbox.x0);
  const ends = [from, ...inside.map(({ bbox }) => bbox.x1)];
  const parts = ends.map((end, index): Span => [end, inside[index]?.bbox.x0 ?? to]);
  return parts.sort((a, b) => b[1] - b[0] - (a[1] - a[0]))[0];
}

/** Whether the line has words on both sides, and between them far more room than anywhere else. */
function isAcross(line: RecognizedLine, [from, to]: Span): boolean {
  const blanks = blanksOf(line);
  const gap = blanks.find(([start, end]) => start <= from && end >= to);
  const usual = median(blanks.filter((blank) => blank !== gap).map(([start, end]) => end - start)) ?? 0;
  return gap !== undefined && gap[1] - gap[0] > WIDER_THAN_BLANKS * usual;
}

/** The lines around one of `sorted` down which a gap of it runs. */
function linesAround(sorted: readonly RecognizedLine[], at: number, gap: Span): RecognizedLine[] {
  const height = heightOf(sorted[at]);
  const found = [sorted[at]];
  let free = gap;
  let [top, bottom] = [sorted[at].bbox.y0, sorted[at].bbox.y1];
  for (const step of [-1, 1]) {
    for (let i = at + step; sorted[i]; i += step) {
      const { bbox } = sorted[i];
      const rest = freePart(free, sorted[i]);
      const room = Math.max(top - bbox.y1, bbox.y0 - bottom);
      if (room > WIDEST_ROOM * height || rest[1] - rest[0] < NARROWEST_GAP * height) break;
      free = rest;
      [top, bottom] = [Math.min(top, bbox.y0), Math.max(bottom, bbox.y1)];
      found.push(sorted[i]);
    }
  }
  return found.filter((line) => line.words.length > 0);
}

/** The gaps that run down all of these lines. */
function gapsDown(lines: readonly RecognizedLine[]): Span[] {
  const height = median(lines.map(heightOf)) ?? 0;
  const boxes = lines.flatMap(({ words }) => words.map(({ bbox }) => bbox)).sort((a, b) => a.x0 - b.x0);
  const gaps: Span[] = [];
  let end = boxes[0].x1;
  for (const { x0, x1 } of boxes) {
    if (x0 - end >= NARROWEST_GAP * height) gaps.push([end, x0]);
    end = Math.max(end, x1);
  }
  return gaps;
}

const SENTENCE_GOES_ON = /^\p{Ll}{2}/u;
const SENTENCE_IS_OPEN =
  /(?:^|\s)(?:de[rnms]|die|das|(?:ein|ihr|sein)(?:e[rnms]?)?|und|oder|mit|vo[nmr]|bis|i[nm]|a[nm]|auf|aus|zu[mr]?|für|nach|ohne|bei|weil|dass)$/i;
const FEWEST_WORDS = 3;

/** Finds what goes on with the text above it, which filled its column. */
function findSentences(column: readonly Piece[]): void {
  const right = Math.max(...column.map(({ box }) => box.x1));
  for (const [index, piece] of column.entries()) {
    const above = column[index - 1];
    piece.text = [piece];
    if (!above) continue;
    const height = heightOf(piece.line);
    const [first] = piece.words;
    const isFull = above.box.x1 + (first.bbox.x1 - first.bbox.x0) + 0.2 * height > right;
    const isNear = piece.box.y0 - above.box.y1 < NARROWEST_GAP * height;
    const end = textOf(above.words);
    piece.isWithin = SENTENCE_GOES_ON.test(first.text) || SENTENCE_IS_OPEN.test(end);
    const isSentence = above.words.length >= FEWEST_WORDS || piece.isWithin;
    if (isFull && isNear && isSentence) piece.goesOn = /[.:!?]$/.test(end) ? 'maybe' : 'yes';
    if (piece.goesOn === 'no') continue;
    above.text.push(piece);
    piece.text = above.text;
  }
}

function piecesOf(lines: readonly RecognizedLine[], gaps: readonly Span[]): Piece[] {
  const pieces = lines.flatMap((line) => {
    const strips = line.words.map(({ bbox }) => gaps.filter(([, to]) => bbox.x0 >= to).length);
    return [...new Set(strips)].map((strip): Piece => {
      const words = line.words.filter((_, index) => strips[index] === strip);
      return { line, words, box: around(words), strip, goesOn: 'no', isWithin: false, text: [] };
    });
  });
  pieces.sort((a, b) => a.box.y0 - b.box.y0);
  for (let strip = 0; strip <= gaps.length; strip++) findSentences(pieces.filter((piece) => piece.strip === strip));
  return pieces;
}

/** Of a line's height: how far texts of a row stand from the same height, and their middles from each other, twice over. */
const [OFF_HEIGHT, OFF_CENTRE] = [0.12, 0.6];
/** Of a word's height: what these letters take below the line. */
const [DESCENDS, DESCENT] = [/[gjpqyQ,;()]/, 0.22];

/** The height on which a text stands. */
function footOf({ words }: Piece): number {
  const feet = words.map(({ text, bbox: { y0, y1 } }) => (DESCENDS.test(text) ? y1 - DESCENT * (y1 - y0) : y1));
  return median(feet) ?? 0;
}

/** The middle of a text, twice over. */
const middleOf = ({ text }: Piece) => text[0].box.y0 + text[text.length - 1].box.y1;

/** Whether two texts are centred beside each other, as in the cells of some tables. */
const areCentred = (one: Piece, other: Piece) =>
  Math.abs(middleOf(one) - middleOf(other)) < OFF_CENTRE * heightOf(one.line);

/** In rows: that of a text beside which another column may begin something else. */
const LEAST_LENGTH = 3;

const beginsWithin = (one: Piece, other: Piece) =>
  one.goesOn === 'no' && other.goesOn === 'yes' && !areCentred(one, other);

const MOSTLY = 2 / 3;

/** Whether a text of so many rows runs on in a column. In a list of words, lines begin like that wherever the last one ended. */
function hasSentence(column: readonly Piece[], rows: number): boolean {
  const within = column.filter(({ isWithin }) => isWithin);
  const further = within.filter(({ goesOn }) => goesOn === 'yes');
  return further.length > MOSTLY * within.length && further.some(({ text }) => text.length >= rows);
}

/** How the texts on both sides of a gap stand to each other. */
function compare(left: readonly Piece[], right: readonly Piece[]) {
  const pairs = left.flatMap((one) =>
    right.filter((other) => isBeside(one.box, other.box)).map((other) => [one, other] as const),
  );
  const [first, second] = [left, right].map((side) => hasSentence(side, LEAST_LENGTH));
  const goOn = pairs.map((pair) => pair.filter(({ goesOn }) => goesOn === 'yes').length);
  const begin = pairs.map((pair) => pair.filter(({ goesOn }) => goesOn === 'no').length);
  const steps = pairs.map(([one, other]) => footOf(one) - footOf(other));
  const usual = median(steps) ?? 0;
  const isOff = (step: number, index: number) =>
    Math.abs(step - usual) > OFF_HEIGHT * Math.min(...pairs[index].map(({ line }) => heightOf(line)));
  return {
    pairs: pairs.length,
    /** Reading across mixes two sentences. */
    mixed: hasSentence(left, 2) && hasSentence(right, 2) ? goOn.filter((count) => count === 2).length : 0,
    /** Something begins in the middle of the other's sentence, as it never does in the rows of a table. */
    uneven: pairs.filter(([one, other]) => (first && beginsWithin(other, one)) || (second && beginsWithin(one, other)))
      .length,
    /** Not counting the first. */
    even: goOn.filter((count, index) => count === 0 && begin[index] > 0).length - 1,
    /** Texts with lines of their own, which don't stand on those beside them. */
    off: steps.filter(isOff).length,
  };
}

const [STREET, TOWN] = [/\p{L}.*\s\d{1,4}\s?[a-z]?$|^Postfach/u, /^(?:[A-Z]{1,2}-)?\d{4,5} \p{Lu}/u];
/** What names the parts of an address in a form, whose rows stay together. */
const LABEL = /:$|(?:stra(?:ß|ss)e|ort|plz|anschrift|adresse)\b[^\d]*$/i;

/** In rows: what may follow on the town, such as the country and a telephone number. */
const MOST_BELOW_TOWN = 3;

/** Whether a column is a single address, as in a letter beside its date and the sender's numbers. */
function hasAddress(column: readonly Piece[], before: readonly Piece[]): boolean {
  const towns = column.filter(({ words }, index) => index > 0 && TOWN.test(textOf(words)));
  if (towns.length !== 1) return false;
  const town = column.indexOf(towns[0]);
  if (column.length - town - 1 > MOST_BELOW_TOWN) return false;
  const isLabelled = (piece: Piece) =>
    before.some(({ box, words }) => isBeside(box, piece.box) && LABEL.test(textOf(words)));
  return STREET.test(textOf(column[town - 1].words)) && !column.slice(town - 1, town + 1).some(isLabelled);
}

const FEWEST_WORDS_OF_BLOCK = 2;

/** Whether the texts beside an address are read by themselves, too: names and their numbers are rows. */
const areBlocks = (...columns: (readonly Piece[])[]) =>
  columns.every((column) => (median(column.map(({ words }) => words.length)) ?? 0) >= FEWEST_WORDS_OF_BLOCK);

type Order = 'columns' | 'cells' | undefined;

/** How the texts on the two sides of each gap are read: side after side, cell after cell, or across. */
function ordersOf(pieces: readonly Piece[], gaps: readonly Span[]): Order[] {
  const strips = [...gaps, undefined].map((_, strip) => pieces.filter((piece) => piece.strip === strip));
  const areAddressed = strips.some((strip, index) => hasAddress(strip, strips[index - 1] ?? []));
  return gaps.map((_, index) => {
    const [left, right] = [strips[index], strips[index + 1]];
    const { pairs, mixed, uneven, even, off } = compare(left, right);
    if (uneven > 0 && off >= Math.max(FEWEST_ROWS, even, pairs / 2)) return 'columns';
    // Two columns may happen to begin one paragraph on the same height.
    if (mixed > 0) return even - uneven >= FEWEST_ROWS ? 'cells' : 'columns';
    if (uneven >= FEWEST_ROWS && uneven > even) return 'columns';
    const isAddress = hasAddress(left, strips[index - 1] ?? []) || hasAddress(right, left);
    return areAddressed && (isAddress || areBlocks(left, right)) ? 'columns' : undefined;
  });
}

/** Parts of the same line that are read together are one again. */
function joined(pieces: readonly Piece[]): RecognizedLine[] {
  const lines = new Map<RecognizedLine, RecognizedLine['words']>();
  for (const { line, words } of pieces) lines.set(line, [...(lines.get(line) ?? []), ...words]);
  return [...lines].map(([line, words]) => {
    if (words.length === line.words.length) return line;
    return { ...line, words: words.sort((a, b) => a.bbox.x0 - b.bbox.x0), bbox: around(words) };
  });
}

/** From each row on in which all texts begin. */
function rowsOfCells(pieces: readonly Piece[]): Piece[][] {
  const rows: Piece[][] = [];
  for (const piece of pieces) {
    const row = pieces.filter(({ box }) => isBeside(box, piece.box));
    const begins =
      row.length > 1 &&
      row[0] === piece &&
      row.every(({ goesOn }) => goesOn !== 'yes') &&
      row.some(({ goesOn }) => goesOn === 'no');
    if (begins || rows.length === 0) rows.push([]);
    rows[rows.length - 1].push(piece);
  }
  return rows;
}

/** The same lines in the order in which they are read; `undefined` where they are read across. */
function readInColumns(lines: readonly RecognizedLine[]): RecognizedLine[] | undefined {
  const gaps = gapsDown(lines);
  const pieces = piecesOf(lines, gaps);
  const orders = ordersOf(pieces, gaps);
  const isCrossed = (gap: Span) => lines.filter((line) => isAcross(line, gap)).length >= FEWEST_ROWS;
  if (!orders.some((order, index) => order && isCrossed(gaps[index]))) return undefined;
  const columnOf = ({ strip }: Piece) => orders.slice(0, strip).filter(Boolean).length;
  const rows = orders.includes('columns') ? [pieces] : rowsOfCells(pieces);
  return rows.flatMap((row) =>
    [...new Set(row.map(columnOf))]
      .sort((a, b) => a - b)
      .flatMap((column) => joined(row.filter((piece) => columnOf(piece) === column))),
  );
}

/** How many rows the engine read apart at a gap. */
function rowsApart(lines: readonly RecognizedLine[], [from, to]: Span): number {
  const right = lines.filter(({ bbox }) => bbox.x0 >= to);
  return lines.filter((line) => line.bbox.x1 <= from && right.some((other) => isBeside(line.bbox, other.bbox))).length;
}

/** Gives the lines in the order in which they are read, those that reach over columns of text parted. */
export function inTextColumns(lines: readonly RecognizedLine[]): RecognizedLine[] {
  let ordered = [...lines];
  const sorted = lines.filter(({ words }) => words.length > 0).sort((a, b) => a.bbox.y0 - b.bbox.y0);
  const done = new Set<RecognizedLine>();
  const tried = new Set<string>();
  for (const [index, line] of sorted.entries()) {
    for (const gap of blanksOf(line)) {
      if (done.has(line) || gap[1] - gap[0] < NARROWEST_GAP * heightOf(line) || !isAcross(line, gap)) continue;
      const area = linesAround(sorted, index, gap);
      const [free] = gapsDown(area).filter(([from, to]) => from >= gap[0] && to <= gap[1]);
      // Most lines of an area lead to it again.
      if (!free || tried.has(free.join())) continue;
      tried.add(free.join());
      const across = area.filter((other) => isAcross(other, free));
      if (across.length < Math.max(FEWEST_ROWS, rowsApart(area, free)) || area.some((other) => done.has(other)))
        continue;
      const read = readInColumns(area);
      if (!read) continue;
      const at = ordered.findIndex((other) => across.includes(other));
      const before = ordered.slice(0, at).filter((other) => !area.includes(other));
      ordered = [...before, ...read, ...ordered.slice(at).filter((other) => !area.includes(other))];
      for (const other of area) done.add(other);
    }
  }
  return ordered;
}
