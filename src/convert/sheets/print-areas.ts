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

/** "'Angebot 1'!$A$1:$D$12,'Angebot 1'!$F:$F", or "Angebot.A1:Angebot.D12 Angebot.F1". Without areas all is printed. */
export function isPrinted(ranges: string): (row: number, column: number) => boolean {
  const places = ranges.replace(/'(?:[^']|'')*'/g, '').replace(/[^\s,:]*[!.]/g, '');
  const areas = places.split(/[\s,]+/).filter((range) => /^\$?[A-Z]*\$?\d*(:|$)/.test(range) && range);
  const all = areas.map(areaOf);
  return (row, column) =>
    all.length === 0 ||
    all.some(({ left, top, right, bottom }) => column >= left && column <= right && row >= top && row <= bottom);
}
