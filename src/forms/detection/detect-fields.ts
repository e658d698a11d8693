/**
 * Finds places for entries on flat pages: tick boxes, frames, writing lines and underscores, each named after the
 * label beside it.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { measureEncoded } from '../../editing/existing-text/run-tools.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { quadRect } from '../../pdf/geometry/quad.ts';
import type { Box, Rect } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { oppositeTurn, turnBox, turnShapes } from '../../pdf/text/page-turn.ts';
import type { BoxesAndSegments } from '../../pdf/text/rulings.ts';
import { indexTextItems, rangeQuads } from '../../pdf/text/text-index.ts';
import { uniqueFieldName } from '../fields/field-names.ts';
import { findCellFields, kindOfHeight, roomIn } from './cell-fields.ts';
import { cleanLabel, type DetectedKind, findLabel, kindFromLabel, type LabelSpan } from './field-labels.ts';
import { type FormPage, readFormPage } from './form-page.ts';
import { centreIn, dominantTextSize, isRealWord, smallest, type WordBox, wordBoxes } from './word-boxes.ts';

export type DetectedReason = 'Kästchen' | 'Rahmen' | 'Großer Rahmen' | 'Schreiblinie' | 'Unterstriche' | 'Punktlinie';

export interface DetectedField {
  kind: DetectedKind;
  rect: Rect;
  /** Counts from 0. */
  page: number;
  /** Unique in the document. */
  name: string;
  label?: string;
  /** What it was recognised by, as the list of finds says it. */
  reason: DetectedReason;
  /** Of boxes for single letters: how many there are. */
  letters?: number;
}

/** Pages with more shapes that could be fields are drawings. */
const MOST_FIELDS = 1000;
/** What is printed to be written on. */
const FILL_RUN = /_{3,}|\.{8,}|…{4,}/;
/** Empty boxes and circles as text, also as the symbol fonts of word processors name them. */
const TICK_SIGN = /[□▢○◯◻☐❏❐❑❒⬜\u{f06f}-\u{f072}\u{f0a8}]/gu;
/** What is written on from left to right, with room above it. */
const LINES: readonly DetectedReason[] = ['Schreiblinie', 'Unterstriche', 'Punktlinie'];
/** A line to sign on gets this much room above it. */
const SIGNATURE_HEIGHT = 34;
/** Letters need at least this much. */
const LOWEST_LINE = 9;

/**
 * The fields of a page, top to bottom. `raster` adds the boxes and lines found in the picture of a scanned page. The
 * names given to the finds join `usedNames`.
 */
export function detectFields(
  document: PDFDocument,
  pageIndex: number,
  items: readonly PageTextItem[],
  usedNames: Set<string>,
  raster?: BoxesAndSegments,
): DetectedField[] {
  const page = readFormPage(document, pageIndex, items);
  const back = oppositeTurn(page.turn);
  return detectFieldsOn(page, usedNames, raster && turnShapes(raster, page.turn)).map((field) => {
    const [x1, y1, x2, y2] = field.rect;
    const box = turnBox({ x1, y1, x2, y2 }, back);
    return { ...field, rect: [box.x1, box.y1, box.x2, box.y2], page: pageIndex };
  });
}

type Find = Omit<DetectedField, 'page'>;

/** The fields of a page as it is read. */
export function detectFieldsOn(page: FormPage, usedNames: Set<string>, raster?: BoxesAndSegments): Find[] {
  const labels = findLabels(page.items);
  const words = wordBoxes(page.items);
  const candidates = [
    ...findFrames([...page.shapes.boxes, ...(raster?.boxes ?? [])], page, words),
    ...findCells(page, words),
    ...findWritingLines([...page.shapes.segments, ...(raster?.segments ?? [])], page, words),
    ...findFilledLines(page),
    ...findTickSigns(page),
  ];
  if (candidates.length > MOST_FIELDS) return [];

  const places: Candidate[] = [];
  for (const candidate of candidates) {
    const isLine = LINES.includes(candidate.reason);
    const rect = isLine ? roomOnLine(candidate.rect, page.cells, words, places) : candidate.rect;
    if (isFree(rect, places)) places.push({ ...candidate, rect });
  }
  places.sort(({ rect: a }, { rect: b }) => b[3] - a[3] || a[0] - b[0]);

  const finds: Find[] = [];
  for (const place of places) {
    const { rect, reason, letters } = place;
    const isTick = place.kind === 'checkbox';
    const isLine = LINES.includes(reason);
    const upper = isLine ? finds.find((find) => goesOnIn(find, place)) : undefined;
    const label = place.label || findLabel(labels, rect, { preferRight: isTick, isLine, upper }) || undefined;
    // The format of a date needs its points.
    const kind = letters ? place.kind : kindFromLabel(place.kind, label);
    const name = nameOfFind({ kind, label }, usedNames);
    const others = places.filter((other) => other !== place);
    const high: Rect = [rect[0], rect[1], rect[2], rect[1] + SIGNATURE_HEIGHT];
    const room = isLine && kind === 'signature' ? roomOnLine(high, page.cells, words, others) : rect;
    finds.push({ ...place, kind, name, label, rect: room });
  }
  return finds;
}

/** Not taken yet; it joins the names in use. */
export function nameOfFind({ kind, label }: Pick<DetectedField, 'kind' | 'label'>, usedNames: Set<string>): string {
  return uniqueFieldName(label ?? (kind === 'checkbox' ? 'auswahl' : 'feld'), usedNames);
}

/** Lines below each other take one text. */
function goesOnIn({ rect: above, reason }: Find, place: Candidate): boolean {
  const distance = above[1] - place.rect[1];
  return (
    reason === place.reason &&
    distance > 0 &&
    distance < 36 &&
    Math.abs(above[0] - place.rect[0]) < 3 &&
    Math.abs(above[2] - place.rect[2]) < 3
  );
}

/** What is free of a place on a line: above it may be print, a table or another place. */
function roomOnLine(
  [x1, y1, x2, y2]: Rect,
  cells: readonly Box[],
  words: readonly WordBox[],
  others: readonly Candidate[],
): Rect {
  const obstacles: Rect[] = [
    ...[...words.filter(isRealWord), ...cells].map((box): Rect => [box.x1, box.y1, box.x2, box.y2]),
    ...others.map(({ rect }) => rect),
  ];
  const above = obstacles.filter((rect) => rect[0] < x2 - 1 && rect[2] > x1 + 1 && rect[1] > y1 + LOWEST_LINE);
  return [x1, y1, x2, Math.min(y2, ...above.map((rect) => rect[1]))];
}

function isFree(rect: Rect, taken: readonly Candidate[]): boolean {
  return !taken.some((other) => overlaps(other.rect, rect));
}

function overlaps(a: Rect, b: Rect): boolean {
  return a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3];
}

type Candidate = Omit<Find, 'name'>;

/** Cells of tables, and boxes made of single lines. */
function findCells({ cells }: FormPage, words: readonly WordBox[]): Candidate[] {
  return findCellFields(cells, words).map((field) => {
    const reason =
      field.kind === 'checkbox' ? 'Kästchen' : field.kind === 'multiline' ? 'Großer Rahmen' : ('Rahmen' as const);
    return { ...field, reason };
  });
}

/** Stroked boxes that are no cells, because they are too large or were found in a picture. */
function findFrames(boxes: BoxesAndSegments['boxes'], { cells }: FormPage, words: readonly WordBox[]): Candidate[] {
  const dominant = dominantTextSize(words);
  return boxes.flatMap((box): Candidate[] => {
    const { x1, y1, x2, y2, stroked } = box;
    const [width, height] = [x2 - x1, y2 - y1];
    if (!stroked || cells.some((cell) => centreIn(box, cell))) return [];
    if (Math.min(width, height) >= 6 && width <= 22 && Math.abs(width - height) < 2.5) {
      return [{ kind: 'checkbox', rect: [x1, y1, x2, y2], reason: 'Kästchen' }];
    }
    const place = width > 60 && height >= 12 && height < 300 && roomIn(words, box, dominant);
    if (!place) return [];
    const { room, label } = place;
    const kind = kindOfHeight(height);
    return [
      {
        kind,
        rect: [room.x1 + 1, room.y1 + 1, room.x2 - 1, room.y2 - 1],
        label,
        reason: kind === 'text' ? 'Rahmen' : 'Großer Rahmen',
      },
    ];
  });
}

/** Lines with room above them: none that underline text, or belong to a cell or a frame. */
function findWritingLines(
  segments: BoxesAndSegments['segments'],
  { rulings, cells }: FormPage,
  words: readonly WordBox[],
): Candidate[] {
  const isOver = (box: Box, left: number, right: number) => box.x1 < right - 2 && box.x2 > left + 2;
  const hasSide = (x: number, y: number) =>
    rulings.vertical.some(({ at, from, to }) => Math.abs(at - x) <= 1.5 && from <= y && y <= to);
  const isTaken = (left: number, right: number, y: number) =>
    [left, right].every((x) => hasSide(x, y - 4) && !hasSide(x, y + 4)) ||
    words.some(
      (word) => word.baseline > y - 2 && word.baseline < y + 14 && isOver(word, left, right) && isRealWord(word),
    ) ||
    cells.some((cell) => [cell.y1, cell.y2].some((edge) => Math.abs(edge - y) <= 1.5) && isOver(cell, left, right));
  return segments.flatMap(({ x1, y1, x2, y2 }): Candidate[] => {
    const [left, right] = [Math.min(x1, x2), Math.max(x1, x2)];
    if (Math.abs(y1 - y2) > 1 || right - left < 60 || isTaken(left, right, y1)) return [];
    return [{ kind: 'text', rect: [left, y1 + 1, right, y1 + 16], reason: 'Schreiblinie' }];
  });
}

/** Underscores, and dots that lead to no page number. */
function findFilledLines({ items, runs }: FormPage): Candidate[] {
  const leadsToNumber = (item: PageTextItem, end: number) => {
    const behind = item.str.slice(end).trim() || textBehind(item, items);
    return /^(\d+|[ivxlc]+)$/i.test(behind);
  };
  return items.flatMap((item) =>
    [...(item.str ?? '').matchAll(/_{5,}|\.{8,}|…{4,}/g)].flatMap(({ index, 0: fill }): Candidate[] => {
      const end = index + fill.length;
      const isUnderscore = fill.startsWith('_');
      const bounds = boundsOf(item, index, end);
      if (!bounds || (!isUnderscore && leadsToNumber(item, end))) return [];
      const [x1, x2] = measureLetters(runs, item, index, end) ?? [bounds[0], bounds[2]];
      // One piece of text may hold several places: "Name: _____ Ort: _____".
      const label = cleanLabel(item.str.slice(0, index).split(FILL_RUN).at(-1) ?? '');
      return [
        {
          kind: 'text',
          rect: [x1, bounds[1], x2, bounds[1] + 16],
          label,
          reason: isUnderscore ? 'Unterstriche' : 'Punktlinie',
        },
      ];
    }),
  );
}

/** The next words on the line of an item. */
function textBehind({ transform, width }: PageTextItem, items: readonly PageTextItem[]): string {
  const end = transform[4] + width;
  const behind = items.filter(
    (other) => other.str?.trim() && Math.abs(other.transform[5] - transform[5]) < 2 && other.transform[4] >= end - 1,
  );
  return smallest(behind, (other) => other.transform[4])?.str.trim() ?? '';
}

/** Boxes that are letters of a font, with words behind them: "☐ Ja". */
function findTickSigns({ items, runs }: FormPage): Candidate[] {
  return items.flatMap((item) =>
    [...(item.str ?? '').matchAll(TICK_SIGN)].flatMap(({ index, 0: sign }): Candidate[] => {
      const bounds = boundsOf(item, index, index + sign.length);
      const text = item.str.slice(index + sign.length).trim() || textBehind(item, items);
      const label = cleanLabel(text.split(TICK_SIGN)[0]);
      if (!bounds || !label) return [];
      const [x1, x2] = measureLetters(runs, item, index, index + sign.length) ?? [bounds[0], bounds[2]];
      const [middle, baseline] = [(x1 + x2) / 2, item.transform[5]];
      const side = Math.max(8, 0.9 * item.height);
      const bottom = baseline + 0.35 * item.height - side / 2;
      return [
        {
          kind: 'checkbox',
          rect: [middle - side / 2, bottom, middle + side / 2, bottom + side],
          label,
          reason: 'Kästchen',
        },
      ];
    }),
  );
}

/** What stands before the place for the entry, in every piece of text. */
function findLabels(items: readonly PageTextItem[]): LabelSpan[] {
  return items.flatMap((item) => {
    const before = (item.str ?? '').split(FILL_RUN)[0].split(TICK_SIGN)[0].trimEnd();
    const rect = /[^\s_]/.test(before) && boundsOf(item, 0, before.length);
    return rect ? [{ text: cleanLabel(before), rect }] : [];
  });
}

function boundsOf(item: PageTextItem, start: number, end: number): Rect | undefined {
  const quad = rangeQuads(indexTextItems([item]), start, end)[0];
  return quad && quadRect(quad);
}

/**
 * The exact x positions at which characters of an item start and end, from the font they are set in. Null when that
 * font doesn't give the width that the engine reports.
 */
function measureLetters(
  runs: readonly TextRun[],
  item: PageTextItem,
  start: number,
  end: number,
): [number, number] | null {
  const [x, y] = item.transform.slice(4);
  const run = runs.find(
    ({ info, origin, dir }) => info && Math.abs(origin[0] - x) < 0.5 && Math.abs(origin[1] - y) < 0.5 && dir[0] > 0.999,
  );
  if (!run) return null;
  const widthOf = (text: string) => {
    const bytes = run.info?.encode(text);
    return bytes ? measureEncoded(run, bytes) : Number.NaN;
  };
  if (!(Math.abs(widthOf(item.str) - item.width) <= 1)) return null;
  return [run.origin[0] + widthOf(item.str.slice(0, start)), run.origin[0] + widthOf(item.str.slice(0, end))];
}
