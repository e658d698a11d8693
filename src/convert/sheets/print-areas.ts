/** What somebody chose to print of a sheet. The PDF shows all of it, so people are told where it shows more. */

import type { MergedArea } from './merged-cells.ts';
import { columnIndexOf } from './xlsx-package.ts';

/** Whole columns and rows have no other end. */
function areaOf(range: string): MergedArea {
  const [from, to = from] = range.replaceAll('$', '').split(':');
  const row = (place: string, open: number) => Number(/\d+$/.exec(place)?.[0] ?? open) - 1;
  const column = (place: string, open: number) => (/^[A-Z]/.test(place) ? columnIndexOf(place) : open);
  return {
    left: column(from, 0),
    top: row(from, 1),
    right: column(to, Number.POSITIVE_INFINITY),
    bottom: row(to, Number.POSITIVE_INFINITY),
  };
}

/**
 * Tells which cells are printed, by "'Angebot 1'!$A$1:$D$12,'Angebot 1'!$F:$F" or "Angebot.A1:Angebot.D12 Angebot.F1".
 * Without areas all are.
 */
export function printedCells(ranges: string): (row: number, column: number) => boolean {
  const places = ranges.replace(/'(?:[^']|'')*'/g, '').replace(/[^\s,:]*[!.]/g, '');
  const areas = places
    .split(/[\s,]+/)
    .filter((range) => /^\$?[A-Z]*\$?\d*(:|$)/.test(range) && range)
    .map(areaOf);
  return (row, column) =>
    areas.length === 0 ||
    areas.some(({ left, top, right, bottom }) => column >= left && column <= right && row >= top && row <= bottom);
}
