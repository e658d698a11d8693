/** The text of a paragraph: runs as wide as they were in the PDF, tabs for gaps and for lines to write on. */

import {
  areJoinedAdjectives,
  endsInOwnPart,
  goesOnWithConjunction,
  isAddressDivided,
  isEnglishCompound,
  isInAddress,
} from '../../../pdf/text/kept-hyphens.ts';
import { CLAUSE_NUMBER } from '../../../pdf/text/paragraphs.ts';
import { isWordBroken } from '../../text/tables/cells/broken-words.ts';
import { type FittedText, fitText, type LayoutTarget, type MeasureText } from '../fonts/text-fit.ts';
import type { InkedItem } from '../inked-items.ts';
import { itemSize } from '../seen-page.ts';
import { joinDividedWords, SOFT_HYPHEN } from './divided-words.ts';
import { firstWordWidth, lineText, type PlacedLine } from './placed-lines.ts';
import {
  appendRun,
  endsEarly,
  isCode,
  type PlacedParagraph,
  roomBeforeNextWord,
  runOf,
  type StyledRun,
  wideningBefore,
} from './placed-paragraphs.ts';

export type Alignment = 'left' | 'right' | 'center' | 'both';

type Leader = 'underscore' | 'dot' | 'hyphen';

export interface TabStop {
  /** From the page's left edge, in points. */
  at: number;
  leader?: Leader;
}

interface Piece extends FittedText {
  leader?: Leader;
}

export interface TextMeasures {
  measure: MeasureText;
  target: LayoutTarget;
  /** By font id: how much wider the PDF's font is than the family that stands in for it. */
  widthRatios: ReadonlyMap<string, number>;
}

export const LEADER_PATTERN = /(_{3,}|\.{4,}|…{2,}|-{4,})/;
/** A tab's place belongs to one line, so a gap in text that flows over several is written as it stands. */
const GAP_IN_TEXT = new RegExp(`${LEADER_PATTERN.source}[^\\p{L}\\d]*\\p{L}`, 'u');
const ENDS_IN_LEADER = new RegExp(`(?:\t|${LEADER_PATTERN.source})$`);
const LEADERS: Record<string, Leader> = { _: 'underscore', '.': 'dot', '…': 'dot', '-': 'hyphen' };
/** A footnote's number has no full stop. */
const LIST_MARKER_ONLY = /^\s*(?:[•‣◦▪▫■□●○–—-]|\d{1,3}|\(?(?:\d{1,3}|[A-Za-z])[.)]|[ivxIVX]{1,4}\.)$/;

export function textMeasures(items: readonly InkedItem[], measure: MeasureText, target: LayoutTarget): TextMeasures {
  const sums = new Map<string, [inPdf: number, measured: number]>();
  for (const item of items) {
    if (!item.width || item.mark || LEADER_PATTERN.test(item.str)) continue;
    const [inPdf, measured] = sums.get(item.fontName) ?? [0, 0];
    sums.set(item.fontName, [inPdf + item.width, measured + measure(item.str, item.font, itemSize(item))]);
  }
  return {
    measure,
    target,
    widthRatios: new Map([...sums].map(([id, [inPdf, measured]]) => [id, measured ? inPdf / measured : 1])),
  };
}

function splitLeaders(run: StyledRun, width: number, widthRatio: number, measure: MeasureText): Piece[] {
  // The pattern's group puts the leaders at the odd places.
  const pieces = run.text
    .split(LEADER_PATTERN)
    .map((text, index) => ({ text, leader: index % 2 ? LEADERS[text[0]] : undefined }))
    .filter(({ text }) => text)
    .map((piece) => ({ ...piece, measured: measure(piece.text, run, run.size) }));
  const widthOf = (leaders: boolean) =>
    pieces.reduce((sum, { leader, measured }) => (Boolean(leader) === leaders ? sum + measured : sum), 0);
  const [textWidth, leaderWidth] = [widthOf(false), widthOf(true)];
  const textScale = leaderWidth ? widthRatio : width / Math.max(textWidth, 0.001);
  const leaderScale = Math.max(0, width - textWidth * widthRatio) / (leaderWidth || 1);
  return pieces.map((piece) => ({ ...piece, want: piece.measured * (piece.leader ? leaderScale : textScale) }));
}

/** How wide a line is at least: what is condensed to its width in the PDF, and what can still be widened. */
function naturalWidths({ items }: PlacedLine, measure: MeasureText): [condensed: number, free: number] {
  let [condensed, free] = [0, 0];
  for (const [at, item] of items.entries()) {
    const before = items[at - 1];
    const gap = before ? item.start - before.start - before.width : 0;
    const text = gap > 0.15 * itemSize(item) ? ` ${item.str}` : item.str;
    const measured = measure(text, item.font, item.mark?.size ?? itemSize(item));
    const inPdf = item.width + Math.max(0, gap);
    if (measured > inPdf) condensed += inPdf;
    else free += measured;
  }
  return [condensed, free];
}

/** How much a justified line is widened at most: it is stretched anyway, but must leave no room for the next word. */
function neededWidening({ lines, end }: PlacedParagraph, index: number, measure: MeasureText): number {
  const [line, next] = [lines[index], lines[index + 1]];
  const width = line.end - line.start;
  if (!next && end - line.end > 0.02 * width) return Number.POSITIVE_INFINITY;
  let nextWord = 0;
  if (next) {
    const [condensed, free] = naturalWidths(next, measure);
    nextWord = firstWordWidth(next) * Math.min(1, (condensed + free) / (next.end - next.start));
  }
  const [condensed, free] = naturalWidths(line, measure);
  // A little narrower than the line, so that rounding never breaks it too early.
  return Math.max(1, (Math.min(1.04 * width - nextWord, 0.985 * width) - condensed) / (free || 1));
}

function mergeTabStops(stops: readonly TabStop[]): TabStop[] {
  const leaders = new Map<number, Leader | undefined>();
  for (const stop of stops) {
    const at = Math.round(stop.at * 10) / 10;
    leaders.set(at, stop.leader ?? leaders.get(at));
  }
  return [...leaders].map(([at, leader]) => (leader ? { at, leader } : { at })).sort((a, b) => a.at - b.at);
}

/** A browser draws the hyphen of a divided word by itself. */
const LAST_RUNS = 4;

/** What goes between two lines. A hyphen before a capital or a digit belongs to the word and stays: "E-Mail". */
function joinLines(runs: readonly StyledRun[], next: string): string {
  const last = runs.at(-1)!;
  const text = runs
    .slice(-LAST_RUNS)
    .map((run) => run.text)
    .join('');
  if (isAddressDivided(text, next)) return '';
  if (!/[^\s-][-\u2010\u00ad]$/.test(text) || /^\s/.test(next)) return /\s$/.test(text) ? '' : ' ';
  if (goesOnWithConjunction(text, next.split(/\s/)[0])) return ' ';
  if (endsInOwnPart(text) || isInAddress(text, next)) return '';
  if (isEnglishCompound(text, next) || areJoinedAdjectives(text, next)) return '';
  if (/^\p{Ll}/u.test(next)) last.text = last.text.slice(0, -1) + SOFT_HYPHEN;
  return '';
}

/** A word that goes on in the next line leaves no doubt that the text flows, however much room there is. */
const dividesWord = (line: PlacedLine, next: PlacedLine | undefined) =>
  /\p{Ll}{2}[-\u2010\u00ad]\s*$/u.test(lineText(line)) && /^\p{Ll}{2}/u.test(next?.items[0].str ?? '');

/** In text sizes, of a cell whose text begins at the page's margin, and so shows no room before it. */
const CELL_MARGIN = 0.5;

/** Whether a narrow cell broke a word without a hyphen before a line. Its margins are alike on both sides. */
function breaksWord({ lines, start, room }: PlacedParagraph, index: number): boolean {
  const [above, below] = [lines[index - 1], lines[index]];
  const free = room.to - above.end - (start - room.from || CELL_MARGIN * above.size);
  const isLast = index === lines.length - 1;
  return isWordBroken(lineText(above), lineText(below), { free: free / above.size, isLast });
}

interface LineSoFar {
  text: string;
  /** Of its last item. */
  end: number;
  size: number;
}

function separatorBefore(
  item: PlacedLine['items'][number],
  { text, end, size }: LineSoFar,
  { target, isJustified, isFirst }: { target: LayoutTarget; isJustified: boolean; isFirst: boolean },
): string {
  const gap = (item.start - end) / size;
  const isMarker = LIST_MARKER_ONLY.test(text) || (isFirst && CLAUSE_NUMBER.test(text) && !/\s\S/.test(text.trim()));
  // In a narrow column, justified lines stretch their blanks as wide as a tab.
  const isTab = (gap > 1.6 && !isJustified) || (gap > 0.5 && isMarker);
  if (target === 'word' && isTab) return '\t';
  return gap > 0.15 && !text.endsWith(' ') && !/^\s/.test(item.str) ? ' ' : '';
}

/** A justified line on a slide is stretched anyway, and must not break early where a program measures it wider. */
const JUSTIFIED_ON_SLIDES = 0.985;

/** In text sizes. */
const BLANK_WIDTH = 0.25;

/** A wider gap than this, in text sizes, is filled by its blank alone and not by the letters behind it. */
const WIDE_GAP = 0.42;

/** So that a longer name doesn't break the line that it stands in. */
function roomToGrow({ start, end, room }: PlacedParagraph, align: Alignment): number {
  const [before, behind] = [start - room.from, room.to - end];
  return align === 'center' ? 2 * Math.min(before, behind) : align === 'right' ? before : behind;
}

const NUMBER = /^[^\p{L}]*\d[^\p{L}]*$/u;
/** In text sizes. */
const ROOM_OF_NUMBERS = 3;

/** Beyond the edges of a line: an amount that grows had better touch its neighbour than lose its "€" to a second line. */
export function roomOfNumber(runs: readonly StyledRun[]): number {
  return NUMBER.test(runs.map(({ text }) => text).join('')) ? ROOM_OF_NUMBERS * runs[0].size : 0;
}

/** Blanks are written with the word behind them, and that before struck words would be struck too. */
function withFreeBlanks(runs: readonly StyledRun[]): StyledRun[] {
  return runs.flatMap((run, index) => {
    const blank = run.struck && !runs[index - 1]?.struck ? /^ */.exec(run.text)![0] : '';
    if (!blank) return run;
    const { struck: _, ...free } = run;
    return [{ ...free, text: blank }, ...(run.text === blank ? [] : [{ ...run, text: run.text.slice(blank.length) }])];
  });
}

export function layoutRuns(
  paragraph: PlacedParagraph,
  align: Alignment,
  { measure, target, widthRatios }: TextMeasures,
): { runs: StyledRun[]; tabs: TabStop[]; slack: number } {
  const { start, end: edge, size: largest } = paragraph;
  const isJustified = align === 'both';
  const hasGaps = paragraph.lines.length > 1 && paragraph.lines.some((line) => GAP_IN_TEXT.test(lineText(line)));
  let slack = isJustified ? 0.1 * largest : 0.1 * (edge - start) + largest;
  const runs: StyledRun[] = [];
  const stops: TabStop[] = [];
  for (const [lineIndex, line] of paragraph.lines.entries()) {
    const widening = isJustified ? neededWidening(paragraph, lineIndex, measure) : Number.POSITIVE_INFINITY;
    const roomy = paragraph.lines.length === 1 || paragraph.end - line.end > 0.02 * (line.end - line.start);
    const next = paragraph.lines[lineIndex + 1];
    // Word stretches such a line of a justified paragraph, however short it is.
    const mayBreak = target === 'slides' || !isJustified || !roomy;
    let room = roomBeforeNextWord(paragraph, lineIndex, align !== 'left');
    const wider =
      room !== undefined && target === 'word' && mayBreak && !paragraph.hasOwnLines && endsEarly(room, line, target)
        ? wideningBefore(room, line, paragraph)
        : 0;
    if (room !== undefined) room += wider;
    const append = (run: StyledRun, piece: FittedText, prefix = '') => {
      const share =
        target === 'slides' && isJustified && !roomy ? JUSTIFIED_ON_SLIDES : 1 + wider / (line.end - line.start);
      const want = share * (piece.text.trim() ? Math.min(piece.want, widening * piece.measured) : piece.want);
      appendRun(runs, { ...run, text: prefix + piece.text, ...fitText({ ...piece, want, roomy }, run.size, target) });
    };
    const pieceOf = (run: StyledRun, text: string, want: number) => ({
      text,
      want,
      measured: measure(text, run, run.size),
    });
    let before: LineSoFar | undefined;
    for (const item of line.items) {
      const separator = before
        ? separatorBefore(item, before, { target, isJustified, isFirst: lineIndex === 0 && !!next })
        : runs.length > 0 && !breaksWord(paragraph, lineIndex)
          ? joinLines(runs, item.str)
          : '';
      const run = runOf(item, separator === '\t' ? item.str.trimStart() : item.str);
      const [end, size] = [item.start + item.width, itemSize(item)];
      const soFar = { end, size, text: (before?.text ?? '') + separator + run.text };
      let [position, prefix] = [item.start, separator];
      if (separator === '\t') stops.push({ at: item.start });
      else if (before) {
        const gap = item.start - before.end;
        prefix = '';
        if (separator && gap > WIDE_GAP * size) append(run, pieceOf(run, separator, gap));
        else [run.text, position] = [separator + run.text, Math.min(before.end, end - item.width / 2)];
      }
      before = soFar;

      const pieces: Piece[] =
        target === 'word' && !hasGaps
          ? splitLeaders(run, end - position, widthRatios.get(item.fontName) ?? 1, measure)
          : [pieceOf(run, run.text, end - position)];
      for (const piece of pieces) {
        position += piece.want;
        if (piece.leader) {
          stops.push({ at: position, leader: piece.leader });
          appendRun(runs, { ...run, text: `${prefix}\t` });
        } else append(run, piece, prefix);
        prefix = '';
      }
    }
    const isLineKept = next && (ENDS_IN_LEADER.test(runs.at(-1)!.text) || (isCode(line) && isCode(next)));
    if (room === undefined) break;
    const isBroken = isLineKept || paragraph.hasOwnLines || (endsEarly(room, line, target) && !dividesWord(line, next));
    if (mayBreak && isBroken) runs.at(-1)!.text += '\n';
    // Halfway between the widest line and the next word, so that neither moves where text is measured differently.
    else slack = Math.min(slack, (room + BLANK_WIDTH * largest) / 2);
  }
  const last = runs.at(-1)!;
  last.text = last.text.replace(/ +$/, '');
  if (target === 'word' && (paragraph.lines.length === 1 || paragraph.hasOwnLines)) {
    slack = Math.max(slack, roomToGrow(paragraph, align), paragraph.lines.length === 1 ? roomOfNumber(runs) : 0);
  }
  slack = Math.max(0, slack);
  const box = { lines: paragraph.lines.length, width: edge - start + slack };
  return {
    runs: withFreeBlanks(target === 'slides' ? joinDividedWords(runs, box, measure) : runs),
    tabs: mergeTabStops(stops),
    slack,
  };
}
