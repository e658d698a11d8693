/** The text of a paragraph for Word: runs as wide as they were in the PDF, tabs for gaps and for lines to write on. */

import type { ExportFont } from '../layout/export-fonts.ts';
import type { InkedItem } from '../layout/inked-items.ts';
import {
  appendRun,
  endsEarly,
  firstWordWidth,
  type PlacedLine,
  type PlacedParagraph,
  runOf,
  type StyledRun,
} from '../layout/placed-paragraphs.ts';
import { itemSize } from '../layout/seen-page.ts';

export type MeasureText = (text: string, font: ExportFont, size: number) => number;

type Leader = 'underscore' | 'dot' | 'hyphen';

export interface TabStop {
  /** From the page's left edge, in points. */
  at: number;
  leader?: Leader;
}

interface Piece {
  text: string;
  /** Its width in the PDF, and in the family that stands in. */
  want: number;
  measured: number;
  leader?: Leader;
}

export interface TextMeasures {
  measure: MeasureText;
  /** By font id: how much wider the PDF's font is than the family that stands in for it. */
  widthRatios: ReadonlyMap<string, number>;
}

export const SOFT_HYPHEN = '\u00ad';
const LEADER_PATTERN = /(_{3,}|\.{4,}|…{2,}|-{4,})/;
const LEADERS: Record<string, Leader> = { _: 'underscore', '.': 'dot', '…': 'dot', '-': 'hyphen' };
const LIST_MARKER_ONLY = /^\s*(?:[•‣◦▪▫■□●○–—-]|\(?(?:\d{1,3}|[A-Za-z])[.)]|[ivxIVX]{1,4}\.)$/;

export function textMeasures(items: readonly InkedItem[], measure: MeasureText): TextMeasures {
  const sums = new Map<string, [inPdf: number, measured: number]>();
  for (const item of items) {
    if (!item.width || LEADER_PATTERN.test(item.str)) continue;
    const [inPdf, measured] = sums.get(item.fontName) ?? [0, 0];
    sums.set(item.fontName, [inPdf + item.width, measured + measure(item.str, item.font, itemSize(item))]);
  }
  return {
    measure,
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

/** What makes a piece as wide as it was, and never wider: a line that breaks moves everything below it. */
function fitOf({ text, want, measured }: Piece, size: number, mayWiden: boolean): Pick<StyledRun, 'spacing' | 'scale'> {
  if (!want || !measured) return {};
  // Pushed closer than this, letters would touch.
  if (want < 0.94 * measured) return { scale: Math.max(30, 2 * Math.floor((50 * want) / measured)) };
  const spacing = (want - measured) / text.length;
  const isNeeded = want < 0.998 * measured || (mayWiden && spacing > 0.004 * size);
  return isNeeded ? { spacing: Math.min(0.2 * size, Math.floor(spacing * 20) / 20) } : {};
}

/** Word stretches a justified line by itself, unless it is so loose that the next word would move up into it. */
function wouldTakeNextWord({ lines }: PlacedParagraph, index: number, measure: MeasureText): boolean {
  const [{ items, start, end }, next] = [lines[index], lines[index + 1]];
  const natural = items.reduce((sum, item) => sum + measure(item.str, item.font, itemSize(item)), 0);
  return next !== undefined && natural + firstWordWidth(next) < 1.04 * (end - start);
}

function mergeTabStops(stops: readonly TabStop[]): TabStop[] {
  const leaders = new Map<number, Leader | undefined>();
  for (const stop of stops) {
    const at = Math.round(stop.at * 10) / 10;
    leaders.set(at, stop.leader ?? leaders.get(at));
  }
  return [...leaders].map(([at, leader]) => (leader ? { at, leader } : { at })).sort((a, b) => a.at - b.at);
}

/** What goes between two lines. A hyphen before a capital or a digit belongs to the word and stays: "E-Mail". */
function joinLines(last: StyledRun, next: string): string {
  if (!/[^\s-][-\u00ad]$/.test(last.text) || /^\s/.test(next)) return /\s$/.test(last.text) ? '' : ' ';
  if (/^\p{Ll}/u.test(next)) last.text = last.text.slice(0, -1) + SOFT_HYPHEN;
  return '';
}

interface LineSoFar {
  text: string;
  /** Of its last item. */
  end: number;
  size: number;
}

function separatorBefore(item: PlacedLine['items'][number], { text, end, size }: LineSoFar): string {
  const gap = (item.start - end) / size;
  if (gap > 1.6 || (gap > 0.5 && LIST_MARKER_ONLY.test(text))) return '\t';
  return gap > 0.15 && !text.endsWith(' ') && !/^\s/.test(item.str) ? ' ' : '';
}

export function layoutRuns(
  paragraph: PlacedParagraph,
  isJustified: boolean,
  { measure, widthRatios }: TextMeasures,
): { runs: StyledRun[]; tabs: TabStop[] } {
  const runs: StyledRun[] = [];
  const stops: TabStop[] = [];
  for (const [lineIndex, line] of paragraph.lines.entries()) {
    const mayWiden = !isJustified || wouldTakeNextWord(paragraph, lineIndex, measure);
    let before: LineSoFar | undefined;
    for (const item of line.items) {
      const last = runs.at(-1);
      let prefix = before ? separatorBefore(item, before) : last ? joinLines(last, item.str) : '';
      if (prefix === '\t') stops.push({ at: item.start });
      const run = runOf(item, prefix === '\t' ? item.str.trimStart() : item.str);
      const end = item.start + item.width;
      let position = item.start;
      if (before && prefix === ' ') {
        // The blank is fitted along with the item, to fill the gap.
        [run.text, position, prefix] = [` ${run.text}`, before.end, ''];
      }
      before = { end, size: run.size, text: (before?.text ?? '') + prefix + run.text };

      for (const piece of splitLeaders(run, end - position, widthRatios.get(item.fontName) ?? 1, measure)) {
        const { text, want, leader } = piece;
        position += want;
        if (leader) stops.push({ at: position, leader });
        appendRun(runs, {
          ...run,
          text: prefix + (leader ? '\t' : text),
          ...(!leader && fitOf(piece, run.size, mayWiden)),
        });
        prefix = '';
      }
    }
    if (!isJustified && endsEarly(paragraph, lineIndex)) runs.at(-1)!.text += '\n';
  }
  const last = runs.at(-1)!;
  last.text = last.text.replace(/ +$/, '');
  return { runs, tabs: mergeTabStops(stops) };
}
