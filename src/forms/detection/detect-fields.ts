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
import { cleanLabel, type DetectedKind, findLabel, kindFromLabel, type LabelSpan } from './field-labels.ts';
import { type FormPage, readFormPage } from './form-page.ts';
import {
  centreIn,
  dominantTextSize,
  isFilled,
  isRealWord,
  labelInside,
  type WordBox,
  wordBoxes,
  wordLabel,
} from './word-boxes.ts';

export type DetectedReason = 'Kästchen' | 'Rahmen' | 'Großer Rahmen' | 'Schreiblinie' | 'Unterstriche';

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
}

/** Pages with more shapes that could be fields are drawings. */
const MOST_FIELDS = 1000;
/** A line to sign on gets this much room above it. */
const SIGNATURE_HEIGHT = 34;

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
  const finds: Find[] = [];
  const isFree = (rect: Rect) => !finds.some((find) => overlaps(find.rect, rect));

  const candidates = [
    ...findFrames([...page.shapes.boxes, ...(raster?.boxes ?? [])], page, words),
    ...findWritingLines([...page.shapes.segments, ...(raster?.segments ?? [])], page, words),
    ...findUnderscores(page),
  ];
  if (candidates.length > MOST_FIELDS) return [];

  for (const { rect, reason, ...candidate } of candidates) {
    if (!isFree(rect)) continue;
    const label = candidate.label || findLabel(labels, rect, candidate.kind === 'checkbox') || undefined;
    const kind = kindFromLabel(candidate.kind, label);
    const [x1, y1, x2, y2] = rect;
    const isLow = kind === 'signature' && y2 - y1 < 30;
    const room: Rect = isLow ? [x1, y1, x2, y1 + SIGNATURE_HEIGHT] : rect;
    if (!isFree(room)) continue;
    const name = uniqueFieldName(label ?? (kind === 'checkbox' ? 'auswahl' : 'feld'), usedNames);
    finds.push({ kind, rect: room, name, label, reason });
  }
  return finds.sort((a, b) => b.rect[3] - a.rect[3] || a.rect[0] - b.rect[0]);
}

function overlaps(a: Rect, b: Rect): boolean {
  return a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3];
}

type Candidate = Omit<Find, 'name'>;

/** Stroked boxes. A large one around the cells of a table is none. */
function findFrames(boxes: BoxesAndSegments['boxes'], { cells }: FormPage, words: readonly WordBox[]): Candidate[] {
  const dominant = dominantTextSize(words);
  return boxes.flatMap((box): Candidate[] => {
    const { x1, y1, x2, y2, stroked } = box;
    const [width, height] = [x2 - x1, y2 - y1];
    if (!stroked) return [];
    if (width >= 6 && width <= 22 && Math.abs(width - height) < 2.5) {
      return [{ kind: 'checkbox', rect: [x1, y1, x2, y2], reason: 'Kästchen' }];
    }
    if (width <= 60 || height < 12 || height >= 300) return [];
    if (height > 40 && cells.filter((cell) => centreIn(box, cell)).length > 1) return [];
    const print = labelInside(words, box, dominant);
    const rect: Rect = [x1 + 1, y1 + 1, x2 - 1, print?.y1 ?? y2 - 1];
    const label = wordLabel(print);
    return height <= 40
      ? [{ kind: 'text', rect, label, reason: 'Rahmen' }]
      : [{ kind: 'multiline', rect, label, reason: 'Großer Rahmen' }];
  });
}

/** Lines with room above them: none that underline text, close a filled cell, or are the upper edge of a frame. */
function findWritingLines(
  segments: BoxesAndSegments['segments'],
  { rulings, cells }: FormPage,
  words: readonly WordBox[],
): Candidate[] {
  const dominant = dominantTextSize(words);
  const isOver = (box: Box, left: number, right: number) => box.x1 < right - 2 && box.x2 > left + 2;
  const hasSide = (x: number, y: number) =>
    rulings.vertical.some(({ at, from, to }) => Math.abs(at - x) <= 1.5 && from <= y && y <= to);
  const isTaken = (left: number, right: number, y: number) =>
    [left, right].every((x) => hasSide(x, y - 4) && !hasSide(x, y + 4)) ||
    words.some(
      (word) => word.baseline > y - 2 && word.baseline < y + 14 && isOver(word, left, right) && isRealWord(word),
    ) ||
    cells.some(
      (cell) =>
        Math.abs(cell.y1 - y) <= 1.5 &&
        isOver(cell, left, right) &&
        isFilled(words, cell) &&
        !labelInside(words, cell, dominant),
    );
  return segments.flatMap(({ x1, y1, x2, y2 }): Candidate[] => {
    const [left, right] = [Math.min(x1, x2), Math.max(x1, x2)];
    if (Math.abs(y1 - y2) > 1 || right - left < 60 || isTaken(left, right, y1)) return [];
    return [{ kind: 'text', rect: [left, y1 + 1, right, y1 + 16], reason: 'Schreiblinie' }];
  });
}

function findUnderscores({ items, runs }: FormPage): Candidate[] {
  return items.flatMap((item) =>
    [...(item.str ?? '').matchAll(/_{5,}/g)].flatMap(({ index, 0: { length } }): Candidate[] => {
      const bounds = boundsOf(item, index, index + length);
      if (!bounds) return [];
      const [x1, x2] = measureUnderscores(runs, item, index, index + length) ?? [bounds[0], bounds[2]];
      // One piece of text may hold several places: "Name: _____ Ort: _____".
      const label = cleanLabel(item.str.slice(0, index).split(/_{3,}/).at(-1) ?? '');
      return [{ kind: 'text', rect: [x1, bounds[1], x2, bounds[1] + 16], label, reason: 'Unterstriche' }];
    }),
  );
}

/** What stands before the place for the entry, in every piece of text. */
function findLabels(items: readonly PageTextItem[]): LabelSpan[] {
  return items.flatMap((item) => {
    const before = (item.str ?? '').split(/_{3,}/)[0].trimEnd();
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
function measureUnderscores(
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
