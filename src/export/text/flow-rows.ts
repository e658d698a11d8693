/** The text of a page in rows, as it is read: from top to bottom, and column by column. */

import { AnnotationMode, type PDFPageProxy } from 'pdfjs-dist';
import { joinBrokenLines } from '../../pdf/text/broken-lines.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { type PlacedLine, placeLine, readingOrder, settleMarks } from '../../pdf/text/reading-order.ts';
import type { Barriers } from '../../pdf/text/rulings.ts';
import { runningLineKey } from '../../pdf/text/running-lines.ts';
import { crossesVerticalRuling, groupTextLines, type TextLine, withSingleBlanks } from '../../pdf/text/text-lines.ts';
import { parseFontName } from '../layout/export-fonts.ts';
import { fontObjectOf } from '../layout/page-layers.ts';
import { type MarkableItem, withMarksInLine } from '../layout/raised-marks.ts';
import { readSeenPage, type SeenPage, seenRulings } from '../layout/seen-page.ts';

/** Text that stands by itself on its row, as in the cell of a table. */
export interface FlowPiece {
  text: string;
  left: number;
  right: number;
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
}

export interface FlowPage {
  /** What is read one after another: a column, or what stands above or below columns. */
  stretches: FlowRow[][];
  rulings?: Barriers;
}

/** More repeated lines than this are no header or footer: the pages are copies of one letter or form. */
const MOST_RUNNING_LINES = 8;

/** A wider gap in a row, in text sizes, sets its texts apart. */
const PIECE_GAP = 0.9;

/** Of the number before a footnote, which stands higher than its text. */
const LONGEST_MARK = 2;

/** In milliseconds. */
const LONGEST_FONT_WAIT = 2000;

const inLine = ({ items }: SeenPage) => withMarksInLine(items);

/** For the search for headers and footers, which compares the lines of several pages. */
export async function readLineItems(page: PDFPageProxy): Promise<readonly PageTextItem[]> {
  return inLine(await readSeenPage(page));
}

/** The direction in which most of the page is read. */
function mainDirection(lines: readonly TextLine[]): TextLine['dir'] {
  const lengths = new Map<string, number>();
  const keyOf = ({ dir }: TextLine) => dir.map(Math.round).join();
  for (const line of lines) lengths.set(keyOf(line), (lengths.get(keyOf(line)) ?? 0) + line.text.length);
  const [longest = '1,0'] = [...lengths].sort((a, b) => b[1] - a[1])[0] ?? [];
  return longest.split(',').map(Number) as TextLine['dir'];
}

/** The ids of the bold fonts. A page with a single font has nothing to set apart, and needn't be taken apart. */
async function boldFonts(page: PDFPageProxy, items: readonly PageTextItem[]): Promise<Set<string>> {
  const ids = [...new Set(items.map(({ fontName }) => fontName))];
  if (ids.length < 2) return new Set();
  await page.getOperatorList({ annotationMode: AnnotationMode.DISABLE });
  // The browser still has to take the fonts in; one that it never reports is no reason to wait for long.
  const loaded = ids.map((id) => new Promise((done) => page.commonObjs.get(id, done)));
  await Promise.race([Promise.all(loaded), new Promise((done) => setTimeout(done, LONGEST_FONT_WAIT))]);
  const isBold = (id: string) => {
    const font = fontObjectOf(page, id);
    return Boolean(font && (font.bold || font.black || parseFontName(font.name ?? '').bold));
  };
  return new Set(ids.filter(isBold));
}

function rowsOf(lines: readonly PlacedLine[], isBold: (line: TextLine) => boolean, rulings?: Barriers): FlowRow[] {
  const rows: FlowRow[] = [];
  for (const { line, left, right, baseline } of lines) {
    const piece = { text: withSingleBlanks(line.text).trim(), left, right, size: line.size, bold: isBold(line) };
    const row = rows.at(-1);
    const last = row?.pieces.at(-1);
    const isMark = last && Math.min(last.text.length, piece.text.length) <= LONGEST_MARK;
    const tolerance = isMark ? 0.45 * Math.max(row!.size, line.size) : 0.25 * Math.min(row?.size ?? 0, line.size);
    if (!row || !last || Math.abs(row.baseline - baseline) > tolerance || left < last.left) {
      rows.push({ pieces: [piece], baseline, left, right, size: line.size });
      continue;
    }
    const gap = left - last.right;
    if (gap < PIECE_GAP * line.size && !crossesVerticalRuling(rulings, last.right, left, baseline, line.size)) {
      last.text += `${gap > 0.15 * line.size ? ' ' : ''}${piece.text}`;
      last.right = Math.max(last.right, right);
      last.bold &&= piece.bold;
    } else row.pieces.push(piece);
    row.right = Math.max(row.right, right);
    row.size = Math.max(row.size, line.size);
  }
  return rows;
}

/** A bullet or number that a tab sets apart from its text. */
const LONE_MARK = /^(?:[•●▪◦‣∙·∗*■□○–—-]|\(?(?:\d{1,3}|[a-z]|[ivx]{1,4})[.)])$/i;
const SECTION_NUMBER = /^(?:(?:\d{1,3}|[A-Z])\.)*(?:\d{1,3}|[A-Z])\.?$/;
const LEADER = /\s*(?:\.\s?){4,}\s*|\s*…{2,}\s*|\s*_{4,}\s*/g;

/** Rows that look like those of a table and are none: items of lists, headings with a number, and contents. */
function joinRow(row: FlowRow): FlowRow {
  const { pieces } = row;
  const text = pieces.map((piece) => piece.text).join(' ');
  const [{ text: mark, bold }] = pieces;
  const isNumbered = pieces.length === 2 && (LONE_MARK.test(mark) || (SECTION_NUMBER.test(mark) && bold));
  const hasLeader = text.search(LEADER) >= 0;
  if (!hasLeader && !(isNumbered && pieces[1].left - pieces[0].right < 5 * row.size)) return row;
  const whole = { ...pieces[0], text: hasLeader ? text.replace(LEADER, '\t').trim() : text, right: row.right };
  return { ...row, pieces: [{ ...whole, bold: pieces.every((piece) => piece.bold) }] };
}

/** What the text of a page is put in order from. */
interface PageText {
  /** As the person sees the page. */
  items: readonly MarkableItem[];
  rulings?: Barriers;
  boldFonts: ReadonlySet<string>;
}

function flowPageOf(
  { items, rulings: pageRulings, boldFonts: bold }: PageText,
  runningKeys: ReadonlySet<string> = new Set(),
): FlowPage {
  const all = groupTextLines(items);
  const running = new Set(all.filter((line) => runningKeys.has(runningLineKey(line))).flatMap((line) => line.items));
  const runningCount = all.filter((line) => running.has(line.items[0])).length;
  const isBodyLeft = runningCount < all.length && runningCount <= MOST_RUNNING_LINES;
  const body = isBodyLeft ? items.filter((_, index) => !running.has(index)) : items;

  const direction = mainDirection(all);
  const rulings = direction[0] === 1 ? pageRulings : undefined;
  const lines = joinBrokenLines(groupTextLines(body, rulings), rulings).filter(
    ({ text, dir }) => text.trim() && dir[0] * direction[0] + dir[1] * direction[1] > 0.995,
  );
  const isBold = (line: TextLine) => line.items.every((index) => bold.has(body[index].fontName));
  const stretches = readingOrder(settleMarks(lines.map((line) => placeLine(line, direction))));
  return { stretches: stretches.map((stretch) => rowsOf(stretch.lines, isBold, rulings).map(joinRow)), rulings };
}

export async function readFlowPage(
  page: PDFPageProxy,
  runningKeys: ReadonlySet<string>,
  pageRulings?: Barriers,
): Promise<FlowPage> {
  const seen = await readSeenPage(page);
  const items = inLine(seen);
  const rulings = pageRulings && seenRulings(pageRulings, seen);
  return flowPageOf({ items, rulings, boldFonts: await boldFonts(page, items) }, runningKeys);
}
