/** A page's text as a person reads it: headings, list items and paragraphs in reading order. */

import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { median } from '../../formats/arithmetic.ts';
import type { Rect } from '../geometry/rect.ts';
import { withInitialsInLine } from './initials.ts';
import { justifiedLines } from './justified-lines.ts';
import {
  areJoinedAdjectives,
  endsInOwnPart,
  goesOnWithConjunction,
  isAddressDivided,
  isEnglishCompound,
  isInAddress,
} from './kept-hyphens.ts';
import { type PageTextItem, pageTextItems, readTextContent } from './page-text-items.ts';
import { type PlacedLine, placeLine, settleMarks, sharedWidth } from './placed-lines.ts';
import { readingOrder, type Stretch } from './reading-order.ts';
import { findRunningLines, type PlacedItems, runningLineKey } from './running-lines.ts';
import { groupTextLines, type TextLine, withSingleBlanks } from './text-lines.ts';
import { inCells } from './wrapped-cells.ts';

export interface PageBlock {
  kind: 'heading' | 'item' | 'paragraph';
  /** Of headings only; 1 has the largest type. */
  level?: 1 | 2 | 3;
  text: string;
  /** Upper edge of the first line in page space; on turned pages measured as the page is read. */
  top: number;
}

interface PageBlockWithLines extends PageBlock {
  lines: TextLine[];
}

export interface PageBlocks {
  blocks: PageBlockWithLines[];
  /** The headers and footers that were left out. */
  running: TextLine[];
  /** All other lines, divided into columns where the page has some. */
  stretches: Stretch[];
}

/**
 * The start of a list item: a bullet, "1.", "(3)" or "a)", followed by a blank. A date such as "1. Mai" is none, and
 * neither is "3. Etage" in an address or an abbreviation such as "i. A.". Word processors take their bullets from symbol
 * fonts, whose codes mean nothing elsewhere.
 */
export const LIST_ITEM_START =
  /^\s*(?:[•●▪◦‣∙·▶►▸➢➤■□○☐☑☒✓✔\uf095\uf0a7\uf0b7\uf0d8–—-]|\(?(?:\d{1,3}|[a-z](?!\.\s[A-Za-z]\.))[.)])\s(?!\s*(?:Januar|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember|Etage|Stock|Stockwerk|Obergeschoss|OG)\b)/;

/** The start of a heading such as "3.5.1. Zweck", which often follows directly on that of its chapter. */
const SECTION_START = /^\s*\d{1,3}(?:\.\d{1,3})+\.?\s/;

/** A bullet or number alone, as programs write it that set it apart by a tab. */
const LONE_LIST_MARK = new RegExp(`${LIST_ITEM_START.source}$`);

const LONE_SECTION_NUMBER = new RegExp(`${SECTION_START.source}$`);

/** The number of a chapter alone; only its size tells it from any other number. */
const LONE_CHAPTER_NUMBER = /^\s*(?:\d{1,3}|[A-Z]|[IVX]+)\.?\s*$/;

/** Adds what the engine leaves out of a page's text. */
type CompleteText = (items: readonly PageTextItem[], page: PDFPageProxy) => Promise<readonly PageTextItem[]>;

/** The blocks of a page without the document's headers and footers. */
export async function readPageBlocks(
  document: PDFDocumentProxy,
  pageNumber: number,
  complete: CompleteText = async (items) => items,
): Promise<PageBlock[]> {
  const page = await document.getPage(pageNumber);
  if (page.isPureXfa) {
    const { items } = await readTextContent(page);
    return items.filter(({ str }) => str.trim()).map(({ str }) => ({ kind: 'paragraph', text: str.trim(), top: 0 }));
  }
  const { blocks } = await readPageLines(document, page, complete);
  return blocks.map(({ lines: _, ...block }) => block);
}

/** The same blocks with their lines. Not for pages that are all XFA. */
export async function readPageLines(
  document: PDFDocumentProxy,
  page: PDFPageProxy,
  complete: CompleteText = async (items) => items,
): Promise<PageBlocks> {
  const [items, runningLines] = await Promise.all([pageTextItems(page), runningLinesFor(document)]);
  const analyzed = analyzePageBlocks(await complete(items, page), runningLines);
  const blocks = inCells(analyzed.blocks).map((cell) => ({
    ...cell[0],
    text: joinBlockLines(cell.map(({ text }) => text)),
    lines: cell.flatMap(({ lines }) => lines),
  }));
  return { ...analyzed, blocks };
}

const runningLines = new WeakMap<PDFDocumentProxy, Promise<Set<string>>>();

/** The keys of the document's headers and footers, found once from up to twelve pages. */
export function runningLinesFor(document: PDFDocumentProxy): Promise<Set<string>> {
  let keys = runningLines.get(document);
  if (!keys) {
    keys = sampleRunningLines(document).catch(() => new Set<string>());
    runningLines.set(document, keys);
  }
  return keys;
}

const placedItems = async (page: PDFPageProxy): Promise<PlacedItems> => ({
  items: await pageTextItems(page),
  box: page.view as Rect,
});

/** `read` gives a page's items the way in which the caller looks at them. */
export async function sampleRunningLines(
  document: PDFDocumentProxy,
  read: (page: PDFPageProxy) => Promise<PlacedItems> = placedItems,
): Promise<Set<string>> {
  const count = document.numPages;
  if (count < 2) return new Set();
  const samples = Math.min(12, count);
  const pageNumbers = Array.from({ length: samples }, (_, i) => 1 + Math.round((i * (count - 1)) / (samples - 1)));
  const pages = await Promise.all(pageNumbers.map(async (number) => read(await document.getPage(number))));
  return findRunningLines(
    pages.map(({ items }) => items),
    pageNumbers,
    pages.map(({ box }) => box),
  );
}

/** The blocks of a page's text; `bodySize` is the size of plain text, the page's median when it isn't given. */
export function analyzePageBlocks(
  items: readonly PageTextItem[],
  runningKeys?: ReadonlySet<string>,
  bodySize?: number,
): PageBlocks {
  const lines = inMainDirection(groupTextLines(withInitialsInLine(items)).filter((line) => line.text.trim()));
  const isRunning = (line: TextLine) => !!runningKeys?.size && runningKeys.has(runningLineKey(line));
  const running = lines.filter(isRunning);
  const body = lines.filter((line) => !running.includes(line));
  const size = bodySize ?? median(body.map((line) => line.size)) ?? 0;

  const blocks: Row[][] = [];
  const stretches = readingOrder(settleMarks(body.map((line) => placeLine(line))));
  for (const stretch of stretches) {
    let block: Row[] | undefined;
    const rows = joinPieces(stretch, size);
    const goesOn = wideText(rows);
    for (const row of rows) {
      if (block && continuesBlock(block, row, size, goesOn)) {
        block.push(row);
      } else {
        block = [row];
        blocks.push(block);
      }
    }
  }
  return { blocks: blocks.map((block) => describeBlock(block, size)), running, stretches };
}

/** What is read as one line, though it may have come in pieces. */
interface Row extends Omit<PlacedLine, 'line'> {
  lines: TextLine[];
  text: string;
  size: number;
  /** Where the text behind a mark or number begins, else the left end: lines that follow may stand below either. */
  textLeft: number;
}

/**
 * Puts lines together that came in pieces: around a footnote mark, behind the mark of a list item or the number of a
 * heading, and at the wide gaps that justified text can have in a narrow column.
 */
function joinPieces({ lines, isColumn }: Stretch, bodySize: number): Row[] {
  const isLoneMark = ({ text, size }: Row, next: string) => {
    const isNumber = LONE_SECTION_NUMBER.test(`${text} `) || (size >= 1.2 * bodySize && LONE_CHAPTER_NUMBER.test(text));
    return LONE_LIST_MARK.test(`${text} `) || (isNumber && /^\s*\p{L}/u.test(next));
  };
  const spaced = new Set(justifiedLines(lines).flatMap((pieces) => pieces.slice(1)));
  const rows: Row[] = [];
  for (const placed of lines) {
    const { line, left, right, baseline } = placed;
    const row = rows.at(-1);
    const onSameLine = row && Math.abs(row.baseline - baseline) < 0.2 * Math.min(row.size, line.size);
    const size = Math.max(row?.size ?? 0, line.size);
    const behindMark = !!row && isLoneMark(row, line.text);
    const longestGap = behindMark ? 3 * size : 0.5 * size;
    if (onSameLine && left > row.left && (isColumn || spaced.has(placed) || left - row.right < longestGap)) {
      row.lines.push(line);
      row.text += ` ${line.text.trim()}`;
      row.size = size;
      row.right = Math.max(row.right, right);
      if (behindMark) row.textLeft = left;
    } else {
      rows.push({ lines: [line], text: line.text, size: line.size, left, textLeft: left, right, baseline });
    }
  }
  return rows;
}

/**
 * The lines in the direction in which the page is read. That is left to right, except on pages that were turned after
 * they were written: there all text runs along the same quarter turn.
 */
function inMainDirection(lines: readonly TextLine[]): TextLine[] {
  const directions: TextLine['dir'][] = [
    [1, 0],
    [0, 1],
    [0, -1],
    [-1, 0],
  ];
  const groups = directions.map(([x, y]) => lines.filter(({ dir }) => dir[0] * x + dir[1] * y > 0.995));
  const lengths = groups.map((group) => group.reduce((sum, line) => sum + line.text.length, 0));
  return groups[lengths.indexOf(Math.max(...lengths))];
}

const rowDistance = (last: Row, next: Row) => (last.baseline - next.baseline) / Math.max(last.size, next.size);

/** Below each other at this distance, in text sizes, rows are one paragraph. */
const USUAL_DISTANCE = 1.75;
const WIDEST_DISTANCE = 2.7;
const FEWEST_ROWS = 4;

/**
 * Theses and drafts are often set with one and a half or two lines of room. There a row goes on in the next one when it
 * is full, the next isn't indented, and their distance is that of most rows.
 */
function wideText(rows: readonly Row[]): (last: Row, next: Row) => boolean {
  const distances = rows.slice(1).map((row, index) => rowDistance(rows[index], row));
  const usual = median(distances) ?? 0;
  const isNear = (distance: number) => Math.abs(distance - usual) < 0.05 * usual;
  const isRegular = rows.length >= FEWEST_ROWS && 2 * distances.filter(isNear).length >= distances.length;
  if (!isRegular || usual < USUAL_DISTANCE || usual > WIDEST_DISTANCE) return () => false;
  const [left, right] = [Math.min(...rows.map((row) => row.left)), Math.max(...rows.map((row) => row.right))];
  const isFull = (row: Row) => row.right - left > 0.8 * (right - left);
  return (last, next) => isNear(rowDistance(last, next)) && isFull(last) && next.left - last.left < next.size;
}

function continuesBlock(
  block: readonly Row[],
  next: Row,
  bodySize: number,
  goesOn: (last: Row, next: Row) => boolean,
): boolean {
  const last = block[block.length - 1];
  const size = block[0].size;
  const distance = rowDistance(last, next);
  return (
    !LIST_ITEM_START.test(next.text) &&
    !(size >= 1.2 * bodySize && SECTION_START.test(next.text)) &&
    Math.abs(next.size - size) < 0.2 * size &&
    // Small headings are hardly larger than the text that follows them.
    size >= 1.2 * bodySize === next.size >= 1.2 * bodySize &&
    distance > 0 &&
    (distance < USUAL_DISTANCE || goesOn(last, next)) &&
    sharedWidth(last, next) > 0 &&
    (size < 1.2 * bodySize || standsBelow(next, last))
  );
}

/** At the left, or centred on the same axis. */
function standsBelow(next: Row, last: Row): boolean {
  const shifts = [
    next.left - last.left,
    next.left - last.textLeft,
    (next.left + next.right - last.left - last.right) / 2,
  ];
  return shifts.some((shift) => Math.abs(shift) < next.size);
}

/** Undefined for text that is hardly larger than the plain one. */
export function headingLevel(size: number, bodySize: number): PageBlock['level'] {
  if (size < 1.2 * bodySize) return undefined;
  return size >= 1.8 * bodySize ? 1 : size >= 1.4 * bodySize ? 2 : 3;
}

function describeBlock(rows: readonly Row[], bodySize: number): PageBlockWithLines {
  const lines = rows.flatMap((row) => row.lines);
  const { size, baseline } = rows[0];
  const text = joinBlockLines(rows.map((row) => row.text));
  const top = Math.round((baseline + size) * 100) / 100;
  if (LIST_ITEM_START.test(rows[0].text)) return { kind: 'item', text, top, lines };
  // Ornaments and specks of a scan may be large too.
  const level = text.length < 160 && /[\p{L}\p{N}]/u.test(text) ? headingLevel(size, bodySize) : undefined;
  if (!level) return { kind: 'paragraph', text, top, lines };
  return { kind: 'heading', level, text, top, lines };
}

/** That of a meter, an account or the like, as "1EMH001183772". */
const LONG_CODE = /^(?=.*\d{4})[\p{Lu}\d][\p{Lu}\d/-]{9,}$/u;
const REST_OF_CODE = /^(?=.*\d)[\p{Lu}\d]{1,6}$/u;
/** The number of an account, whose groups of four digits a line end (|) parts. */
const PARTED_GROUP = /(?<!\S)(?:DE|AT|CH|LI)\d\d(?: \d{4}){0,3} (?:\d\|\d{3}|\d\d\|\d\d|\d{3}\|\d)(?!\S)/;

/** Whether two lines are one number, as "60,262." and "2" in a cell that was too narrow for it. */
export const isInNumber = (line: string, next: string) =>
  (/^[-+\u2212\u2013(]?\d{1,3}(?:[.,]\d{3})+[.,]$/.test(line) && /^\d+\)?$/.test(next)) ||
  (LONG_CODE.test(line) && REST_OF_CODE.test(next)) ||
  PARTED_GROUP.test(`${line}|${next}`);

/** "9–17 Uhr", "und/oder", "Schüler/-innen", "Art.-Nr." and addresses of websites go on behind the sign without a blank. */
const ENDS_WITHIN_WORD = /(?:[\p{L}\p{N}](?:\u2013|\/-?)|\p{L}\.-)$/u;

/** The end of a line as it reads in flowing text. */
function lineBefore(line: string, next: string): string {
  if (isInNumber(line, next)) return line;
  if (line.endsWith('\u00AD')) return line.slice(0, -1);
  if (isAddressDivided(line, next)) return line;
  if (ENDS_WITHIN_WORD.test(line) && /^[\p{L}\p{N}]/u.test(next)) return line;
  if (!/[\p{L}\p{N}][-\u2010]$/u.test(line)) return `${line} `;
  // TeX may end a line within "Vor-, Haupt- und Nebengebäude" before the comma.
  if (!/^[\p{L}\p{N}]/u.test(next)) return /^[,;)]/.test(next) ? line : `${line} `;
  if (isInAddress(line, next)) return line;
  if (goesOnWithConjunction(line, next.split(/\s/)[0])) return `${line} `;
  if (endsInOwnPart(line) || isEnglishCompound(line, next) || areJoinedAdjectives(line, next)) return line;
  // "Müller-Lüdenscheidt" keeps the hyphen; only within a word does it stand for the division.
  return /^\p{Ll}/u.test(next) ? line.slice(0, -1) : line;
}

/** Lines as flowing text; a word that was divided at the end of a line becomes whole again. */
export function joinBlockLines(lines: readonly string[]): string {
  const parts = lines.map((line) => line.trim()).filter(Boolean);
  const text = parts
    .map((line, index) => (index + 1 < parts.length ? lineBefore(line, parts[index + 1]) : line))
    .join('');
  return withSingleBlanks(text);
}
