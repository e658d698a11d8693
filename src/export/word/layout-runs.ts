/** The text of a paragraph for Word: runs as wide as they were in the PDF, tabs for gaps and for lines to write on. */

import type { ExportFont } from '../layout/export-fonts.ts';
import type { InkedItem } from '../layout/inked-items.ts';
import { appendRun, type PlacedParagraph, runOf, type StyledRun } from '../layout/placed-paragraphs.ts';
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
  /** Its width in the PDF. */
  want: number;
  leader?: Leader;
  spacing?: number;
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

function splitLeaders(run: StyledRun, item: InkedItem, { measure, widthRatios }: TextMeasures): Piece[] {
  const { size } = run;
  const ratio = widthRatios.get(item.fontName) ?? 1;
  // The pattern's group puts the leaders at the odd places.
  const pieces = run.text
    .split(LEADER_PATTERN)
    .map((text, index) => ({ text, leader: index % 2 ? LEADERS[text[0]] : undefined }))
    .filter(({ text }) => text)
    .map((piece) => ({ ...piece, measured: measure(piece.text, run, size) }));
  const widthOf = (leaders: boolean) =>
    pieces.reduce((sum, { leader, measured }) => (Boolean(leader) === leaders ? sum + measured : sum), 0);
  const [textWidth, leaderWidth] = [widthOf(false), widthOf(true)];
  const textScale = leaderWidth ? ratio : item.width / Math.max(textWidth, 0.001);

  return pieces.map(({ text, leader, measured }) => {
    if (leader)
      return { text, leader, want: (Math.max(0, item.width - textWidth * ratio) * measured) / (leaderWidth || 1) };
    const want = measured * textScale;
    const spacing = item.width ? (want - measured) / text.length : 0;
    if (Math.abs(spacing) <= 0.004 * size) return { text, want };
    return { text, want, spacing: Math.min(0.2 * size, Math.max(-0.15 * size, spacing)) };
  });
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

export function layoutRuns(
  { lines }: PlacedParagraph,
  isJustified: boolean,
  measures: TextMeasures,
): { runs: StyledRun[]; tabs: TabStop[] } {
  const runs: StyledRun[] = [];
  const stops: TabStop[] = [];
  for (const line of lines) {
    let before: { end: number; size: number; lineText: string } | undefined;
    for (const item of line.items) {
      const last = runs.at(-1);
      let prefix = '';
      if (before) {
        const gap = (item.start - before.end) / before.size;
        if (gap > 1.6 || (gap > 0.5 && LIST_MARKER_ONLY.test(before.lineText))) prefix = '\t';
        else if (gap > 0.15 && !last?.text.endsWith(' ') && !/^\s/.test(item.str)) prefix = ' ';
      } else if (last) {
        prefix = joinLines(last, item.str);
      }
      if (prefix === '\t') stops.push({ at: item.start });
      const run = runOf(item, prefix === '\t' ? item.str.trimStart() : item.str);
      before = { end: item.start + item.width, size: run.size, lineText: (before?.lineText ?? '') + prefix + run.text };

      let position = item.start;
      for (const { text, want, leader, spacing } of splitLeaders(run, item, measures)) {
        position += want;
        if (leader) stops.push({ at: position, leader });
        // Justified lines are stretched by Word; one that is too wide still has to be narrowed.
        const keepsSpacing = spacing !== undefined && (!isJustified || spacing < 0);
        appendRun(runs, { ...run, text: prefix + (leader ? '\t' : text), ...(keepsSpacing && { spacing }) });
        prefix = '';
      }
    }
  }
  const last = runs.at(-1)!;
  last.text = last.text.replace(/ +$/, '');
  return { runs, tabs: mergeTabStops(stops) };
}
