/** Tables whose texts tell the columns, and lines or colours only the rows, as a grid. */

import type { PaintedArea } from '../layout/painted-areas.ts';
import { paragraphBottom, paragraphLeft, paragraphRight, paragraphTop } from '../layout/paragraphs/paragraph-box.ts';
import { type BorderedTable, type FilledGrid, THICKEST_LINE, withBorders } from './bordered-tables.ts';
import type { TableRow } from './table-xml.ts';

/** In points: from the outermost texts to the line or edge around them. */
const LARGEST_MARGIN = 16;
/** In points: what lines and texts may share. */
const OVERLAP = 2;
/** In points: places nearer to each other are one. */
const SAME_PLACE = 2;

const nearest = (places: readonly number[], to: number) =>
  places.toSorted((a, b) => Math.abs(a - to) - Math.abs(b - to)).at(0);

/** The middles of lines and the edges of areas. */
function placesOf(areas: readonly PaintedArea[], from: 'x1' | 'y1', to: 'x2' | 'y2'): number[] {
  return areas.flatMap((area) =>
    area[to] - area[from] <= THICKEST_LINE ? [(area[from] + area[to]) / 2] : [area[from], area[to]],
  );
}

/** Where rows meet: on the only line between their texts, or in their middle; undefined where there are several. */
function rowEdges(rows: readonly TableRow[], areas: readonly PaintedArea[], above: number): number[] | undefined {
  const texts = rows.map(({ cells }) => cells.flat());
  const tops = texts.map((row) => Math.min(...row.map(paragraphTop)));
  const bottoms = texts.map((row) => Math.max(...row.map(paragraphBottom)));
  const places = placesOf(areas, 'y1', 'y2');
  const between = (from: number, to: number) => places.filter((at) => at > from - OVERLAP && at < to + OVERLAP);
  const top = nearest(between(Math.max(above, tops[0] - LARGEST_MARGIN), tops[0]), tops[0]);
  const last = bottoms[bottoms.length - 1];
  const bottom = nearest(between(last, last + LARGEST_MARGIN), last);
  const inner = tops.slice(1).map((next, index) => {
    const found = between(bottoms[index], next);
    if (found.length === 0) return (bottoms[index] + next) / 2;
    return Math.max(...found) - Math.min(...found) <= SAME_PLACE ? found[0] : undefined;
  });
  const edges = [top ?? tops[0], ...inner, bottom ?? last];
  return edges.every((edge, index) => edge !== undefined && (index === 0 || edge > edges[index - 1]! + 1))
    ? (edges as number[])
    : undefined;
}

/** Where columns meet: on the lines between their texts, if there are some. */
function columnEdges(rows: readonly TableRow[], areas: readonly PaintedArea[]): number[] {
  const texts = rows.flatMap(({ cells }) => cells.flat());
  const [{ edges }] = rows;
  const places = placesOf(areas, 'x1', 'x2');
  const isFree = (at: number) =>
    texts.every((text) => paragraphLeft(text) > at - OVERLAP || paragraphRight(text) < at + OVERLAP);
  const parts = (a: number, b: number) =>
    texts.some((text) => {
      const middle = (paragraphLeft(text) + paragraphRight(text)) / 2;
      return middle > Math.min(a, b) && middle < Math.max(a, b);
    });
  const [left, right] = [Math.min(...texts.map(paragraphLeft)), Math.max(...texts.map(paragraphRight))];
  const inner = edges.slice(1, -1).map((edge) => {
    const own = places.filter((at) => at > left && at < right && isFree(at) && !parts(at, edge));
    return nearest(own, edge) ?? edge;
  });
  const first = Math.min(left, ...places.filter((at) => at > left - LARGEST_MARGIN));
  const last = Math.max(right, ...places.filter((at) => at < edges[edges.length - 1] + LARGEST_MARGIN));
  return [first, ...inner, last];
}

/** `above` is where the text before the table ends. */
export function ruledRows(
  rows: readonly TableRow[],
  painted: readonly PaintedArea[],
  above: number,
): BorderedTable | undefined {
  const texts = rows.flatMap(({ cells }) => cells.flat());
  const [top, bottom] = [Math.min(...texts.map(paragraphTop)), Math.max(...texts.map(paragraphBottom))];
  const areas = painted.filter(
    ({ y1, y2 }) => y2 > Math.max(above, top - LARGEST_MARGIN) - OVERLAP && y1 < bottom + LARGEST_MARGIN,
  );
  const ys = areas.length > 0 ? rowEdges(rows, areas, above) : undefined;
  if (!ys) return undefined;
  const own = areas.filter(({ y1, y2 }) => y2 > ys[0] - OVERLAP && y1 < ys[ys.length - 1] + OVERLAP);
  const xs = columnEdges(rows, own);
  if (xs.some((x, index) => index > 0 && x < xs[index - 1] + 1)) return undefined;
  const cells = rows.flatMap((row, index): FilledGrid['cells'] => {
    const isCrossed = (x: number) =>
      row.cells.flat().some((text) => paragraphLeft(text) < x - OVERLAP && paragraphRight(text) > x + OVERLAP);
    const starts = xs.flatMap((x, column) => (column === 0 || column === xs.length - 1 || !isCrossed(x) ? column : []));
    return starts.slice(1).map((end, at) => {
      const column = starts[at];
      const inside = row.cells.filter((cell) => {
        const middle = (Math.min(...cell.map(paragraphLeft)) + Math.max(...cell.map(paragraphRight))) / 2;
        return middle > xs[column] && middle < xs[end];
      });
      return { row: index, column, rows: 1, columns: end - column, paragraphs: inside.flat() };
    });
  });
  const count = cells.reduce((sum, { paragraphs }) => sum + paragraphs.length, 0);
  return count === texts.length ? withBorders({ xs, ys, cells }, painted) : undefined;
}
