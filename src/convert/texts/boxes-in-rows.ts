/** Finds the text boxes of a Word page that stand in rows and columns, as the cells of a table made for its looks. */

import { below, child, isNamed } from '../package/office-package.ts';
import { readAlign } from './docx-styles.ts';

const EMU_PER_POINT = 12700;
/** In points. */
const SAME_HEIGHT = 3;
const LARGEST_DISTANCE = 60;
const EDGE = 10;

interface PlacedBox {
  box: Element;
  left: number;
  right: number;
  top: number;
}

/** A box by itself, or the rows of a table with `undefined` for empty cells. */
export type BoxOrRows = Element | (Element | undefined)[][];

/** Where the boxes of one paragraph are measured from, so that their places can be compared. */
const COMPARABLE = { 'wp:positionH': ['page'], 'wp:positionV': ['page', 'paragraph'] };

function placeOf(box: Element): PlacedBox | undefined {
  let frame: Element | null = box;
  while (frame && !isNamed(frame, 'wp:anchor')) frame = frame.parentElement;
  const offsetOf = (name: 'wp:positionH' | 'wp:positionV') => {
    const position = child(frame, name);
    const offset = child(position, 'wp:posOffset')?.textContent;
    const isComparable = COMPARABLE[name].includes(position?.getAttribute('relativeFrom') ?? '');
    return isComparable && offset ? Number(offset) / EMU_PER_POINT : Number.NaN;
  };
  const [left, top] = [offsetOf('wp:positionH'), offsetOf('wp:positionV')];
  const width = Number(child(frame, 'wp:extent')?.getAttribute('cx')) / EMU_PER_POINT;
  return Number.isFinite(left + top + width) ? { box, left, right: left + width, top } : undefined;
}

/** The boxes of each row in their columns; undefined where two of a row share one. */
function inColumns(rows: readonly PlacedBox[][]): (Element | undefined)[][] | undefined {
  const whole = inColumnsOf(rows);
  // What doesn't fit below rows that did is the next table, or a list.
  if (whole || (rows.length > 2 && inColumnsOf(rows.slice(0, -1)))) return whole;
  return inColumnsOf(rows.map((row) => row.map(atEdge)));
}

/** Boxes have room to grow, across their neighbours too; the edge that their text is aligned to stays in its column. */
function atEdge(placed: PlacedBox): PlacedBox {
  const isRight = readAlign(child(below(placed.box, 'w:p'), 'w:pPr')) === 'right';
  return isRight ? { ...placed, left: placed.right - EDGE } : { ...placed, right: placed.left + EDGE };
}

function inColumnsOf(rows: readonly PlacedBox[][]): (Element | undefined)[][] | undefined {
  const columns: { left: number; right: number }[] = [];
  for (const { left, right } of rows.flat().sort((a, b) => a.left - b.left)) {
    const last = columns.at(-1);
    if (last && left < last.right - 1) last.right = Math.max(last.right, right);
    else columns.push({ left, right });
  }
  const cells = rows.map((row) =>
    columns.map((column) => row.filter(({ left }) => left >= column.left && left < column.right - 1)),
  );
  if (cells.flat().some(({ length }) => length > 1)) return undefined;
  return cells.map((row) => row.map(([cell]) => cell?.box));
}

/** As long as the next row fits the columns, it belongs to the table. */
export function boxesInRows(boxes: readonly Element[]): BoxOrRows[] {
  const found: BoxOrRows[] = [];
  let rows: PlacedBox[][] = [];
  let cells: (Element | undefined)[][] = [];
  const close = () => {
    if (rows.length > 1) found.push(cells);
    else found.push(...rows.flat().map(({ box }) => box));
    [rows, cells] = [[], []];
  };
  const heights: PlacedBox[][] = [];
  const all = boxes.map((box) => placeOf(box));
  if (all.includes(undefined)) return [...boxes];
  for (const placed of all as PlacedBox[]) {
    const last = heights.at(-1);
    if (last && Math.abs(last[0].top - placed.top) < SAME_HEIGHT) last.push(placed);
    else heights.push([placed]);
  }
  for (const row of heights) {
    const above = rows.at(-1)?.[0].top ?? row[0].top;
    const isNear = row[0].top >= above && row[0].top - above < LARGEST_DISTANCE;
    const fitting = row.length > 1 && isNear ? inColumns([...rows, row]) : undefined;
    if (!fitting) close();
    cells = fitting ?? inColumns([row]) ?? [];
    if (row.length > 1 && cells.length > 0) rows.push(row);
    else found.push(...row.map(({ box }) => box));
  }
  close();
  return found;
}
