/**
 * Spreadsheets cut off the lines that a row is too low for, and their text lies hidden over the rows above and below. Here
 * all lines of such a cell stand in its own row, beside each other and narrowed to its width.
 */

import { formatPdfNumber, serializeName } from '../../pdf/content/content-write.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';

/** Between lines, in text sizes: enough for a blank, too little for a column. */
const BLANK = 0.35;
/** As a share of the width that letters have; between narrower ones, blanks would no longer show. */
const NARROWEST = 0.6;
/** In points. */
const SAME_PLACE = 0.6;
/** Of letters below the line, in text sizes. */
const DEPTH = 0.25;
/** To the next cell, in text sizes. */
const COLUMN_GAP = 1;
/** In text sizes; higher clips belong to frames and pictures. */
const HIGHEST_ROW = 6;

export interface ChangedRun {
  run: TextRun;
  /** Operators before and after it, which leave the texts that follow as they are. */
  before: string;
  after: string;
  /** Whether it belongs to one text with the run before it, and with the one after it. */
  goesOn?: boolean;
  isGoneOn?: boolean;
}

const heightOf = ({ origin }: TextRun) => origin[1];

/** The baseline of the row's other cells, the nearest first; without any, the same for all its cells. */
function baselineOf(clip: Rect, size: number, whole: readonly TextRun[]): number {
  const inRow = whole.filter((run) => heightOf(run) > clip[1] && heightOf(run) < clip[3]);
  const beside = inRow.filter(({ origin, end }) => end[0] < clip[0] + 1 || origin[0] > clip[2] - 1);
  const wayTo = ({ origin }: TextRun) => Math.abs(origin[0] - (clip[0] + clip[2]) / 2);
  return beside.sort((a, b) => wayTo(a) - wayTo(b)).map(heightOf)[0] ?? clip[1] + DEPTH * size;
}

/** A text in its place without touching where the ones after it begin. */
export function moved(
  run: TextRun,
  to: readonly [number, number],
  share: number,
  height = Math.min(1, share / NARROWEST),
): ChangedRun {
  const { origin, matrix, font, fontSize, horizontalScale, rise } = run;
  const [perWidth, perHeight] = [Math.hypot(matrix[0], matrix[1]), Math.hypot(matrix[2], matrix[3])];
  const way = (scale: number) => (-1000 * (to[0] - origin[0])) / (perWidth * fontSize * scale);
  const lift = rise + (to[1] - origin[1]) / perHeight;
  const state = (size: number, scale: number, by: number) =>
    `${serializeName(font)} ${formatPdfNumber(size)} Tf ${formatPdfNumber(100 * scale)} Tz ${formatPdfNumber(by)} Ts`;
  const step = (by: number) => `[${formatPdfNumber(by)}] TJ`;
  const back = (run.advance * (1 - share) * 1000) / (fontSize * horizontalScale);
  return {
    run,
    before: `${step(way(horizontalScale))} ${state(fontSize * height, (horizontalScale * share) / height, lift)}`,
    after: `${state(fontSize, horizontalScale, rise)} ${step(-way(horizontalScale) - back)}`,
  };
}

interface Cell {
  clip: Rect;
  runs: TextRun[];
}

/** The texts that share a clip, which can be that of a whole row, by the cells they stand in. */
function cellsOf(clip: Rect, runs: readonly TextRun[]): Cell[] {
  const cells: Cell[] = [];
  for (const run of runs.toSorted((a, b) => a.origin[0] - b.origin[0])) {
    const last = cells.at(-1);
    if (last && run.origin[0] < last.clip[2] - SAME_PLACE) {
      last.runs.push(run);
      last.clip[2] = Math.max(last.clip[2], run.end[0]);
    } else cells.push({ clip: [run.origin[0], clip[1], run.end[0], clip[3]], runs: [run] });
  }
  for (const [index, cell] of cells.entries()) cell.clip[2] = cells[index + 1]?.clip[0] ?? clip[2];
  return cells;
}

function isLow({ clip, runs }: Cell): boolean {
  const isOutside = (run: TextRun) => heightOf(run) < clip[1] - SAME_PLACE || heightOf(run) > clip[3] - SAME_PLACE;
  const heights = runs.map(heightOf);
  const hasLines = Math.max(...heights) - Math.min(...heights) > SAME_PLACE;
  return hasLines && clip[3] - clip[1] < HIGHEST_ROW * runs[0].userSize && runs.some(isOutside);
}

/** The texts of cells with lines outside of their row; `clipOf` tells what is seen of a text. */
export function linesOfLowCells(runs: readonly TextRun[], clipOf: (run: TextRun) => Rect | undefined): ChangedRun[] {
  const rows = new Map<string, { clip: Rect; runs: TextRun[] }>();
  for (const run of runs) {
    const clip = clipOf(run);
    const row = clip && rows.get(clip.join());
    if (row) row.runs.push(run);
    else if (clip) rows.set(clip.join(), { clip, runs: [run] });
  }
  const low = [...rows.values()].flatMap((row) => cellsOf(row.clip, row.runs)).filter(isLow);
  const inLow = new Set(low.flatMap((cell) => cell.runs));
  const whole = runs.filter((run) => !inLow.has(run));
  return low.flatMap((cell) => {
    const [left, , right] = cell.clip;
    const size = cell.runs[0].userSize;
    const baseline = baselineOf(cell.clip, size, whole);
    const lines = cell.runs.toSorted((a, b) =>
      Math.abs(heightOf(a) - heightOf(b)) > SAME_PLACE ? heightOf(b) - heightOf(a) : a.origin[0] - b.origin[0],
    );
    const widths = lines.map(({ origin, end }) => end[0] - origin[0] + BLANK * size);
    const room = Math.max(size, right - left - COLUMN_GAP * size);
    const share = Math.min(1, room / widths.reduce((sum, width) => sum + width, 0));
    let at = left;
    return lines.map((run, index) => {
      const place = [at, baseline] as const;
      at += widths[index] * share;
      return moved(run, place, share);
    });
  });
}
