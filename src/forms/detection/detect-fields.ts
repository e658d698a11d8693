/**
 * Finds places for entries on flat pages: tick boxes, frames, writing lines and underscores, each named after the
 * label beside it.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { measureEncoded } from '../../editing/existing-text/run-tools.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { type Matrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import { quadRect } from '../../pdf/geometry/quad.ts';
import { type Box, boundingRect, cornersOf, type Rect } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { oppositeTurn, turnBox } from '../../pdf/text/page-turn.ts';
import type { BoxesAndSegments, Segment } from '../../pdf/text/rulings.ts';
import { indexTextItems, rangeQuads } from '../../pdf/text/text-index.ts';
import { uniqueFieldName } from '../fields/field-names.ts';
import { findCellFields, kindOfHeight, roomIn } from './cell-fields.ts';
import { cleanLabel, type DetectedKind, findLabel, kindFromLabel, type LabelSpan } from './field-labels.ts';
import { type FormPage, readFormPage, readScannedForm, type ScannedPage } from './form-page.ts';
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
/** From dots to the box that they lead to; a number may stand between them. */
const LONGEST_LEAD = 100;
/** Letters need at least this much. */
const LOWEST_LINE = 9;

/**
 * The fields of a page, top to bottom; of a scanned one, those that its picture shows. The names given to the finds join
 * `usedNames`.
 */
export function detectFields(
  document: PDFDocument,
  pageIndex: number,
  items: readonly PageTextItem[],
  usedNames: Set<string>,
  scan?: ScannedPage,
): DetectedField[] {
  const page = scan ? readScannedForm(scan, items) : readFormPage(document, pageIndex, items);
  const back = oppositeTurn(page.turn);
  return detectFieldsOn(page, usedNames).map((field) => {
    const [x1, y1, x2, y2] = field.rect;
    const box = scan ? uprightOn(field.rect, scan.toPage) : turnBox({ x1, y1, x2, y2 }, back);
    return { ...field, rect: [box.x1, box.y1, box.x2, box.y2], page: pageIndex };
  });
}

/** A field stands upright on a page whose picture lies a little askew. */
function uprightOn([x1, y1, x2, y2]: Rect, toPage: Matrix): Box {
  const [x, y] = transformPoint(toPage, [(x1 + x2) / 2, (y1 + y2) / 2]);
  const isOnSide = Math.abs(toPage[1]) > Math.abs(toPage[0]);
  const scale = Math.hypot(toPage[0], toPage[1]);
  const [width, height] = isOnSide ? [y2 - y1, x2 - x1] : [x2 - x1, y2 - y1];
  const [across, up] = [(scale * width) / 2, (scale * height) / 2];
  return { x1: x - across, y1: y - up, x2: x + across, y2: y + up };
}

type Find = Omit<DetectedField, 'page'>;

/** The fields of a page as it is read. */
export function detectFieldsOn(page: FormPage, usedNames: Set<string>): Find[] {
  const labels = findLabels(page.items);
  const words = [...wordBoxes(page.items), ...page.print];
  const candidates = [
    ...findFrames(page.shapes.boxes, page, words),
    ...findCells(page, words),
    ...findWritingLines(page.shapes.segments, page, words),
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
function findCells(page: FormPage, words: readonly WordBox[]): Candidate[] {
  return findCellFields(page, words).map((field) => {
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
  { rulings, cells, print }: FormPage,
  words: readonly WordBox[],
): Candidate[] {
  // The upper edge of a dark bar looks like a line.
  const isEdge = (left: number, right: number, y: number) =>
    print.some(
      (box) => Math.abs(box.y2 - y) < 3 && Math.min(box.x2, right) - Math.max(box.x1, left) > 0.7 * (right - left),
    );
  // A line as wide as the page's text parts its sections, unless there are several to write on.
  const [textLeft, textRight] = [Math.min(...words.map(({ x1 }) => x1)), Math.max(...words.map(({ x2 }) => x2))];
  const isDivider = (line: Segment) =>
    textRight - textLeft > 0.6 * rulings.width &&
    Math.abs(line.x2 - line.x1) > 0.93 * (textRight - textLeft) &&
    !segments.some(
      (other) =>
        Math.abs(other.y1 - line.y1) > 8 &&
        Math.abs(other.y1 - line.y1) < 36 &&
        Math.abs(other.x1 - line.x1) < 3 &&
        Math.abs(other.x2 - line.x2) < 3,
    );
  const isOver = (box: Box, left: number, right: number) => box.x1 < right - 2 && box.x2 > left + 2;
  const hasSide = (x: number, y: number) =>
    rulings.vertical.some(({ at, from, to }) => Math.abs(at - x) <= 1.5 && from <= y && y <= to);
  const isTaken = (left: number, right: number, y: number) =>
    [left, right].every((x) => hasSide(x, y - 4) && !hasSide(x, y + 4)) ||
    words.some(
      (word) => word.baseline > y - 2 && word.baseline < y + 14 && isOver(word, left, right) && isRealWord(word),
    ) ||
    cells.some((cell) => [cell.y1, cell.y2].some((edge) => Math.abs(edge - y) <= 1.5) && isOver(cell, left, right));
  return segments.flatMap((segment): Candidate[] => {
    const { x1, y1, x2, y2 } = segment;
    const [left, right] = [Math.min(x1, x2), Math.max(x1, x2)];
    if (
      Math.abs(y1 - y2) > 1 ||
      right - left < 60 ||
      isTaken(left, right, y1) ||
      isEdge(left, right, y1) ||
      isDivider(segment)
    ) {
      return [];
    }
    return [{ kind: 'text', rect: [left, y1 + 1, right, y1 + 16], reason: 'Schreiblinie' }];
  });
}

/** Underscores, and dots that lead neither to a number nor to a box. */
function findFilledLines({ items, runs, cells }: FormPage): Candidate[] {
  const leadsOn = (item: PageTextItem, end: number, [, y, right]: Rect) => {
    const behind = item.str.slice(end).trim() || textBehind(item, items);
    const onRow = cells.filter((cell) => cell.y1 < y + 5 && cell.y2 > y + 5);
    return (
      /^\W*(\d+[a-zA-Z]?|[ivxlcIVXLC]+|[A-Z])(\([a-z]\))?[.)]?$/.test(behind) ||
      (onRow.some(({ x1 }) => x1 > right - 3 && x1 - right < LONGEST_LEAD) &&
        !onRow.some(({ x1, x2 }) => x1 < right - 3 && x2 > right))
    );
  };
  return items.flatMap((item) =>
    [...(item.str ?? '').matchAll(/_{5,}|\.{8,}|…{4,}/g)].flatMap(({ index, 0: fill }): Candidate[] => {
      const end = index + fill.length;
      const isUnderscore = fill.startsWith('_');
      const bounds = boundsOf(item, index, end);
      if (!bounds || (!isUnderscore && leadsOn(item, end, bounds))) return [];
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

/** What stands before the place for the entry, in every piece of text. Pieces of one text, as of small capitals, are joined. */
function findLabels(items: readonly PageTextItem[]): LabelSpan[] {
  const spans = items.flatMap((item) => {
    const before = (item.str ?? '').split(FILL_RUN)[0].split(TICK_SIGN)[0].trimEnd();
    const rect = /[^\s_]/.test(before) && boundsOf(item, 0, before.length);
    // Dots lead on to the place.
    const end = rect && /^\s*[.…]/.test(item.str.slice(before.length)) ? item.transform[4] + item.width : undefined;
    return rect
      ? [{ text: before, rect, end, baseline: item.transform[5], size: item.height, isWhole: before === item.str }]
      : [];
  });
  const joined: typeof spans = [];
  for (const span of spans) {
    const last = joined.at(-1);
    const gap = last ? span.rect[0] - last.rect[2] : 0;
    if (last?.isWhole && Math.abs(last.baseline - span.baseline) < 1 && Math.abs(gap) < 0.45 * last.size) {
      const isWord = gap > 0.15 * last.size;
      joined[joined.length - 1] = {
        ...span,
        text: last.text + (isWord ? ' ' : '') + span.text.trimStart(),
        rect: boundingRect([...cornersOf(last.rect), ...cornersOf(span.rect)]),
        size: Math.max(last.size, span.size),
      };
    } else joined.push(span);
  }
  return joined.map(({ text, rect, end }) => ({ text: cleanLabel(text), rect, end }));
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
