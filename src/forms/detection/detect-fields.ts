/**
 * Finds places for entries on flat pages: tick boxes, frames, writing lines and underscores, each named after the
 * label beside it.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { Box, Rect } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { oppositeTurn, turnBox } from '../../pdf/text/page-turn.ts';
import { LONGEST_NAME, uniqueFieldName } from '../fields/field-names.ts';
import { labelTicks } from './answer-labels.ts';
import { findAnswersBefore } from './answers-before.ts';
import { nameLineRows } from './caption-rows.ts';
import { findCellFields, kindOfHeight, roomIn } from './cell-fields.ts';
import { findCombLines } from './comb-lines.ts';
import {
  cleanLabel,
  DATE_RUN,
  type DetectedKind,
  findGridLabel,
  findLabel,
  findLabels,
  GROUPED_RUN,
  kindFromLabel,
  TICK_SIGN,
  wholeLabel,
} from './field-labels.ts';
import { type FormPage, readFormPage } from './form-page.ts';
import { letterBounds } from './letter-bounds.ts';
import { findColumnAnswers } from './tick-columns.ts';
import { tickRows } from './tick-rows.ts';
import { findTickSigns, type TickSign } from './tick-signs.ts';
import {
  boxContains,
  centreIn,
  dominantTextSize,
  isCheckCell,
  isFilled,
  isRealWord,
  smallest,
  UNREAD,
  type WordBox,
  wordBoxes,
} from './word-boxes.ts';
import { findWritingLines } from './writing-lines.ts';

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
  /** Of places for day, month and year: which of them. */
  datePart?: number;
  /** What is printed there would read as a part of the entry: strokes between the places for letters, or a "DE". */
  isOpaque?: boolean;
  /** The left and right ends of these places. */
  letterSpans?: [x1: number, x2: number][];
}

/** Pages with more shapes that could be fields are drawings. */
const MOST_FIELDS = 1000;
/** What is written on from left to right, with room above it. */
const LINES: readonly DetectedReason[] = ['Schreiblinie', 'Unterstriche', 'Punktlinie'];
/** Boxes that an office fills in itself. */
const FOR_OTHERS = /nicht (ausfüllen|beschriften|beschreiben)|bitte frei ?lassen|do not (use|write)/i;
const FILLED_LINE = new RegExp(
  `${DATE_RUN.source}|${GROUPED_RUN.source}|${/_{5,}|(?!(?<=\d)\. )(?:\. ?){8,}|…{4,}/.source}`,
  'g',
);
/** "Uhrzeit: __:__", "Im Jahr 20__" and "Klasse: ___". Names in programs have underscores beside their letters. */
const TIME_RUN = /(?<!_)_{2,4} ?: ?_{2,4}(?!_)/;
const YEAR_RUN = /(?<=(?<![p{L}\d])(?:19|20))__(?!_)/;
const SHORT_RUN = new RegExp(`${TIME_RUN.source}|${YEAR_RUN.source}|(?<![\\p{L}\\d_])_{2,4}(?![\\p{L}\\d_])`, 'gu');
/** "Beginn: ____:____ Uhr" and "Betrag: ____ , ____ €": one entry, for which the printed sign is covered. */
const SIGNED_RUN = /(?<![\p{L}\d_])_{2,} ?([:,]) ?_{2,}(?![\p{L}\d_])/gu;
const CURRENCY = /^(€|EUR)|(€|EUR)$/;
/** In the first boxes for an account number stands the country, which is no name of the others. */
const PRINTED_LETTERS = /^\p{Lu}( ?\p{Lu})?$/u;
/** In points: less than the blank between two such places. */
const INSET = 1.5;
/** A line to sign on gets this much room above it. */
const SIGNATURE_HEIGHT = 34;
/** Letters need at least this much. */
const LOWEST_LINE = 9;

/** The fields of a page, top to bottom. The names given to the finds join `usedNames`. */
export function detectFields(
  document: PDFDocument,
  pageIndex: number,
  items: readonly PageTextItem[],
  usedNames: Set<string>,
): DetectedField[] {
  const page = readFormPage(document, pageIndex, items);
  const back = oppositeTurn(page.turn);
  return detectFieldsOn(page, usedNames).map((found) => {
    const field = withPrintedCountry(found, page);
    const [x1, y1, x2, y2] = field.rect;
    const box = turnBox({ x1, y1, x2, y2 }, back);
    return { ...field, rect: [box.x1, box.y1, box.x2, box.y2], page: pageIndex };
  });
}

type Find = Omit<DetectedField, 'page'>;

/** In points. */
const WIDEST_GAP_AFTER_COUNTRY = 8;

/**
 * "IBAN: DE__ ____": on paper the country is there already. Tables and the person's own data hold the whole number, so a
 * field for it begins at the country and covers it.
 */
function withPrintedCountry(field: Find, { items, runs }: FormPage): Find {
  const { rect, label = '', reason, letters } = field;
  if (letters || !LINES.includes(reason) || !/^IBAN/i.test(label)) return field;
  const middle = (rect[1] + rect[3]) / 2;
  const country = items
    .flatMap((item) => {
      const at = /\bDE(?=[\s_|]*$|[\s_|]*_)/.exec(item.str ?? '');
      const bounds = at && letterBounds(item, at.index, at.index + 2, runs);
      return bounds ? [bounds] : [];
    })
    .find(([, y1, x2, y2]) => y1 < middle && middle < y2 + 4 && Math.abs(rect[0] - x2) < WIDEST_GAP_AFTER_COUNTRY);
  if (!country) return field;
  const [x1, y1] = country;
  return { ...field, rect: [x1, Math.min(y1, rect[1]), rect[2], rect[3]], isOpaque: true };
}

/**
 * The fields of a page as it is read; with `withShort`, also on two to four underscores, and on the short lines that
 * `findWritingLines` tells of.
 */
export function detectFieldsOn(page: FormPage, usedNames: Set<string>, withShort = false): Find[] {
  const labels = findLabels(page.items, page.runs);
  const labelsOfBoxes = labels.filter(({ text }) => !PRINTED_LETTERS.test(text));
  const words = [...wordBoxes(page.items), ...(page.print ?? [])];
  const signs = findTickSigns(page.items, page.runs);
  const found = [
    ...findCombLines(page.rulings).map((comb): Candidate => ({ ...comb, kind: 'text', reason: 'Schreiblinie' })),
    ...findCells(page, words, signs),
    ...findFrames(page, words),
    ...findWritingLines(page, words, withShort).map(
      (rect): Candidate => ({ kind: 'text', rect, reason: 'Schreiblinie' }),
    ),
    ...(withShort ? [] : findSignedRuns(page)),
    ...findFilledLines(page),
    ...(withShort ? findShortRuns(page) : []),
    ...signs.map(
      ({ rect, hasWords }): Candidate => ({ kind: 'checkbox', rect, isLoose: !hasWords, reason: 'Kästchen' }),
    ),
    ...findLooseTicks(page, words),
  ].filter(({ rect: [x1, y1, x2, y2] }) => boxContains(page.visible, (x1 + x2) / 2, (y1 + y2) / 2));
  if (found.length > MOST_FIELDS) return [];
  const isUnnamedTick = ({ kind, label }: Candidate) => kind === 'checkbox' && !label;
  const rows = tickRows(
    labels,
    found.filter(isUnnamedTick),
    found.filter((one) => !isUnnamedTick(one)),
    page.cells,
  );
  const loose = new Set(found.filter(({ isLoose }) => isLoose).map(({ rect }) => rect));
  const answers = new Map([...findAnswersBefore(rows, loose), ...findColumnAnswers(rows, words)]);
  // A box at the end of a text belongs to no words.
  const candidates = found.filter(({ rect, isLoose }) => !isLoose || answers.has(rect));

  const lines = candidates.filter(({ reason }) => LINES.includes(reason));
  const places: Candidate[] = [];
  for (const candidate of candidates) {
    const isLine = lines.includes(candidate);
    // Lines below each other come in any order.
    const rect = isLine ? roomOnLine(candidate.rect, page.cells, words, [...places, ...lines]) : candidate.rect;
    if (isFree(rect, places)) places.push({ ...candidate, rect });
  }
  places.sort(({ rect: a }, { rect: b }) => b[3] - a[3] || a[0] - b[0]);

  const rects = places.map(({ rect }) => rect);
  const tickLabels = labelTicks(
    labels,
    places.filter(isUnnamedTick).map(({ rect }) => rect),
    rects,
    answers,
  );
  const isOpenLine = ({ reason, letters, label }: Candidate) => LINES.includes(reason) && !letters && !label;
  const lineNames = nameLineRows(
    labels,
    places.filter(isOpenLine).map(({ rect }) => rect),
    rects,
  );
  const finds: Find[] = [];
  for (const place of places) {
    const { rect, reason, letters, datePart } = place;
    const isLine = LINES.includes(reason);
    const isOfSeveral = isLine || (reason === 'Rahmen' && !letters);
    const upper = isOfSeveral ? finds.find((find) => goesOnIn(find, place)) : undefined;
    const others = places.filter((other) => other !== place);
    const otherRects = others.map(({ rect }) => rect);
    const hints = { isLine: isLine && !letters, upper, others: otherRects };
    const ofGrid = reason === 'Rahmen' && !letters ? findGridLabel(labels, rect, otherRects) : undefined;
    const ofTick = isUnnamedTick(place);
    const ofDate = datePart ? finds.at(-1)?.label : undefined;
    const ofRow = lineNames.get(rect);
    const label =
      place.label ||
      ofDate ||
      ofGrid ||
      (ofRow && wholeLabel(labels, ofRow, rect, false, otherRects)) ||
      (ofTick ? tickLabels.get(rect) : findLabel(letters ? labelsOfBoxes : labels, rect, hints));
    if (label && FOR_OTHERS.test(label)) continue;
    // The format of a date needs its points.
    const kind = letters || datePart !== undefined || place.isNoDate ? place.kind : kindFromLabel(place.kind, label);
    const name = nameOfFind({ kind, label }, usedNames);
    const high: Rect = [rect[0], rect[1], rect[2], rect[1] + SIGNATURE_HEIGHT];
    const room = isLine && kind === 'signature' ? roomOnLine(high, page.cells, words, others) : rect;
    finds.push({ ...place, kind, name, label, rect: room });
  }
  return finds;
}

/** A long question is cut, so that the name keeps the answer or the column behind it. */
function shortLabel(label: string): string {
  const [, row, column] = /^(.+[:?!]) (.{1,20})$/.exec(label.replaceAll('ß', 'ss')) ?? [];
  return row ? `${row.slice(0, LONGEST_NAME - column.length - 1)} ${column}` : label;
}

/** Not taken yet; it joins the names in use. */
export function nameOfFind({ kind, label }: Pick<DetectedField, 'kind' | 'label'>, usedNames: Set<string>): string {
  return uniqueFieldName(label ? shortLabel(label) : kind === 'checkbox' ? 'auswahl' : 'feld', usedNames);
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

interface Candidate extends Omit<Find, 'name'> {
  /** Of a tick box that counts only with words before it. */
  isLoose?: boolean;
  /** Also below "Datum und Uhrzeit". */
  isNoDate?: true;
}

/** Cells of tables, and boxes made of single lines. */
function findCells(page: FormPage, words: readonly WordBox[], signs: readonly TickSign[]): Candidate[] {
  const { cells, shapes, looseTicks } = page;
  const drawn = [...shapes.boxes.filter((box) => box.stroked && isCheckCell(box)), ...looseTicks];
  const ticks = [...drawn, ...signs.map(({ rect: [x1, y1, x2, y2] }) => ({ x1, y1, x2, y2 }))];
  const isOnlySigns = ({ str }: WordBox) => !str.replace(TICK_SIGN, '').trim();
  return findCellFields(
    cells,
    ticks,
    words.filter((word) => !isOnlySigns(word)),
  ).map((field) => {
    const reason =
      field.kind === 'checkbox' ? 'Kästchen' : field.kind === 'multiline' ? 'Großer Rahmen' : ('Rahmen' as const);
    return { ...field, reason };
  });
}

/** Stroked boxes that are no cells, because they are too large or were found in a picture. */
function findFrames({ shapes, cells }: FormPage, words: readonly WordBox[]): Candidate[] {
  const dominant = dominantTextSize(words);
  return shapes.boxes.flatMap((box): Candidate[] => {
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

/** Without words beside them they are part of a drawing, and with words in them they are numbers. */
function findLooseTicks({ looseTicks }: FormPage, words: readonly WordBox[]): Candidate[] {
  return looseTicks.flatMap((box): Candidate[] => {
    const isBeside = ({ y1, y2, str }: WordBox) => {
      const [middle, middleOfWord] = [(box.y1 + box.y2) / 2, (y1 + y2) / 2];
      // Of unread words only the ink counts, and "nein" may end below the middle of its box.
      return (y1 < middle && middle < y2) || (str === UNREAD && box.y1 < middleOfWord && middleOfWord < box.y2);
    };
    const isNamed = words.some(
      (word) =>
        isBeside(word) &&
        word.x1 > (box.x1 + box.x2) / 2 &&
        word.x2 > box.x2 &&
        word.x1 - box.x2 < 20 &&
        isRealWord(word),
    );
    if (!isNamed || isFilled(words, box)) return [];
    return [{ kind: 'checkbox', rect: [box.x1, box.y1, box.x2, box.y2], reason: 'Kästchen' }];
  });
}

interface FilledLine {
  index: number;
  fill: string;
  /** Of a date: 0 for the first. */
  datePart?: number;
}

function filledLinesIn(text: string): FilledLine[] {
  return [...text.matchAll(FILLED_LINE)].flatMap(({ index: start, 0: fill }): FilledLine[] => {
    if (!DATE_RUN.test(fill)) return [{ index: start, fill }];
    return [...fill.matchAll(/_+/g)].map((part, datePart) => ({ index: start + part.index, fill: part[0], datePart }));
  });
}

/** Underscores, and dots that lead to no page number. */
function findFilledLines({ items, runs }: FormPage): Candidate[] {
  const leadsToNumber = (item: PageTextItem, end: number) => {
    const behind = item.str.slice(end).trim() || textBehind(item, items);
    return /^([ivxlc]+|[-–]?\d[\d.,]*\s*(€|EUR|%|\p{L}{1,3}[²³]?)?|[^\p{L}\p{Sc}\p{P}%]{1,4})$/iu.test(behind);
  };
  return items.flatMap((item) =>
    filledLinesIn(item.str ?? '').flatMap(({ index, fill, datePart }): Candidate[] => {
      const end = index + fill.length;
      const isUnderscore = fill.startsWith('_');
      const bounds = letterBounds(item, index, end, runs);
      if (!bounds || (!isUnderscore && leadsToNumber(item, end))) return [];
      const [x1, bottom, x2] = bounds;
      return [
        {
          kind: 'text',
          rect: [x1, bottom, x2, bottom + 16],
          reason: isUnderscore ? 'Unterstriche' : 'Punktlinie',
          datePart,
          ...(fill.includes('|') && { isOpaque: true, letterSpans: letterSpans(fill, index, item, runs) }),
        },
      ];
    }),
  );
}

function findSignedRuns({ items, runs }: FormPage): Candidate[] {
  return items.flatMap((item) => {
    const text = item.str ?? '';
    let before = 0;
    return [...text.matchAll(SIGNED_RUN)].flatMap(({ index, 0: fill, 1: sign }): Candidate[] => {
      const words = cleanLabel(text.slice(before, index));
      const end = index + fill.length;
      before = end;
      const around = [text.slice(end).trim() || textBehind(item, items), text.slice(0, index).trim()];
      const bounds = letterBounds(item, index, end, runs);
      // Two places with a comma between them may be for a street and a town.
      if (!bounds || (sign === ',' && !around.some((one) => CURRENCY.test(one)))) return [];
      const [x1, bottom, x2] = bounds;
      const label = /\p{L}{2}/u.test(words) ? words : undefined;
      return [
        {
          kind: 'text',
          rect: [x1, bottom, x2, bottom + 16],
          reason: 'Unterstriche',
          label,
          isOpaque: true,
          isNoDate: true,
        },
      ];
    });
  });
}

/** Two digits of an hour, a minute or a year have their own places, so that the print between them stays free. */
function findShortRuns({ items, runs }: FormPage): Candidate[] {
  return items.flatMap((item) => {
    const text = item.str ?? '';
    const longRuns = [...text.matchAll(FILLED_LINE)].map(({ index, 0: fill }) => ({ index, end: index + fill.length }));
    let [before, label]: [number, string | undefined] = [0, undefined];
    return [...text.matchAll(SHORT_RUN)].flatMap(({ index, 0: fill }): Candidate[] => {
      if (longRuns.some((run) => index < run.end && run.index < index + fill.length)) return [];
      const bounds = letterBounds(item, index, index + fill.length, runs);
      const start = Math.max(before, ...longRuns.filter(({ end }) => end <= index).map(({ end }) => end));
      const words = cleanLabel(text.slice(start, index).replace(/(19|20)$/, ''));
      // The second year of "20__/20__" has the name of the first.
      if (/\p{L}{2}/u.test(words)) label = words;
      before = index + fill.length;
      if (!bounds) return [];
      const [x1, bottom, x2] = bounds;
      // A text begins a little inside of its place, and two letters need all of so short a line.
      const blanks = /^ */.exec(text.slice(before))![0].length;
      const behind = letterBounds(item, before, before + blanks, runs);
      const end = behind && blanks > 0 ? behind[2] : x2 + (before === text.length ? 0.5 * item.height : 0);
      const isYear = /\d$/.test(text.slice(0, index));
      const groups = fill.includes(':') || isYear ? [...fill.matchAll(/_+/g)] : [];
      const letterSpans = groups.flatMap((group): [number, number][] => {
        const start = index + group.index;
        const [from, , to] = letterBounds(item, start, start + group[0].length, runs) ?? bounds;
        return [
          [from, (from + to) / 2],
          [(from + to) / 2, to],
        ];
      });
      return [
        {
          kind: 'text',
          rect: letterSpans.length > 0 ? [x1, bottom, x2, bottom + 16] : [x1 - INSET, bottom, end - INSET, bottom + 16],
          reason: 'Unterstriche',
          label,
          ...(letterSpans.length > 0 && { letterSpans }),
        },
      ];
    });
  });
}

/** Each underscore takes a letter; "__ | __ | __" has two for each. */
function letterSpans(fill: string, start: number, item: PageTextItem, runs: FormPage['runs']): [number, number][] {
  const isInPairs = fill.split(/[ |]+/).every((group) => group.length === 2);
  return [...fill.matchAll(isInPairs ? /__/g : /_/g)].flatMap(({ index, 0: { length } }): [number, number][] => {
    const bounds = letterBounds(item, start + index, start + index + length, runs);
    return bounds ? [[bounds[0], bounds[2]]] : [];
  });
}

/** The next words on the line of an item. */
function textBehind({ transform, width }: PageTextItem, items: readonly PageTextItem[]): string {
  const end = transform[4] + width;
  const behind = items.filter(
    (other) => other.str?.trim() && Math.abs(other.transform[5] - transform[5]) < 2 && other.transform[4] >= end - 1,
  );
  return smallest(behind, (other) => other.transform[4])?.str.trim() ?? '';
}
