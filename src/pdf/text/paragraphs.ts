/** The lines that belong to one paragraph, for editing, change suggestions and flowing exports. */

import { withoutSubsetTag } from '../fonts/subset-tag.ts';
import { type PlacedLine, placeLine, sharedWidth } from './placed-lines.ts';
import { readingOrder } from './reading-order.ts';
import type { Barriers, RulingLine } from './tables/rulings.ts';
import type { TextLine } from './text-lines.ts';

/**
 * The start of a list item: a bullet, "1.", "(3)", "a)", "iv." and the like, followed by a blank, but not by the month
 * of a date or an abbreviation such as "i. A.". Letters of symbol fonts, which only they can show, are bullets too.
 */
export const LIST_MARKER_PATTERN =
  /^\s*(?!\d{1,2}\.\s(?:Januar|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember)\b)(?:(?:[•‣◦▪▫■□●○–—∙⁃▶►▷▸➢➤➔→⇒✓✔✗✘❖◆◇★☐☑☒-]|\(?\d{1,3}[.)]|\(?[A-Za-z](?!\.\s[A-Za-z]\.)[.)]|[ivxIVX]{1,4}(?!\.\s[A-Za-z]\.)\.)\s|[\uf020-\uf0ff])/;

/** As in "1.2 Die Miete". Prices and times look the same: only where it stands shows that it begins a clause. */
export const CLAUSE_NUMBER = /^\s*\d{1,2}(?:\.\d{1,2}){1,3}\.?(?:\s|$)/;

/** Whether two lines part "z. B." or the like, whose second letter begins its line as that of a list does. */
export const partAbbreviation = (above: string, text: string): boolean =>
  /(?:^|\s)[dimsuz]\.\s*$/.test(above) && /^\s*\p{L}\. /u.test(text);

/** An entry of a table of contents or a price list: dots or underscores that lead to a page number or an amount. */
export const LEADS_TO_NUMBER =
  /(?:[.…·_]\s?){4,}\s*(?:[\divxlc.-]{1,8}|[€$£]?\s?\d[\d.,–-]*\s?(?:[€$£]|EUR|Euro|CHF)?)$/i;

/** Shares of the size by which the distances of a paragraph's lines may differ. */
const PITCH_SLACK = 0.2;
/** Where one sentence ends and another begins, less of a gap is a new paragraph: on full pages they stand close together. */
const SENTENCE_SLACK = 0.1;
const ENDS_SENTENCE = /[.!?:][)"'“”‘’«»]*\s*$/;
const BEGINS_SENTENCE = /^\s*["'„“‚‘«»(]*[\p{Lu}\d§]/u;

const NUMBER_ALONE = /^\s*\d{1,3}\.\s*$/;

/** On the same height, as the text of a list's item behind its number. */
function hasTextBehind(lines: readonly TextLine[], { origin: [x, y], dir: [ux, uy], width, size }: TextLine): boolean {
  return lines.some(({ origin }) => {
    const [dx, dy] = [origin[0] - x, origin[1] - y];
    const gap = ux * dx + uy * dy - width;
    return Math.abs(ux * dy - uy * dx) < 0.3 * size && gap > 0 && gap < 4 * size;
  });
}

/** Whether a horizontal border lies strictly between two baselines (`y1` the upper) and reaches into the given width. */
export function crossesHorizontalRuling(
  barriers: Barriers | undefined,
  y1: number,
  y2: number,
  xFrom: number,
  xTo: number,
): boolean {
  if (!barriers) return false;
  return barriers.horizontal.some(({ at, from, to }) => y2 + 0.5 < at && at < y1 - 0.5 && from < xTo && to > xFrom);
}

/**
 * The paragraph around a line, top to bottom; at least the line itself. Its first line may be indented, its lines keep
 * one distance and one left edge, and a short line that ends a sentence, a list marker or a border closes it.
 */
export function findParagraphLines(lines: readonly TextLine[], line: TextLine, barriers?: Barriers): TextLine[] {
  const column = columnAround(lines, line)
    .filter((other) => isParallel(other, line) && Math.abs(other.size - line.size) < 0.12 * line.size)
    .map((other) => placeLine(other, line.dir))
    .sort((a, b) => b.baseline - a.baseline);
  const candidates = withoutCellsBeside(column, placeLine(line), barriers);
  const start = candidates.findIndex((candidate) => candidate.line === line);
  if (start < 0) return [line];

  let [first, last] = [start, start];
  let pitch: number | undefined;
  let leftEdge: number | undefined;

  /** Whether the lines at `upper` and the one below it belong together, given the paragraph with `candidate`. */
  const join = (upper: number, candidate: number): boolean => {
    const members = candidates.slice(Math.min(first, candidate), Math.max(last, candidate) + 1);
    const widest = Math.max(...members.map((member) => member.line.width));
    const [above, below] = [candidates[upper], candidates[upper + 1]];
    if (!mayJoin(above, below, { size: line.size, pitch, leftEdge, widest, barriers })) return false;
    if (NUMBER_ALONE.test(below.line.text) && hasTextBehind(lines, below.line)) return false;
    if (beginsIndented(above, below, candidates[upper + 2])) return false;
    if (endsItem(above, below, candidates)) return false;
    const isBetweenSentences = ENDS_SENTENCE.test(above.line.text) && BEGINS_SENTENCE.test(below.line.text);
    const slack = isBetweenSentences ? SENTENCE_SLACK : PITCH_SLACK;
    if ((isBetweenSentences || pitch === undefined) && belongsElsewhere(candidates, upper, line.size, slack, barriers))
      return false;
    pitch ??= above.baseline - below.baseline;
    leftEdge ??= below.left;
    return true;
  };
  while (last + 1 < candidates.length && join(last, last + 1)) last++;
  while (first > 0 && join(first - 1, first - 1)) first--;
  return candidates.slice(first, last + 1).map((placed) => placed.line);
}

/**
 * A table's row whose other cells have a single line each, at whatever height beside the wrapped text: these would part
 * its lines. With several heights beside it, the lines may be rows that no border parts.
 */
function withoutCellsBeside(
  column: readonly PlacedLine[],
  line: PlacedLine,
  barriers: Barriers | undefined,
): readonly PlacedLine[] {
  const { baseline, left, right } = line;
  const { dir, size } = line.line;
  if (!barriers || Math.abs(dir[1]) >= 0.01) return column;
  const borders = barriers.horizontal
    .filter(({ from, to }) => from < left + 1 && to > right - 1)
    .filter((ruling) => !column.some((other) => underlines(ruling, other)));
  const top = Math.min(...borders.map(({ at }) => (at > baseline ? at : Infinity)));
  const bottom = Math.max(...borders.map(({ at }) => (at < baseline ? at : -Infinity)));
  if (top - bottom === Infinity) return column;
  const beside = column.filter(
    (other) => other.baseline < top && other.baseline > bottom && sharedWidth(other, line) <= 0,
  );
  const heights = beside.map((other) => other.baseline);
  const isOneRow = Math.max(...heights) - Math.min(...heights) < 0.3 * size;
  return isOneRow ? column.filter((other) => !beside.includes(other)) : column;
}

/**
 * Whether one of two neighbouring lines stands clearly nearer to its other neighbour. Otherwise the answer would
 * depend on the line that was asked for.
 */
function belongsElsewhere(
  lines: readonly PlacedLine[],
  upper: number,
  size: number,
  slack: number,
  barriers: Barriers | undefined,
): boolean {
  const distance = lines[upper].baseline - lines[upper + 1].baseline;
  return [upper - 1, upper + 1].some((index) => {
    const [above, below] = [lines[index], lines[index + 1]];
    if (!above || !below || distance - (above.baseline - below.baseline) <= slack * size) return false;
    const widest = Math.max(above.line.width, below.line.width);
    return mayJoin(above, below, { size, pitch: undefined, leftEdge: undefined, widest, barriers });
  });
}

/**
 * Whether a paragraph begins with an indent below one that is a single line, such as a salutation: both begin at the same
 * place, and only the line below them shows the indent.
 */
function beginsIndented(above: PlacedLine, line: PlacedLine, next: PlacedLine | undefined): boolean {
  if (!next || LIST_MARKER_PATTERN.test(next.line.text) || next.line.startsItem) return false;
  const { size, text } = line.line;
  const indent = line.left - next.left;
  const pitches = [above.baseline - line.baseline, line.baseline - next.baseline];
  const isEven = Math.abs(pitches[0] - pitches[1]) < SENTENCE_SLACK * size && pitches[1] < 1.75 * size;
  const goesOn = !ENDS_SENTENCE.test(text) && line.right > next.right - size;
  const isOneLine = Math.abs(above.left - line.left) < 0.1 * size && above.right < line.right - size;
  return isOneLine && isEven && goesOn && indent > 0.8 * size && indent < 3 * size;
}

/** Whether an item or clause ends, as the next word would have had room, and other text goes on left of its own. */
function endsItem(above: PlacedLine, below: PlacedLine, column: readonly PlacedLine[]): boolean {
  const { size, text, startsItem } = above.line;
  if (!startsItem && above.left - below.left < 0.5 * size) return false;
  if (!ENDS_SENTENCE.test(text) || !BEGINS_SENTENCE.test(below.line.text)) return false;
  const edge = Math.max(...column.map(({ right }) => right));
  const [word] = below.line.text.trim().split(/\s/);
  return above.right + (word.length / below.line.text.length) * below.line.width + size < edge;
}

interface ParagraphSoFar {
  size: number;
  pitch: number | undefined;
  leftEdge: number | undefined;
  /** Width of the widest line, the one in question included. */
  widest: number;
  barriers: Barriers | undefined;
}

function mayJoin(upper: PlacedLine, lower: PlacedLine, paragraph: ParagraphSoFar): boolean {
  const { size, pitch, leftEdge, widest, barriers } = paragraph;
  const distance = upper.baseline - lower.baseline;
  if (distance <= 0.8 * size || distance > 1.75 * size) return false;
  if (pitch !== undefined && Math.abs(distance - pitch) > PITCH_SLACK * size) return false;

  if (!isInSameFont(upper.line, lower.line) && !goesOnInFont(upper.line, lower.line, widest)) return false;

  if (sharedWidth(upper, lower) <= -size) return false;
  const edge = leftEdge ?? lower.left;
  if (Math.abs(lower.left - edge) > 0.5 * size) return false;
  if (upper.left - edge > 3 * size) return false;
  if (leftEdge === undefined && lower.left - upper.left > 0.5 * size) return false;

  const upperText = upper.line.text.trim();
  const closes = /[.:!?;]$/.test(upperText) || !/\s/.test(upperText);
  if (widest > 0 && upper.line.width < 0.62 * widest && closes) return false;
  // The mark of an item may stand apart from its text; but a sentence may also end in "14.".
  const lowerText =
    upper.line.width > 0.8 * widest && !closes ? lower.line.text.replace(NUMBER_ALONE, '') : lower.line.text;
  const hasMarker = LIST_MARKER_PATTERN.test(`${lowerText} `) && !partAbbreviation(upperText, lowerText);
  if (lower.line.startsItem || hasMarker || LEADS_TO_NUMBER.test(upperText)) return false;
  // The number hangs left of the text of the clause above, which has ended.
  const isOutdented = upper.left - lower.left > 0.5 * size;
  if (isOutdented && /[.:!?;,]$/.test(upperText) && CLAUSE_NUMBER.test(lower.line.text)) return false;

  if (!barriers || Math.abs(upper.line.dir[1]) >= 0.01) return true;
  const borders = barriers.horizontal.filter((ruling) => !underlines(ruling, upper) && !runsThrough(ruling, lower));
  const from = Math.max(upper.left, lower.left);
  const to = Math.min(upper.right, lower.right);
  return !crossesHorizontalRuling({ ...barriers, horizontal: borders }, upper.baseline, lower.baseline, from, to);
}

/** A line may begin with a word in italics, or with a ligature from another font. */
function isInSameFont(upper: TextLine, lower: TextLine): boolean {
  const [main, other] = [upper, lower].map(({ typefaces }) => typefaces?.[0]);
  if (main && main === other) return true;
  const [first, second] = [upper, lower].map(({ fontName, fonts = [] }) => ({
    opening: withoutSubsetTag(fontName),
    all: fonts.map(withoutSubsetTag),
  }));
  if (!first.opening || !second.opening || first.opening === second.opening) return true;
  if (first.all.length === 0 || second.all.length === 0) return false;
  const areMixed = first.all.length > 1 && second.all.length > 1;
  return first.all[0] === second.all[0] || (areMixed && first.all.some((font) => second.all.includes(font)));
}

/** A full line may end in the middle of words in italics, which then fill the next one, or the other way round. */
function goesOnInFont(upper: TextLine, lower: TextLine, widest: number): boolean {
  if (upper.width < 0.8 * widest || /[.:!?;]$/.test(upper.text.trim())) return false;
  const [first, second] = [upper, lower].map(({ fonts = [] }) => fonts.map(withoutSubsetTag));
  return (first.length > 1 || second.length > 1) && first.some((font) => second.includes(font));
}

/** Whether a line is drawn close under words of the text, as below links, and not around it. */
function underlines({ at, from, to }: RulingLine, { line, left, right, baseline }: PlacedLine): boolean {
  const isClose = at < baseline && at > baseline - 0.35 * line.size;
  return isClose && from > left - 1 && to < right + 1;
}

/** Under a footnote mark that is a link, or through words that are struck out. */
function runsThrough({ at }: RulingLine, { line, baseline }: PlacedLine): boolean {
  return at > baseline && at < baseline + 0.45 * line.size;
}

function isParallel(a: TextLine, b: TextLine): boolean {
  return a.dir[0] * b.dir[0] + a.dir[1] * b.dir[1] > 0.99;
}

const columnsOfLines = new WeakMap<readonly TextLine[], TextLine[][]>();

/** The visible lines that share a column of running text with this one. A table is no column: all of it belongs together. */
export function columnAround(lines: readonly TextLine[], line: TextLine): TextLine[] {
  const known = columnsOfLines.get(lines) ?? [];
  columnsOfLines.set(lines, known);
  let column = known.find((members) => members.includes(line));
  if (!column && line.text.trim()) {
    const parallel = lines.filter((other) => other.text.trim() && isParallel(other, line));
    const stretches = readingOrder(parallel.map((other) => placeLine(other, line.dir)));
    known.push(...stretches.map(({ lines: placed }) => placed.map((member) => member.line)));
    column = known.find((members) => members.includes(line));
  }
  return column ?? [];
}
