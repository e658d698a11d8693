/** The names above the columns of a table where lines are drawn around them: these say what each name stands over. */

import type { RuledTable } from '../../../../pdf/text/tables/ruled-tables.ts';
import { type Atom, SMALLEST_GAP } from '../cells/row-atoms.ts';
import type { TableLine } from '../rows/table-rows.ts';
import { type Column, columnsUnder, middleOf } from '../table-columns.ts';
import { areColumnNumbers } from './names-or-values.ts';
import type { Header } from './read-header.ts';

type Cell = RuledTable['placed'][number];

const holds = ({ x1, x2, y1, y2 }: Cell, x: number, y: number) => x > x1 && x < x2 && y > y1 && y < y2;

/**
 * `undefined` where a name stands outside the boxes, or a box also holds other names, rows of the table or the
 * numbers of its columns.
 */
export function readBoxedHeader(
  lines: readonly TableLine[],
  body: readonly TableLine[],
  columns: readonly Column[],
  boxes: readonly RuledTable[],
): Header | undefined {
  const texts = new Map<Cell, string[]>();
  const numbered = new Set<Cell>();
  const cells = boxes.flatMap(({ placed }) => placed);
  for (const { atoms, baseline, size } of lines) {
    for (const atom of atoms) {
      const cell = cells.find((other) => holds(other, middleOf(atom), baseline + 0.3 * size));
      // Two names beside each other in one box have no line between them.
      const isBeside = (other: Atom) => {
        const [own, next] = [atom, other].map((one) => columnsUnder(one, columns)[0]);
        // As the mark of a footnote behind its name.
        const isNear = Math.max(atom.left - other.right, other.left - atom.right) < SMALLEST_GAP * size;
        return own !== next && !isNear && cell !== undefined && holds(cell, middleOf(other), baseline + 0.3 * size);
      };
      if (!cell || atoms.some(isBeside)) return undefined;
      texts.set(cell, [...(texts.get(cell) ?? []), atom.text]);
      if (areColumnNumbers(atoms)) numbered.add(cell);
    }
  }
  if ([...numbered].some((cell) => texts.get(cell)!.length > 1)) return undefined;
  const [first] = body;
  const used = [...texts.keys()];
  if (!first || used.length < 2 || used.some(({ y1 }) => y1 < first.baseline)) return undefined;
  const tops = [...new Set(used.map(({ row }) => row))].sort((a, b) => a - b);
  const rows = tops.map(() => columns.map((): string[] => []));
  const taken = new Set<string>();
  const merged: Header['merged'] = [];
  for (const [cell, text] of texts) {
    const under = columns.flatMap(([left, right], index) => {
      const middle = (left + right) / 2;
      return middle > cell.x1 && middle < cell.x2 ? index : [];
    });
    const down = tops.flatMap((top, index) => (top >= cell.row && top < cell.row + cell.rows ? index : []));
    if (under.length === 0) return undefined;
    for (const place of down.flatMap((row) => under.map((column) => `${row} ${column}`))) {
      if (taken.has(place)) return undefined;
      taken.add(place);
    }
    rows[down[0]][under[0]].push(...text);
    const place = { row: down[0], column: under[0], rows: down.length, columns: under.length };
    if (place.rows > 1 || place.columns > 1) merged.push(place);
  }
  return { rows, merged };
}
