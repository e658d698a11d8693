/** "__.__.____" on a form is three fields side by side, for the day, the month and the year. */

import type { FieldInfo } from './field-info.ts';
import { withGermanDate } from './iso-date.ts';

const DATE = /^(\d{1,2})\.(\d{1,2})\.(\d{4})$/;
/** In points: the width of a point with its blanks. */
const WIDEST_GAP = 12;

function goesOnWith(one: FieldInfo, next: FieldInfo | undefined): boolean {
  if (!one.label || one.label !== next?.label || next.type !== 'text' || one.type !== 'text') return false;
  const [a, b] = [one.at, next.at];
  const gap = a && b && a.page === b.page && Math.abs(a.rect[1] - b.rect[1]) < 1 ? b.rect[0] - a.rect[2] : -1;
  return gap >= 0 && gap < WIDEST_GAP;
}

/** 0 for the field of a day, 1 and 2 for those of its month and year; undefined for any other. */
export function datePartOf(fields: readonly FieldInfo[], index: number): number | undefined {
  const isFirst = (at: number) =>
    at >= 0 && goesOnWith(fields[at], fields[at + 1]) && goesOnWith(fields[at + 1], fields[at + 2]);
  return [2, 1, 0].find((before) => isFirst(index - before));
}

/** Undefined for any text that is no date. */
export function partOfDate(text: string, part: number | undefined): string | undefined {
  return part === undefined ? undefined : DATE.exec(withGermanDate(text).trim())?.[part + 1];
}
