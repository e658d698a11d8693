/** An entry in a row of boxes, as for an IBAN, stands there letter by letter, but is changed as the one text it is. */

import { boxContains } from '../../forms/detection/word-boxes.ts';
import type { Slot } from '../../forms/slots/slot.ts';
import { loadTypingSlots } from '../../forms/slots/typing-slots.ts';
import { rgbToHex } from '../../pdf/geometry/colors.ts';
import { turnBox } from '../../pdf/text/page-turn.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { isGroupedNumber, lettersForBoxes } from '../own-text/letters-for-boxes.ts';
import { type OwnText, randomId } from '../own-text/own-text.ts';
import { loadOwnTexts, type PlacedOwnText } from '../own-text/own-text-hits.ts';
import { draftFor, placementForSlot, type TextPlacement } from './text-placement.ts';

const isLetter = ({ text }: OwnText) => Array.from(text).length === 1;

const isLetterIn = (slot: Slot, { text, runs: [run] }: PlacedOwnText) =>
  run && isLetter(text) && boxContains(slot, (run.origin[0] + run.end[0]) / 2, (run.origin[1] + run.end[1]) / 2);

const bottomOf = (slot: Slot) => turnBox(slot, slot.turn ?? 0).y1;

/** Whether two boxes for letters belong to one row. */
export function isSameRow(box: Slot, other: Slot): boolean {
  return box.letterPlaces?.at(-1) === other.letterPlaces?.at(-1) && Math.abs(bottomOf(box) - bottomOf(other)) <= 1;
}

/** The boxes of the row that this one belongs to, in reading order. */
export function rowOf(box: Slot, slots: readonly Slot[]): Slot[] {
  return slots.filter((slot) => isSameRow(slot, box)).sort((a, b) => b.letterPlaces!.length - a.letterPlaces!.length);
}

/** The place for new letters, which ends where others stand. */
export function upToNextEntry(box: Slot, slots: readonly Slot[]): Slot {
  const { letterPlaces } = box;
  if (!letterPlaces) return box;
  const taken = rowOf(box, slots)
    .slice(-letterPlaces.length)
    .findIndex(({ filled }) => filled);
  return taken < 0 ? box : { ...box, letterPlaces: letterPlaces.slice(0, taken) };
}

/** Steps to the next place that are wider than the others, by the place before them: there a group ends. */
function groupEnds(places: readonly number[]): number[] {
  const steps = places.slice(1).map((place, index) => Math.abs(place - places[index]));
  return steps.flatMap((step, index) => (step > 1.15 * Math.min(...steps) ? [index] : []));
}

/** Longer groups and rows are pressed where writing is meant to begin. */
const LARGEST_GROUP = 4;
const DATE_DIGITS = 8;

/**
 * Nobody aims at one of the underscores of "__:__" and "__.__.____". A free row is written from its start, but a year can
 * be meant alone; else writing begins with the first free place of the pressed group.
 */
export function groupStart(box: Slot, slots: readonly Slot[]): Slot {
  if (box.kind !== 'line' || !box.letterPlaces) return box;
  const row = rowOf(box, slots);
  const at = row.indexOf(box);
  const ends = groupEnds(row[0].letterPlaces!);
  const start = (ends.findLast((end) => end < at) ?? -1) + 1;
  const end = ends.find((last) => last >= at) ?? row.length - 1;
  const isYear = row.length > LARGEST_GROUP && end === row.length - 1;
  if (row.length <= DATE_DIGITS && !isYear && !row.some(({ filled }) => filled)) return row[0];
  if (end - start >= LARGEST_GROUP) return box;
  return row[Math.max(start, row.findLastIndex(({ filled }, index) => index < at && filled) + 1)];
}

/** Whoever types the day of a date alone, or the first four signs of an account number, goes on in the next group. */
export function nextGroup(box: Slot, typed: string, slots: readonly Slot[]): Slot | null {
  const places = box.letterPlaces ?? [];
  const letters = lettersForBoxes(typed, places.length).length;
  if (!/\d/.test(typed) || groupEnds(places)[0] !== letters - 1) return null;
  const next = rowOf(box, slots).find(({ letterPlaces }) => letterPlaces!.length === places.length - letters);
  return next && !next.filled ? next : null;
}

/** Print in a row, such as "DE" or "+49", is no longer than this. */
const LONGEST_PRINT = 3;

/** The boxes behind an entry that doesn't fill its row count as taken: what comes next belongs elsewhere. */
export function withWholeEntries(slots: readonly Slot[], texts: readonly PlacedOwnText[]): Slot[] {
  const boxes = slots.filter(({ letterPlaces }) => letterPlaces);
  const rows = new Set(boxes.filter(({ letterPlaces }) => letterPlaces!.length === 1).map((end) => rowOf(end, boxes)));
  const taken = new Set(
    [...rows]
      .filter(
        (row) =>
          row.filter(({ filled }) => filled).length > LONGEST_PRINT ||
          row.some((box) => box.filled && texts.some((text) => isLetterIn(box, text))),
      )
      .flat(),
  );
  return slots.map((slot) => (taken.has(slot) ? { ...slot, filled: true } : slot));
}

export interface LetterEntry {
  /** The first box, with the places up to the next entry of the row. */
  slot: Slot;
  text: string;
  /** One for each place; free boxes get theirs here. */
  ids: string[];
  /** Where the letter stands in the text. */
  at: number;
}

/** Places in groups such as "__.__.____" are for a date, which is typed with points. */
function withPoints(text: string, places: readonly number[]): string {
  return groupEnds(places.slice(0, text.length)).join() === '1,3' && /^\d{6}(\d\d)?$/.test(text)
    ? text.replace(/^(..)(..)/, '$1.$2.')
    : text;
}

/** The whole entry that a letter belongs to; null for every other text. */
export function letterEntryOf(
  letter: OwnText,
  slots: readonly Slot[],
  texts: readonly PlacedOwnText[],
): LetterEntry | null {
  const boxes = slots.filter(({ letterPlaces }) => letterPlaces);
  const own = texts.find(({ text }) => text.id === letter.id);
  const box = own && boxes.find((slot) => isLetterIn(slot, own));
  if (!box) return null;
  const row = rowOf(box, boxes);
  const letters = row.map((slot) => texts.find((text) => isLetterIn(slot, text))?.text);
  const textOf = (some: typeof letters) => Array.from(some, (text) => text?.text ?? ' ').join('');
  // Numbers leave no box free; between words there is one.
  const step = isGroupedNumber(textOf(letters).trim()) ? 1 : 2;
  const isFilled = (from: number, to: number) => letters.slice(Math.max(0, from), to).some(Boolean);
  let start = row.indexOf(box);
  let end = start + 1;
  while (isFilled(start - step, start)) start--;
  while (isFilled(end, end + step)) end++;
  const next = letters.findIndex((text, index) => index >= end && text);
  const letterPlaces = row[start].letterPlaces!.slice(0, next < 0 ? undefined : next - start);
  const written = textOf(letters.slice(start, end));
  const text = withPoints(written, letterPlaces);
  const place = row.indexOf(box) - start;
  return {
    slot: { ...row[start], letterPlaces },
    text,
    at: text === written ? place : place + Math.min(2, Math.floor(place / 2)),
    ids: letterPlaces.map((_, index) => letters[start + index]?.id ?? randomId()),
  };
}

/** The caret goes behind the entry, or the letter alone is selected, so that the next one typed takes its place. */
export async function placementOfLetterRow(
  record: OpenDocument,
  letter: OwnText,
  isOnlyLetter = false,
): Promise<TextPlacement | null> {
  if (!isLetter(letter)) return null;
  const { page, style } = letter;
  const pageSlots = await loadTypingSlots(record, page).catch(() => null);
  const entry = pageSlots && letterEntryOf(letter, pageSlots.slots, await loadOwnTexts(record, page));
  if (!entry) return null;
  const { slot, text, ids, at } = entry;
  const placement = placementForSlot(record.id, page, slot);
  const look = { ...style.font, size: style.size, color: rgbToHex(style.color) };
  const selectAt = isOnlyLetter ? ([at, at + 1] as const) : ([text.length, text.length] as const);
  return { ...placement, selectAt, letters: { ids, draft: { ...draftFor(placement), ...look, text } } };
}
