/**
 * Spreadsheets cut off a text that is too long for its cell, and the next cell's text follows at once. The engine reports
 * both as one. Here such texts end before the next column, with the gap that columns have.
 */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import { type ContentEdit, setContentStream, spliceContent } from '../../pdf/content/page-content.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { readPageScene, type Setting } from '../../pdf/content/page-scene.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { breathe } from '../../pdf/pause.ts';
import type { DrawnRow } from '../../pdf/text/tables/drawn-rows.ts';
import type { RulingLine } from '../../pdf/text/tables/rulings.ts';
import { seamsOfCloseColumns, textsOfCloseColumns } from './close-columns.ts';
import { type ChangedRun, linesOfLowCells } from './low-cells.ts';

/** In text sizes. */
const TOUCHING = 0.9;
const COLUMN_GAP = 1;
/** Between the cells of a spreadsheet. */
const SEAM = 0.2;
/** In points. */
const SAME_PLACE = 0.6;
/** No text is set closer: what is left of one would be a few strokes. */
const NARROWEST = 0.2;

interface CellText {
  run: TextRun;
  next: TextRun;
}

/** The texts that end where the next cell's text begins, each with that one. */
function textsOfFullCells(runs: readonly TextRun[], clipOf: (run: TextRun) => Rect | undefined): CellText[] {
  const lines = new Map<number, TextRun[]>();
  for (const run of runs) {
    const height = Math.round(run.origin[1]);
    lines.set(height, [...(lines.get(height) ?? []), run]);
  }
  const touching = runs.flatMap((run): CellText[] => {
    const [end, clip] = [run.end[0], clipOf(run)];
    const height = Math.round(run.origin[1]);
    const [next] = [height - 1, height, height + 1]
      .flatMap((at) => lines.get(at) ?? [])
      .filter(({ origin }) => origin[0] > run.origin[0] + SAME_PLACE && origin[0] < end + TOUCHING * run.userSize)
      .filter((other) => clipOf(other)?.join() !== clip?.join())
      .sort((a, b) => a.origin[0] - b.origin[0]);
    return next ? [{ run, next }] : [];
  });
  // Some programs clip the first letter of a line to its own place.
  const isCutOff = ({ run, next }: CellText) =>
    run.glyphs > 1 && next.origin[0] > (clipOf(run)?.[2] ?? Infinity) - SAME_PLACE;
  const starts = touching.filter(isCutOff).map(({ next }) => next.origin[0]);
  return touching.filter(({ next }) => starts.some((start) => Math.abs(start - next.origin[0]) < SAME_PLACE));
}

const seenEnd = ({ run, next }: CellText, clip: Rect | undefined) =>
  Math.min(run.end[0], next.origin[0] - SEAM * run.userSize, clip?.[2] ?? Infinity);

function narrowed({ run, next }: CellText): ChangedRun {
  const room = next.origin[0] - COLUMN_GAP * run.userSize - run.origin[0];
  const share = Math.min(1, Math.max(NARROWEST, room / (run.end[0] - run.origin[0])));
  const stretch = (by: number) => `${formatPdfNumber(100 * run.horizontalScale * by)} Tz`;
  return { run, before: stretch(share), after: stretch(1) };
}

/** As a share of the page's width. */
const WIDEST_CELL = 0.6;
/** In points. */
const HIGHEST_ROW = 80;

/** Marked content makes the engine begin a new text. */
const NEW_TEXT = '/Span BMC EMC';

/** Gives the number of the text object that a run is drawn in. */
function textObjects(ops: readonly ContentOp[]): (run: TextRun) => number {
  let count = 0;
  const numbers = ops.map(({ operator }) => (operator === 'BT' ? ++count : count));
  return ({ index }) => numbers[index];
}

interface PartedPage {
  isChanged: boolean;
  /** Where the texts of columns meet that stand hardly further apart than words. Only where whole texts keep their width. */
  seams: RulingLine[];
  /** The table at its end. */
  last?: DrawnRow[];
}

function partCells(doc: PDFDocument, page: PDFPage, keepsLook: boolean, before?: DrawnRow[]): PartedPage {
  const { content, ops, runs } = readPageRuns(doc, page);
  const { settings } = readPageScene(ops);
  const isCell = ({ clip }: Setting) =>
    clip && (clip[2] - clip[0] < WIDEST_CELL * page.getWidth() || clip[3] - clip[1] < HIGHEST_ROW);
  const hasCells = [...settings.values()].some(isCell);
  const level = runs.filter(({ dir, userSize }) => dir[0] > 0.999 && userSize > 0);
  const clipOf = ({ index }: TextRun) => settings.get(index)?.clip;
  const low = hasCells ? linesOfLowCells(level, clipOf) : [];
  const isMoved = new Set(low.map(({ run }) => run));
  const rest = level.filter((run) => !isMoved.has(run));
  const full = hasCells ? textsOfFullCells(rest, clipOf) : [];
  const seenEnds = new Map(full.map((cell) => [cell.run, seenEnd(cell, clipOf(cell.run))]));
  const { changed: close, last } = keepsLook
    ? { changed: [] }
    : textsOfCloseColumns(rest, { seenEnds, objectOf: textObjects(ops) }, before);
  const isClose = new Set(close.map(({ run }) => run));
  const alone = full.filter(({ run }) => !isClose.has(run)).map(narrowed);
  const edits = [...low, ...close, ...alone].flatMap(({ run, before, after, goesOn, isGoneOn }) => {
    const { start, end } = ops[run.index];
    return [
      { start, end: start, text: ` ${goesOn ? '' : NEW_TEXT} ${before} ` },
      { start: end, end, text: ` ${after} ${isGoneOn ? '' : NEW_TEXT} ` },
    ] satisfies ContentEdit[];
  });
  const changed = new Set([...low, ...alone].map(({ run }) => run));
  const found = keepsLook ? seamsOfCloseColumns(rest, { objectOf: textObjects(ops) }) : [];
  const seams = found.map(({ border }) => border);
  for (const { run } of found) {
    const { start } = ops[run.index];
    if (!changed.has(run)) edits.push({ start, end: start, text: ` ${NEW_TEXT} ` });
  }
  if (edits.length === 0) return { isChanged: false, seams, last };
  setContentStream(page, doc.context.stream(spliceContent(content, edits)));
  return { isChanged: true, seams, last };
}

interface PartedPages {
  isChanged: boolean;
  /** Of each page. */
  seams: RulingLine[][];
}

/** With `keepsLook`, whole texts stay as wide as they are. */
export async function partCutOffCells(
  doc: PDFDocument,
  pages: readonly PDFPage[],
  { signal, keepsLook = false }: { signal?: AbortSignal; keepsLook?: boolean } = {},
): Promise<PartedPages> {
  let isChanged = false;
  let last: DrawnRow[] | undefined;
  const seams: RulingLine[][] = [];
  for (const page of pages) {
    let parted: PartedPage | undefined;
    try {
      parted = partCells(doc, page, keepsLook, last);
      last = parted.last;
      if (parted.isChanged) isChanged = true;
    } catch (error) {
      console.warn(error);
    }
    seams.push(parted?.seams ?? []);
    await breathe();
    signal?.throwIfAborted();
  }
  return { isChanged, seams };
}
