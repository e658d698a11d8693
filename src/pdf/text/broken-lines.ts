/**
 * Lines that came in pieces become whole again: around footnote marks, and in justified text of narrow columns, whose
 * gaps can be as wide as those between the columns of a table.
 */

import { LONE_MARKER, type PlacedLine, placeLine } from './placed-lines.ts';
import type { Barriers } from './tables/rulings.ts';
import { crossesVerticalRuling, type TextLine } from './text-lines.ts';

/** Shares of the text size. */
const WIDEST_GAP = 4;
/** Text closer than this is one line anyway. */
const ONE_LINE_GAP = 0.95;
const LARGEST_MARK = 0.85;
const HIGHEST_MARK = 0.55;
const WIDEST_SENTENCE_GAP = 1.8;
const SAME_GAP = 0.12;
const SAME_EDGE = 0.15;
const DEEPEST_INDENT = 3;
/** With the distance of a thesis or a draft, and a font of tall letters. */
const LONGEST_PITCH = 2.1;

const LIST_MARK = /^\s*(?:[•●▪◦‣∙·○■□–-]|\(?(?:\d{1,3}|[a-z])[.)])\s+(?=\S)/;
const ENDS_SENTENCE = /[.!?:]["”’“)\]]?\s*$/;

/** Pieces on one baseline with even gaps, from left to right; most often just one. */
interface Row {
  pieces: PlacedLine[];
  left: number;
  right: number;
  baseline: number;
  size: number;
}

/** The lines of a page with those put together that came in pieces; everything else stays as it is. */
export function joinBrokenLines(lines: readonly TextLine[], barriers?: Barriers): TextLine[] {
  const joined = joinPieces(lines, (parallel) => inRows(parallel).flatMap((row) => aroundMarks(row, barriers)));
  const stretched = joinPieces(joined, (parallel) => stretchedLines(parallel, barriers));
  return joinPieces(stretched, (parallel) => justifiedLines(parallel, barriers));
}

/** `find` gives lists of pieces that make one line each, from lines of one direction. */
function joinPieces(lines: readonly TextLine[], find: (lines: PlacedLine[]) => PlacedLine[][]): TextLine[] {
  const whole = new Map<TextLine, TextLine | null>();
  for (const pieces of byDirection(lines).flatMap(find)) {
    for (const { line } of pieces) whole.set(line, null);
    whole.set(pieces[0].line, joinLine(pieces));
  }
  return lines.flatMap((line) => (whole.has(line) ? (whole.get(line) ?? []) : line));
}

function joinLine(pieces: readonly PlacedLine[]): TextLine {
  const [first, ...rest] = pieces;
  // Programs may set the numbers of a list a little larger than its text.
  const sized = rest.length > 0 && LIST_MARK.test(`${first.line.text.trim()} ${rest[0].line.text}`) ? rest : pieces;
  return {
    ...first.line,
    text: pieces.map(({ line }) => line.text.trim()).join(' '),
    width: pieces[pieces.length - 1].right - first.left,
    size: Math.max(...sized.map(({ line }) => line.size)),
    items: pieces.flatMap(({ line }) => line.items),
    fonts: [...new Set(pieces.flatMap(({ line }) => line.fonts ?? line.fontName))],
  };
}

function byDirection(lines: readonly TextLine[]): PlacedLine[][] {
  const groups = new Map<string, PlacedLine[]>();
  for (const line of lines) {
    if (!line.text.trim()) continue;
    const key = line.dir.map((part) => part.toFixed(2)).join();
    const group = groups.get(key) ?? [];
    groups.set(key, group);
    group.push(placeLine(line, group[0]?.line.dir));
  }
  return [...groups.values()];
}

/** Behind the number or bullet of a list item, which stands a narrow gap before the first word. */
const wordCount = ({ line }: PlacedLine) => line.text.replace(LIST_MARK, '').split(/\s+/).length;
const sameSize = (a: number, b: number) => Math.max(a, b) / Math.min(a, b) < 1.3;

/** What stands on one baseline, from left to right, and the raised marks that may stand between. */
interface BaselineRow {
  pieces: PlacedLine[];
  marks: PlacedLine[];
}

function inRows(lines: readonly PlacedLine[]): BaselineRow[] {
  const rows: BaselineRow[] = [];
  const sorted = [...lines].sort((a, b) => b.baseline - a.baseline);
  for (let start = 0, end = 0, near = 0; start < sorted.length; start = end) {
    const { baseline, line } = sorted[start];
    while (end < sorted.length && baseline - sorted[end].baseline < SAME_EDGE * line.size) end++;
    while (sorted[near].baseline - baseline > HIGHEST_MARK * line.size) near++;
    const marks = sorted.slice(near, start).filter((mark) => mark.line.size < LARGEST_MARK * line.size);
    rows.push({ pieces: sorted.slice(start, end).sort((a, b) => a.left - b.left), marks });
  }
  return rows;
}

/** The gap between two pieces without the marks in it, and their share; null when the pieces can't be of one line. */
function gapBetween(last: PlacedLine, next: PlacedLine, marks: PlacedLine[], barriers: Barriers | undefined) {
  const { size, dir, origin } = next.line;
  const gap = next.left - last.right;
  if (gap <= 0 || gap > WIDEST_GAP * size || !sameSize(last.line.size, size)) return null;
  const isUpright = Math.abs(dir[1]) < 0.01;
  if (isUpright && crossesVerticalRuling(barriers, origin[0] - gap, origin[0], origin[1], size)) return null;
  const between = marks.filter(({ left, right }) => left > last.right - 1 && right < next.left + 1);
  const filled = between.reduce((total, mark) => total + mark.right - mark.left, 0);
  return { free: gap - filled, filled };
}

function aroundMarks({ pieces, marks }: BaselineRow, barriers: Barriers | undefined): PlacedLine[][] {
  const lines: PlacedLine[][] = [];
  for (const piece of marks.length > 0 ? pieces : []) {
    const line = lines.at(-1);
    const gap = line && gapBetween(line[line.length - 1], piece, marks, barriers);
    if (gap && gap.filled > 0 && gap.free < ONE_LINE_GAP * piece.line.size) line.push(piece);
    else lines.push([piece]);
  }
  return lines.filter((line) => line.length > 1);
}

/** In text sizes. Programs make the blanks of a justified line exactly alike. */
const EXACT = 0.03;
const LEAST_VARIETY = 0.1;
const FEWEST_WORDS_BEFORE_REST = 4;

/**
 * Whether the words differ in width and the gaps between them don't: in the columns of a table, a longer word leaves a
 * narrower gap before or behind it.
 */
function areStretched(pieces: readonly PlacedLine[]): boolean {
  const widths = pieces.map(({ left, right }) => right - left);
  const differ = (some: readonly number[]) =>
    Math.max(...some) - Math.min(...some) > LEAST_VARIETY * pieces[0].line.size;
  return pieces.length > 2 && differ(widths.slice(1)) && differ(widths.slice(0, -1));
}

/** The words with exactly the same gaps between them, however wide these are. */
function wordsWithSameGaps({ pieces }: BaselineRow, barriers: Barriers | undefined): Row[] {
  const runs: PlacedLine[][] = [];
  let gap = Number.NaN;
  for (const piece of pieces) {
    const { size, dir, origin } = piece.line;
    const last = runs.at(-1)?.at(-1);
    const next = last && wordCount(last) === 1 && wordCount(piece) === 1 ? piece.left - last.right : Number.NaN;
    const isParted =
      !(next > 0) ||
      !sameSize(last!.line.size, size) ||
      (Math.abs(dir[1]) < 0.01 && crossesVerticalRuling(barriers, origin[0] - next, origin[0], origin[1], size));
    const run = runs.at(-1);
    if (run && !isParted && (run.length === 1 || Math.abs(next - gap) < EXACT * size)) run.push(piece);
    // Behind a bullet or a number, the gap is that of a tab.
    else if (run?.length === 2 && !isParted) runs.push([run.pop()!, piece]);
    else runs.push([piece]);
    gap = next;
  }
  return runs.map((run) => ({
    ...{ pieces: run, left: run[0].left, right: run[run.length - 1].right },
    ...{ baseline: run[0].baseline, size: run[0].line.size },
  }));
}

/** Lines of few words in a column that they fill, as before a long word that isn't divided, or before a break in a paragraph. */
function stretchedLines(lines: PlacedLine[], barriers: Barriers | undefined): PlacedLine[][] {
  const rows = inRows(lines).flatMap((row) => wordsWithSameGaps(row, barriers));
  const gapOf = ({ pieces: [first, second] }: Row) => second.left - first.right;
  const isMark = ({ pieces }: Row) => pieces.length === 1 && LONE_MARKER.test(pieces[0].line.text);
  // A blank that is hardly wider or narrower belongs to the same line.
  const isWhole = (row: Row) =>
    !rows.some((other) => {
      if (isMark(other)) return false;
      const gap = Math.max(other.left - row.right, row.left - other.right);
      const isBeside = Math.abs(other.baseline - row.baseline) < SAME_EDGE * row.size;
      return other !== row && isBeside && Math.abs(gap - gapOf(row)) < SAME_GAP * row.size;
    });
  const stretched = new Set(rows.filter((row) => areStretched(row.pieces) && holdsWords(row) && isWhole(row)));
  const isText = (row: Row) => stretched.has(row) || (row.pieces.length === 1 && wordCount(row.pieces[0]) > 3);
  return [...stretched].flatMap((row) => {
    const hasSameStart = (other: Row) => Math.abs(other.left - row.left) < SAME_EDGE * row.size;
    const fills = rows.some(
      (other) => other !== row && isText(other) && hasSameStart(other) && fillsSameColumn(row, other),
    );
    const beginsText = (other: Row) =>
      isNear(row, other) && isText(other) && Math.abs(other.left - row.left) < DEEPEST_INDENT * row.size;
    // The rest of a short paragraph can be a single word.
    const isRest = (other: Row) =>
      row.pieces.length >= FEWEST_WORDS_BEFORE_REST &&
      other.baseline < row.baseline &&
      isNear(row, other) &&
      hasSameStart(other) &&
      /^\p{Ll}/u.test(other.pieces[0].line.text);
    return fills && rows.some((other) => beginsText(other) || isRest(other)) ? [row.pieces] : [];
  });
}

const FEWEST_WORDS_OF_TEXT = 3;
/** Fewer may end or begin at one place by chance. */
const FEWEST_LINES_OF_COLUMN = 3;

/** Whether lines of text end before a gap and others begin behind it: it parts two columns, however narrow it is. */
function findGutters(lines: readonly PlacedLine[]): (last: PlacedLine, next: PlacedLine) => boolean {
  const [starts, ends] = [new Map<number, number>(), new Map<number, number>()];
  const note = (edges: Map<number, number>, x: number) => edges.set(Math.round(x), (edges.get(Math.round(x)) ?? 0) + 1);
  for (const line of lines.filter((each) => wordCount(each) >= FEWEST_WORDS_OF_TEXT)) {
    note(starts, line.left);
    note(ends, line.right);
  }
  const isEdge = (edges: ReadonlyMap<number, number>, x: number) =>
    (edges.get(Math.floor(x)) ?? 0) + (edges.get(Math.floor(x) + 1) ?? 0) >= FEWEST_LINES_OF_COLUMN;
  return (last, next) => isEdge(ends, last.right) && isEdge(starts, next.left);
}

function justifiedLines(lines: PlacedLine[], barriers: Barriers | undefined): PlacedLine[][] {
  const isGutter = findGutters(lines);
  const rows = inRows(lines).flatMap((row) => evenRows(row, barriers, isGutter));
  const joined = new Set(rows.filter((row) => row.pieces.length > 2 && isJustified(row, rows)));
  const isText = (row: Row) => joined.has(row) || (row.pieces.length === 1 && wordCount(row.pieces[0]) > 3);
  // Two words far apart say little by themselves: the line next to them has to be running text.
  const isPair = (row: Row) =>
    row.pieces.length === 2 && rows.some((other) => isNear(row, other) && fillsSameColumn(row, other) && isText(other));
  return [...joined, ...rows.filter(isPair)].map(({ pieces }) => pieces);
}

/** Cuts a row where its gaps change. */
function evenRows(
  { pieces, marks }: BaselineRow,
  barriers: Barriers | undefined,
  isGutter: ReturnType<typeof findGutters>,
): Row[] {
  const rows: Row[] = [];
  let gap: number | null = null;
  for (const piece of pieces) {
    const row = rows.at(-1);
    const last = row?.pieces.at(-1);
    const next = last && !isGutter(last, piece) ? gapBetween(last, piece, marks, barriers) : null;
    // Where one gap is this wide, no piece holds a narrow one.
    const isWide = next && next.free > ONE_LINE_GAP * piece.line.size;
    const isWord = !isWide || (wordCount(last!) === 1 && wordCount(piece) === 1) || next.filled > 0;
    // Behind a sentence some leave two blanks, or more room than between words.
    const isSentence =
      isWide && next.free < WIDEST_SENTENCE_GAP * piece.line.size && ENDS_SENTENCE.test(last!.line.text);
    if (row && next && (isWord || isSentence) && (gap === null || Math.abs(next.free - gap) < SAME_GAP * row.size)) {
      row.pieces.push(piece);
      row.right = piece.right;
      gap = next.free;
    } else if (row?.pieces.length === 2 && next && isWord && LONE_MARKER.test(row.pieces[0].line.text)) {
      // Behind a bullet or a number, the gap is that of a tab.
      const [mark, word] = row.pieces;
      rows[rows.length - 1] = { ...row, pieces: [mark], right: mark.right };
      rows.push({ ...row, pieces: [word, piece], left: word.left, right: piece.right });
      gap = next.free;
    } else {
      const { left, right, baseline, line } = piece;
      rows.push({ pieces: [piece], left, right, baseline, size: line.size });
      gap = null;
    }
  }
  for (const row of rows) {
    const isBehind = ({ left }: PlacedLine) => left > row.right - 1 && left < row.right + 0.4 * row.size;
    row.right = Math.max(row.right, ...marks.filter(isBehind).map(({ right }) => right));
  }
  return rows;
}

function fillsSameColumn({ left, right, size }: Row, other: Row): boolean {
  return Math.abs(other.right - right) < SAME_EDGE * size && Math.abs(other.left - left) < DEEPEST_INDENT * size;
}

function isNear({ baseline, size }: Row, other: Row): boolean {
  return other.baseline !== baseline && Math.abs(other.baseline - baseline) < LONGEST_PITCH * size;
}

/** Most of its pieces hold words; in the rows of a table numbers prevail. */
const holdsWords = ({ pieces }: Row) =>
  pieces.filter(({ line }) => /\p{Ll}/u.test(line.text)).length * 2 >= pieces.length;

/** Whether the row fills its column like another one does, and the lines next to it run through its gaps. */
function isJustified(row: Row, rows: readonly Row[]): boolean {
  const { pieces } = row;
  if (!holdsWords(row)) return false;
  if (!rows.some((other) => other !== row && holdsWords(other) && fillsSameColumn(row, other))) return false;
  const near = rows.filter((other) => isNear(row, other));
  const crossed = pieces.slice(1).filter((piece, index) => {
    const middle = (pieces[index].right + piece.left) / 2;
    return near.some((other) => other.pieces.some((text) => text.left < middle && middle < text.right));
  });
  return crossed.length * 2 >= pieces.length - 1;
}
