/** Headings, lists, tables and paragraphs as somebody would have written them, from the rows of all pages. */

import { median } from '../../formats/arithmetic.ts';
import { mapBreathing } from '../../pdf/pause.ts';
import { arePageNumbers } from '../../pdf/text/contents.ts';
import { joinBlockLines, LIST_ITEM_START } from '../../pdf/text/page-blocks.ts';
import { partAbbreviation } from '../../pdf/text/paragraphs.ts';
import { sharedWidth } from '../../pdf/text/placed-lines.ts';
import { textWidthFractions } from '../../pdf/text/text-item-quad.ts';
import { areOwnLines, LONGEST_OWN_LINE } from '../own-lines.ts';
import { NOTE_START, SENTENCE_END, withoutHeaders } from './flow-headers.ts';
import { type FlowPage, type FlowPart, type FlowRow, isRow, WIDEST_PITCH } from './flow-rows.ts';
import type { FlowBlock, FlowTable, FlowTextBlock } from './flow-text.ts';
import { itemDepths } from './item-depths.ts';
import { type LeftOut, PAGE_NUMBER } from './left-out.ts';
import { CAPTION } from './tables/caption.ts';

/** What stands alone on its line. */
interface Line {
  text: string;
  left: number;
  right: number;
  baseline: number;
  size: number;
  bold: boolean;
  /** Where its second word begins. */
  textLeft: number;
  /** Of an item's first line: how many items it lies in. */
  depth?: number;
}

type Part = Line[] | FlowTable;

/** Also the numbers of lists inside lists: "bb)", "iii.". */
const BULLET = /^(?:[•●▪◦‣∙·∗■□○☐☑☒]|([a-z])\1\)|\(?[ivx]{2,4}[.)])\s/;
const startsItem = (text: string) => BULLET.test(text) || LIST_ITEM_START.test(text);
/** Only the number of a clause in another one can stand before a small letter, as "1.2.1 die Miete". */
const CLAUSE_START = /^(\d{1,2}(?:\.\d{1,2})*)\.?\s+(?:(?=[\p{Lu}„])|(?<=^\d+\.\d.*)(?=\p{Ll}))/u;
const DATE_START = /^\d{1,2}\.\s(?:Jan|Feb|März|Mrz|Apr|Mai|Jun|Jul|Aug|Sep|Okt|Nov|Dez|Quartal|Halbjahr|Jahrhundert)/;
/** Before the next line, which may go on with a month. */
const ENDS_WITH_DAY = /(?<!\S)\d{1,2}\.$/;
/** As in: „Nein!“ – and then the sentence goes on. */
const ENDS_WITH_QUOTE = /[.!?…]["”“»«]$/;
/** As in "09/2017 – 03/2021" and "seit 2021", before the stations of a CV. */
const PERIOD_START =
  /^(?:(?:seit|ab) (?:\d\d[/.])?(?:19|20)\d\d|(?:\d\d[/.])?(?:19|20)\d\d ?[–-] ?(?:\d\d[/.])?(?:(?:19|20)\d\d|heute))\s/;
/** In text sizes, of text that is set with double spacing. */
const WIDEST_EVEN_PITCH = 2.7;
const WIDEST_BLANK = 3;
const SMALLEST_INDENT = 0.8;
/** From a bullet to the text below its list. */
const SMALLEST_OUTDENT = 0.4;
const LARGEST_INDENT = 5;
/** Shorter lines are those of addresses and the like. */
const RUNNING_WORDS = 6;
const LONGEST_HEADING = 160;
const LONGEST_BOLD_HEADING = 100;

/** In text sizes: so far from a finished item, below its number, begins the text behind the list. */
const NEXT_IN_LIST = 1.6;

const wordCount = ({ text }: Line) => text.split(' ').length;
const letterCount = (text: string) => text.match(/\p{L}/gu)?.length ?? 0;

function lineOf({ pieces, left, right, baseline, size, hasLeader }: FlowRow): Line {
  const isTab = (index: number) => hasLeader || pieces[index].left - pieces[index - 1].right > WIDEST_BLANK * size;
  const text = pieces.map((piece, index) => (index === 0 ? '' : isTab(index) ? '\t' : ' ') + piece.text).join('');
  const second = pieces[0].words[1] ?? pieces[1];
  return {
    ...{ text, left, right, baseline, size },
    bold: pieces.every(({ bold }) => bold),
    textLeft: second?.left ?? left,
  };
}

/** Programs that write texts keep a number in one line with its unit or sign, as in "12 Monate" and "§ 3". */
const KEPT_TOGETHER = /^(?:§+\s\d\S*|\d(?:[\d.,]*\d)?\s\p{L}\S*)/u;

function firstWordWidth({ text, left, right }: Line): number {
  const wordEnd = KEPT_TOGETHER.exec(text)?.[0].length ?? text.search(/\s/);
  return (right - left) * (wordEnd < 0 || wordEnd === text.length ? 1 : textWidthFractions(text)[wordEnd]);
}

const FEWEST_FULL_LINES = 3;

/** Where lines end that fill their column. Where it is justified, a word that wasn't divided can stand out. */
function rightEdge(lines: readonly { right: number }[]): number {
  const rights = lines.map(({ right }) => right).sort((a, b) => b - a);
  const isShared = (right: number, index: number) => {
    const shared = rights.filter((other) => Math.abs(other - right) < 0.5).length;
    return shared >= FEWEST_FULL_LINES && shared > 2 * index;
  };
  return rights.find(isShared) ?? rights[0] ?? Number.NEGATIVE_INFINITY;
}

/** The next line's first word would have had room. */
const endsEarly = (line: Line, next: Line, edge: number) => line.right + firstWordWidth(next) + 0.3 * line.size < edge;

/** A number or dash also begins a line in the middle of a sentence. */
function isItemStart(line: Line, above: Line | undefined, edge: number): boolean {
  if (BULLET.test(line.text)) return true;
  if (!startsItem(line.text) || DATE_START.test(line.text)) return false;
  const isAside = above && /^[–—] \p{Ll}/u.test(line.text) && ENDS_WITH_QUOTE.test(above.text);
  if (isAside && !endsEarly(above, line, edge)) return false;
  if (above && partAbbreviation(above.text, line.text)) return false;
  const isInSentence = above && !SENTENCE_END.test(above.text) && !endsEarly(above, line, edge);
  return !isInSentence || startsItem(above.text);
}

/** Whether the numbers of two clauses follow each other, as 1.2 does on 1.1, and 2 and 1.2.1 on 1.2. */
function isNextClause(above: string, next: string): boolean {
  if (DATE_START.test(next)) return false;
  const [before = [], own = []] = [above, next].map((text) => CLAUSE_START.exec(text)?.[1].split('.').map(Number));
  if (before.length === 0 || own.length === 0 || before.length + own.length < 3) return false;
  const end = own.length - 1;
  const isSame = own.slice(0, end).every((number, index) => number === before[index]);
  return isSame && end <= before.length && own[end] === (before[end] ?? 0) + 1;
}

const SAME_PITCH = 0.05;
const FEWEST_PITCHES = 3;
/** In words; a full line of a narrow column has fewer than those of a page. */
const FEWEST_FULL_WORDS = 3;
/** In letters: such a word can fill the line of a narrow column by itself. */
const LONG_WORD = 20;

/** Between the full lines of a document that is set with wide spacing and what follows them, in text sizes. */
function widePitch(columns: readonly (readonly FlowPart[])[]): number | undefined {
  const pitches = columns.flatMap((parts) => {
    const edge = Math.max(...parts.filter(isRow).map(({ right }) => right));
    return parts.flatMap((part, index) => {
      const below = parts[index + 1];
      if (!isRow(part) || !isRow(below) || Math.abs(part.size - below.size) > 0.1 * part.size) return [];
      const [line, next] = [lineOf(part), lineOf(below)];
      const isFullLine = wordCount(line) >= FEWEST_FULL_WORDS && !endsEarly(line, next, edge);
      return isFullLine && line.baseline > next.baseline ? (line.baseline - next.baseline) / line.size : [];
    });
  });
  const usual = median(pitches) ?? 0;
  const alike = pitches.filter((pitch) => Math.abs(pitch - usual) < SAME_PITCH * usual);
  const isWide = usual > (1 - SAME_PITCH) * WIDEST_PITCH && usual < WIDEST_EVEN_PITCH;
  return isWide && alike.length >= FEWEST_PITCHES && 2 * alike.length >= pitches.length ? usual : undefined;
}

/** How the running text of the document is set. */
interface Setting {
  /** Wide spacing between its lines, in text sizes. */
  usual?: number;
  /** The distance between the lines of a paragraph in a text size, both in points; 0 if unknown. */
  pitchOf: (size: number) => number;
  /** Where the first lines of paragraphs begin, further in than the others. */
  indents: ReadonlySet<number>;
}

const sizeKey = (size: number) => Math.round(2 * size) / 2;

/** Learns from the places where a sentence goes on in the next line. */
function settingOf(columns: readonly (readonly FlowPart[])[]): Setting {
  const [distances, indents] = [new Map<number, number[]>(), new Set<number>()];
  for (const parts of columns) {
    const edge = rightEdge(parts.filter(isRow));
    for (const [index, part] of parts.entries()) {
      const below = parts[index + 1];
      if (!isRow(part) || !isRow(below) || sizeKey(part.size) !== sizeKey(below.size)) continue;
      const [line, next] = [lineOf(part), lineOf(below)];
      const isSentence = wordCount(line) >= RUNNING_WORDS && !SENTENCE_END.test(line.text) && !isNumbered(next);
      if (!isSentence || line.baseline <= next.baseline || endsEarly(line, next, edge)) continue;
      const all = distances.get(sizeKey(line.size));
      if (all) all.push(line.baseline - next.baseline);
      else distances.set(sizeKey(line.size), [line.baseline - next.baseline]);
      const indent = (line.left - next.left) / line.size;
      if (indent > SMALLEST_INDENT && indent < LARGEST_INDENT && !isNumbered(line) && /^\p{Ll}/u.test(next.text))
        indents.add(Math.round(line.left));
    }
  }
  const shares = [...distances].flatMap(([size, all]) => all.map((distance) => distance / size));
  // Asked for at the end of each paragraph.
  const pitches = new Map(Array.from(distances, ([size, all]) => [size, median(all)!]));
  const usualShare = median(shares) ?? 0;
  const pitchOf = (size: number) => pitches.get(sizeKey(size)) ?? usualShare * size;
  return { usual: widePitch(columns), pitchOf, indents };
}

const isNumbered = ({ text }: Line) => startsItem(text) || CLAUSE_START.test(text);

/** Whether a line begins a paragraph by its indent, or by the room above it. */
function startsParagraph(block: readonly Line[], next: Line, edge: number, { pitchOf, indents }: Setting): boolean {
  const [first, last] = [block[0], block[block.length - 1]];
  if (/^\p{Ll}/u.test(next.text) || dividesWord(last, next) || partsDate(last, next)) return false;
  const isEarly = endsEarly(last, next, edge);
  const isDone = SENTENCE_END.test(last.text) || isEarly;
  const isIndent = [-1, 0, 1].some((shift) => indents.has(Math.round(next.left) + shift));
  // Paragraphs of one line stand below each other.
  const isFurtherIn = next.left - last.left > SMALLEST_INDENT * next.size || (isEarly && block.length === 1);
  if (isDone && isIndent && isFurtherIn && !isNumbered(first)) return true;
  const isBelowMark = isNumbered(first) && next.left < first.textLeft - SMALLEST_INDENT * next.size;
  // In a sentence, a raised sign can make the distance larger.
  if (!isDone && !isBelowMark && wordCount(last) >= RUNNING_WORDS) return false;
  const own = block.length > 1 ? first.baseline - block[1].baseline : 0;
  const usual = pitchOf(last.size);
  return usual > 0 && last.baseline - next.baseline > Math.max(usual, own) + SMALLEST_ROOM * last.size;
}

/** As in "am 1." with "Oktober" in the next line. */
function partsDate(last: Line, next: Line): boolean {
  const day = ENDS_WITH_DAY.exec(last.text);
  return day !== null && DATE_START.test(`${day[0]} ${next.text}`);
}

/** Between two paragraphs, in text sizes and beside the distance of lines. */
const SMALLEST_ROOM = 0.25;

/** In text sizes, by which the number of a footnote can make its line higher. */
const HIGHER_BY_MARK = 0.35;
const RAISED = /[¹²³\u2070-\u2079]/;

/** "Name ________": lines of a form reach to one edge like text, but only a sentence goes on behind its gap. */
const TO_FILL_IN = /[_.…]{4,}\s*$/;

/** "☐ Mo ☐ Di ☐ Mi": choices beside each other, which are no item of a list either. */
const CHOICES = /[□☐☑☒][^□☐☑☒]*\p{L}[^□☐☑☒]*[□☐☑☒]/u;

/** Lines that may belong to one paragraph by their size, weight and distance. */
function goesOn(
  block: readonly Line[],
  next: Line,
  edge: number,
  { below, setting }: { below?: FlowRow; setting: Setting },
): boolean {
  const { usual = 0 } = setting;
  const last = block[block.length - 1];
  const distance = last.baseline - next.baseline;
  const pitch = block.length > 1 ? block[0].baseline - block[1].baseline : undefined;
  const evenPitch = pitch ?? (below && next.baseline - below.baseline);
  const isEven = evenPitch !== undefined && Math.abs(distance - evenPitch) < 0.1 * last.size;
  // The number of an item can be indented, as that of a paragraph in a law.
  const isOpen =
    block.length === 1
      ? !SENTENCE_END.test(last.text) && !endsEarly(last, next, edge)
      : Math.abs(next.left - last.left) < SMALLEST_INDENT * next.size;
  // Between short lines an even distance is that of paragraphs, such as the last ones of a letter.
  const isOwn = !pitch && below && SENTENCE_END.test(last.text) && endsEarly(next, lineOf(below), edge);
  const isItem = isNumbered(block[0]);
  const isDone = isItem && SENTENCE_END.test(last.text) && endsEarly(last, next, edge) && !partsDate(last, next);
  // Items can also go on below their numbers.
  const itemLeft = block.length > 1 ? last.left : last.textLeft;
  const isBehindList =
    isItem &&
    SENTENCE_END.test(last.text) &&
    next.left < itemLeft - SMALLEST_INDENT * next.size &&
    distance > NEXT_IN_LIST * next.size;
  const isOutside =
    isItem &&
    next.left < itemLeft - SMALLEST_INDENT * next.size &&
    endsEarly(last, next, edge) &&
    !/^\p{Ll}/u.test(next.text) &&
    !partsDate(last, next);
  // A raised number or a sign of another font can make the line that holds it higher.
  const isInSentence =
    wordCount(last) >= RUNNING_WORDS && !SENTENCE_END.test(last.text) && !endsEarly(last, next, edge);
  // Bold words that begin in one line and fill the next one are no heading.
  const isInPlainText = last.bold && block.length > 1 && !block[block.length - 2].bold;
  const more = distance / last.size - usual;
  const isUsual = Math.abs(more) < SAME_PITCH * usual || (more > 0 && more < HIGHER_BY_MARK && RAISED.test(next.text));
  const isSpaced =
    (isUsual || (isEven && !isOwn)) &&
    (wordCount(last) >= (isUsual ? FEWEST_FULL_WORDS : RUNNING_WORDS) || (isUsual && last.text.length >= LONG_WORD)) &&
    !endsEarly(last, next, edge);
  return (
    Math.abs(next.size - last.size) < 0.1 * last.size &&
    distance > 0 &&
    distance < (isSpaced ? WIDEST_EVEN_PITCH : WIDEST_PITCH) * last.size &&
    (!pitch || distance < pitch + (isInSentence ? 0.6 : 0.25) * last.size) &&
    sharedWidth(last, next) > 0 &&
    !(startsItem(block[0].text) && next.left < block[0].left - SMALLEST_OUTDENT * next.size && !isOpen) &&
    !isDone &&
    !isBehindList &&
    !isOutside &&
    !startsParagraph(block, next, edge, setting) &&
    !((TO_FILL_IN.test(last.text) || CHOICES.test(last.text)) && !/^\p{Ll}/u.test(next.text)) &&
    !isNextClause(block[0].text, next.text) &&
    (last.bold === next.bold || (!endsEarly(last, next, edge) && (!SENTENCE_END.test(last.text) || isInPlainText))) &&
    !(PERIOD_START.test(next.text) && PERIOD_START.test(block[0].text)) &&
    !isItemStart(next, last, edge)
  );
}

function isIndented(lines: readonly Line[], index: number): boolean {
  const [above, line, below] = [lines[index - 1], lines[index], lines[index + 1]];
  const indent = (line.left - above.left) / line.size;
  if (indent < SMALLEST_INDENT || indent > LARGEST_INDENT || startsItem(lines[0].text)) return false;
  return below ? line.left - below.left > SMALLEST_INDENT * line.size : index > 1;
}

const isRunning = ({ pieces }: FlowRow) => pieces.length === 1 && pieces[0].text.length > LONGEST_OWN_LINE;

/** Footnotes below each other: the first line begins with a number, and further ones go on counting. */
function noteStarts(block: readonly Line[]): ReadonlySet<Line> {
  const starts = new Set<Line>();
  let next: number | undefined;
  for (const line of block) {
    const number = Number(NOTE_START.exec(line.text)?.[1]);
    if (starts.size > 0 ? number !== next : !(number > 0)) {
      if (starts.size === 0) return starts;
      continue;
    }
    starts.add(line);
    next = number + 1;
  }
  return starts.size > 1 ? starts : new Set();
}

/** A hyphen at the end of a line, before the rest of its word. */
const dividesWord = (above: Line, line: Line) =>
  /\p{Ll}{2}[-\u2010\u00ad]$/u.test(above.text) && /^\p{Ll}/u.test(line.text);

/** Cuts a block where a paragraph ends, and keeps the lines of an address apart. */
function paragraphsOf(block: readonly Line[], edge: number, column: readonly FlowRow[]): Line[][] {
  const ownEdge = rightEdge(block);
  const left = Math.min(...block.map((line) => line.left));
  const described = block.map((line) => ({
    ...line,
    width: line.right - line.left,
    firstWordWidth: firstWordWidth(line),
  }));
  const { size } = block[0];
  const isFilled = column.some(
    (row) => Math.abs(row.left - left) < 0.5 * size && row.right > ownEdge + size && isRunning(row),
  );
  const isOwnLine = areOwnLines(
    described,
    ownEdge - left,
    edge > ownEdge + size ? { width: edge - left, isFilled } : undefined,
  );
  const notes = noteStarts(block);
  const paragraphs: Line[][] = [[{ ...block[0] }]];
  for (const [index, line] of block.entries()) {
    if (index === 0) continue;
    const above = block[index - 1];
    const isShort = wordCount(above) < RUNNING_WORDS && wordCount(line) < RUNNING_WORDS;
    const ends = endsEarly(above, line, isShort ? edge : ownEdge);
    const hasTab = `${above.text}${line.text}`.includes('\t') && !dividesWord(above, line);
    if (notes.has(line)) paragraphs.push([{ ...line }]);
    else if (hasTab || (!isOwnLine && (isIndented(block, index) || (ends && !isShort && !dividesWord(above, line)))))
      paragraphs.push([{ ...line }]);
    else {
      // Short lines can stand right below running text, which wraps all the same.
      const isWrapped = above.text.length > LONGEST_OWN_LINE && /^\p{Ll}/u.test(line.text);
      if (notes.size === 0 && !dividesWord(above, line) && (ends || (isOwnLine && !isWrapped)))
        paragraphs.at(-1)!.at(-1)!.text += '\n';
      paragraphs.at(-1)!.push({ ...line });
    }
  }
  // The number is raised, and then no blank follows.
  if (notes.size > 0) for (const [first] of paragraphs) first.text = first.text.replace(NOTE_START, '$1 ');
  return paragraphs;
}

const rowOf = (row: FlowRow, pieces: FlowRow['pieces']): FlowRow => ({
  ...row,
  pieces,
  left: pieces[0].left,
  right: pieces[pieces.length - 1].right,
});

/**
 * An address beside the sender's own lines: two blocks whose lines stand on different heights. They are read one after
 * the other.
 */
function partBeside(parts: readonly FlowPart[]): FlowPart[] {
  const read: FlowPart[] = [];
  for (let from = 0; from < parts.length; from++) {
    const first = parts[from];
    const next = parts[from + 1];
    const edge = isRow(first) && isRow(next) ? Math.max(first.pieces[0].left, next.pieces[0].left) : 0;
    const beside =
      edge > 0 ? besideAt(parts.slice(from), first as FlowRow, next as FlowRow, parts[from - 1]) : undefined;
    if (!beside) {
      read.push(first);
      continue;
    }
    read.push(...beside.left, ...beside.right);
    from += beside.count - 1;
  }
  return read;
}

function besideAt(parts: readonly FlowPart[], first: FlowRow, next: FlowRow, above: FlowPart | undefined) {
  const pieces = [...first.pieces, ...next.pieces].sort((a, b) => a.left - b.left);
  const [start, end] = [pieces[0], pieces[pieces.length - 1]];
  const gap = end.left - start.right;
  if (gap < WIDEST_BLANK * first.size) return undefined;
  const middle = start.right + gap / 2;
  // Blocks whose first lines share their heights are read row by row, down to their last ones.
  const isBegun =
    isRow(above) &&
    above.baseline - first.baseline < WIDEST_PITCH * first.size &&
    above.pieces[0].right < middle &&
    above.pieces[above.pieces.length - 1].left > middle;
  if (isBegun) return undefined;
  const [left, right]: FlowRow[][] = [[], []];
  let [count, shared] = [0, 0];
  for (const part of parts) {
    if (!isRow(part) || part.pieces.some((piece) => piece.left < middle && piece.right > middle)) break;
    const last = [...left, ...right].reduce((lowest, row) => Math.min(lowest, row.baseline), first.baseline);
    if (last - part.baseline > WIDEST_PITCH * part.size) break;
    const [before, behind] = [true, false].map((is) => part.pieces.filter((piece) => piece.left < middle === is));
    if (before.length > 0) left.push(rowOf(part, before));
    if (behind.length > 0) right.push(rowOf(part, behind));
    if (before.length > 0 && behind.length > 0) shared++;
    count++;
  }
  const fewer = Math.min(left.length, right.length);
  if (fewer < 2 || shared > 0.5 * fewer) return undefined;
  const standsAmong = (rows: FlowRow[], others: FlowRow[]) =>
    rows.some(({ baseline }) => baseline < others[0].baseline + 1 && baseline > others.at(-1)!.baseline - 1);
  return standsAmong(left, right) && standsAmong(right, left) ? { left, right, count } : undefined;
}

/** For each column, and for what stands above or below columns. */
function partsOf(page: FlowPage, setting: Setting): Part[][] {
  return page.map(partBeside).map((found) => {
    const rows = found.filter(isRow);
    const edge = rightEdge(rows);
    const parts: Part[] = [];
    let block: Line[] = [];
    const close = () => {
      if (block.length > 0) parts.push(...paragraphsOf(block, edge, rows));
      block = [];
    };
    for (const [index, part] of found.entries()) {
      if (!isRow(part)) {
        close();
        parts.push(part);
        continue;
      }
      const line = lineOf(part);
      const below = found[index + 1];
      if (block.length > 0 && !goesOn(block, line, edge, { below: isRow(below) ? below : undefined, setting })) close();
      block.push(line);
    }
    close();
    return parts;
  });
}

const isText = (part: Part): part is Line[] => Array.isArray(part);

/** As in the small line with the sender above an address. */
const LISTED = /\s[·•●∙|]\s/;

/** The size in which most sentences are set, and whether they are bold. Letterheads and small print hold few. */
function plainText(parts: readonly Part[]): { size: number; bold: boolean } {
  const all = parts.filter(isText).flat();
  const unlisted = all.filter(({ text }) => !LISTED.test(text));
  const lines = unlisted.length > 0 ? unlisted : all;
  const sentences = lines.filter((line) => wordCount(line) >= RUNNING_WORDS);
  const letters = new Map<string, number>();
  for (const { text, size, bold } of sentences.length > 0 ? sentences : lines) {
    const key = `${Math.round(size * 2) / 2} ${bold}`;
    letters.set(key, (letters.get(key) ?? 0) + text.length);
  }
  const [[key] = ['0 false']] = [...letters].sort((a, b) => b[1] - a[1]);
  return { size: Number.parseFloat(key), bold: key.endsWith('true') };
}

/** Smaller than the text, and with a number; their size alone can be close to it. */
const isFootnote = ([{ text, size }]: readonly Line[], plainSize: number) =>
  size <= 0.9 * plainSize || (size < 0.97 * plainSize && NOTE_START.test(text));

/** Whether a line stands where those of an item go on behind its number, and the last of these is full. */
function goesOnInItem(lines: readonly Line[], next: Line, edge: number): boolean {
  const [first, last] = [lines[0], lines[lines.length - 1]];
  const isHanging = lines.length > 1 && last.left - first.left > SMALLEST_INDENT * last.size;
  const isBelow = Math.abs(next.left - last.left) < 0.1 * last.size;
  return startsItem(first.text) && isHanging && isBelow && !startsItem(next.text) && !endsEarly(last, next, edge);
}

/** As in "Anlagen:" above a list. */
const LABEL = /^\p{Lu}.*:$/u;

/** Whether a text ends in the middle of a sentence or item at the edge of its column, and another is the rest of it. */
function isCut(lines: readonly Line[], rest: readonly Line[], edge: number): boolean {
  const [last, next] = [lines[lines.length - 1], rest[0]];
  if (last.bold !== next.bold || Math.abs(last.size - next.size) >= 0.5) return false;
  if (partsDate(last, next)) return true;
  if (SENTENCE_END.test(last.text)) return goesOnInItem(lines, next, edge);
  // As "b) die Nebenkosten" below "a) die Miete,".
  if (startsItem(lines[0].text) && isItemStart(next, undefined, edge) && !partAbbreviation(last.text, next.text))
    return false;
  if (/^\p{Ll}/u.test(next.text) && lines.length > 1) return true;
  if (CAPTION.test(next.text)) return false;
  const isLong = wordCount(next) > 3 || next.text.length >= LONG_WORD;
  const isText = rest.length > 1 ? isLong : SENTENCE_END.test(next.text) && !LABEL.test(next.text);
  return isText && wordCount(last) > 3 && !endsEarly(last, next, edge) && !isItemStart(next, last, edge);
}

const RAISED_DIGITS = '⁰¹²³⁴⁵⁶⁷⁸⁹';
const RAISED_NUMBER = /[⁰¹²³⁴-⁹]+/g;

/** Footnotes can be as large as the text. They end a column, and their numbers stand raised above them. */
function notesBelow(column: readonly Part[]): ReadonlySet<Part> {
  const raised = new Set(
    column
      .filter(isText)
      .flat()
      .flatMap(({ text }) => text.match(RAISED_NUMBER) ?? [])
      .map((digits) => Number(Array.from(digits, (digit) => RAISED_DIGITS.indexOf(digit)).join(''))),
  );
  const isNote = (part: Part) => isText(part) && raised.has(Number(NOTE_START.exec(part[0].text)?.[1]));
  return new Set(column.slice(column.findLastIndex((part) => !isNote(part)) + 1));
}

const isCaption = (part: Part) => isText(part) && CAPTION.test(part[0].text);
const isLabelInFigure = (part: Part) =>
  isText(part) && part.length === 1 && wordCount(part[0]) <= 3 && !SENTENCE_END.test(part[0].text);

/** Where a column's text begins: typesetting programs move tables and figures to the top of a page, above its text. */
function startBelowFigures(column: readonly Part[]): number {
  const start = column.findIndex((part) => isText(part) && !isCaption(part) && !isLabelInFigure(part));
  return column.slice(0, start).some((part) => !isText(part) || isCaption(part)) ? start : 0;
}

/** A sentence that goes on behind the end of a page or column, where footnotes and figures may stand between its halves. */
function joinAcross(columns: readonly Part[][], size: number): Part[] {
  const joined: Part[] = [];
  const edges = new Map<Part, number>();
  const notes = new Set<Part>();
  for (const column of columns) {
    const edge = rightEdge(column.filter(isText).flat());
    for (const part of column) edges.set(part, edge);
    const last = joined.findLast((part) => !isText(part) || !(isFootnote(part, size) || notes.has(part)));
    const start = startBelowFigures(column);
    const next = column[start];
    const isOpen = last && isText(last) && (start === 0 || !SENTENCE_END.test(last.at(-1)!.text));
    if (isOpen && next && isText(next) && isCut(last, next, edges.get(last)!)) {
      last.push(...next);
      edges.set(last, edge);
      joined.push(...column.toSpliced(start, 1));
    } else joined.push(...column);
    for (const note of notesBelow(column)) notes.add(note);
  }
  return joined;
}

function headingLevel(lines: readonly Line[], text: string, plain: { size: number; bold: boolean }) {
  const size = lines[0].size / plain.size;
  if (letterCount(text) < 2 || PAGE_NUMBER.test(text) || text.length >= LONGEST_HEADING) return undefined;
  if (size >= 1.4 || (size >= 1.15 && !/[.,;]$/.test(text))) return size >= 1.8 ? 1 : size >= 1.4 ? 2 : 3;
  const isBold = !plain.bold && lines.every(({ bold }) => bold) && size > 0.8;
  return isBold && text.length < LONGEST_BOLD_HEADING && !/[.,:;]$/.test(text) ? 3 : undefined;
}

function textOf(lines: readonly Line[]): string {
  const stretches: string[][] = [[]];
  for (const { text } of lines) {
    stretches.at(-1)!.push(text);
    if (text.endsWith('\n')) stretches.push([]);
  }
  return stretches.map((texts) => (texts.length === 1 ? texts[0].trim() : joinBlockLines(texts))).join('\n');
}

const FEWEST_ENTRIES = 3;

/** The lines of a table of contents: titles, each with a page number that never falls. They can look like headings. */
function contentsLines(lines: readonly Line[]): ReadonlySet<Line> {
  const entries = new Set<Line>();
  let [list, numbers]: [Line[], string[]] = [[], []];
  for (const [index, line] of lines.entries()) {
    const number = /\p{L}.*\t(\d{1,4})$/u.exec(line.text)?.[1];
    // A long title takes two lines.
    if (!number && lines[index - 1] === list.at(-1)) continue;
    const goesOn = number && arePageNumbers([...numbers, number]);
    if (!goesOn) [list, numbers] = [[], []];
    if (!number) continue;
    list.push(line);
    numbers.push(number);
    if (list.length >= FEWEST_ENTRIES) for (const entry of list) entries.add(entry);
  }
  return entries;
}

function describe(
  lines: readonly Line[],
  plain: { size: number; bold: boolean },
  ofContents: ReadonlySet<Line>,
): FlowTextBlock {
  const text = textOf(lines);
  const isHeading = !BULLET.test(text) && !lines.some((line) => ofContents.has(line));
  const level = isHeading ? headingLevel(lines, text, plain) : undefined;
  if (level) return { kind: 'heading', level, text: text.replace(/[^\S\n]/g, ' ') };
  const isAside = /^[–—-]\s.*\s[–—-](?:\n|$)/.test(text);
  const isItem = BULLET.test(text) || (LIST_ITEM_START.test(text) && !DATE_START.test(text) && !isAside);
  if (!isItem || CHOICES.test(lines[0].text)) return { kind: 'paragraph', text };
  const { depth } = lines[0];
  return { kind: 'item', text: text.replace(/\s/, '\t'), ...(depth && { depth }) };
}

/**
 * Where the text of each column begins. A page can hold nothing but items that lie in others: their places on the pages
 * before tell how far they are indented.
 */
function leftEdges(columns: readonly (readonly Line[])[]): number[] {
  const edges = columns.map((lines) => Math.min(...lines.map(({ left }) => left)));
  const widest = new Map<number, number>();
  for (const [index, lines] of columns.entries()) {
    for (const { left, size } of lines) {
      const isIndent = left - edges[index] < LARGEST_INDENT * size;
      const place = Math.round(left);
      if (isIndent) widest.set(place, Math.min(edges[index], widest.get(place) ?? left));
    }
  }
  return edges.map((edge) => widest.get(Math.round(edge)) ?? edge);
}

/** Every column begins further to the right than the one before it, and so do its lists. */
function withItemDepths(columns: readonly Part[][]): Part[][] {
  const edges = leftEdges(columns.map((parts) => parts.filter(isText).flat()));
  const starts = columns.flatMap((parts, index) => {
    const texts = parts.filter(isText);
    return texts.map(([{ text, left, textLeft, size }]) => ({
      ...{ left: left - edges[index], textLeft: textLeft - edges[index], size },
      isItem: startsItem(text) && !DATE_START.test(text),
    }));
  });
  const depths = itemDepths(starts).values();
  return columns.map((parts) =>
    parts.map((part) => (isText(part) ? part.with(0, { ...part[0], depth: depths.next().value }) : part)),
  );
}

/** `heights` are those of the pages. */
export async function flowBlocks(
  pages: readonly FlowPage[],
  leftOut?: LeftOut,
  heights?: readonly number[],
): Promise<FlowBlock[]> {
  const read = withoutHeaders(pages, leftOut, heights);
  const setting = settingOf(read.flat());
  const parts = await mapBreathing(read, (page) => partsOf(page, setting));
  const plain = plainText(parts.flat(2));
  const joined = joinAcross(withItemDepths(parts.flat()), plain.size);
  const ofContents = contentsLines(joined.filter(isText).flat());
  return mapBreathing(joined, (part) => (isText(part) ? describe(part, plain, ofContents) : part));
}
