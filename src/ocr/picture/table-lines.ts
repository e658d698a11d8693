/**
 * The lines of tables. The engine takes those close to a figure for a sign of it, as in "63,44|", loses its comma, and
 * passes over much of a narrow table: it reads the picture without them. They tell the order of what it read.
 */

import { groupBy } from '../../formats/group-by.ts';
import { type Ground, groundOf } from '../../forms/detection/scans/scan-ground.ts';
import { FAINT_INK_SHARE, type Ink, inkOf } from '../../forms/detection/scans/scan-ink.ts';
import { findScanLines, type ScanLine, type ScanLines } from '../../forms/detection/scans/scan-lines.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { RecognizedLine } from '../words/words.ts';
import { paperNoise } from './paper-noise.ts';

/** In points: the strokes of letters are shorter, also where a scan tears a line. */
const [SHORTEST, SHORTEST_PIECE] = [20, 8];
/** In points: so close to another one a line meets it. */
const REACH = 2.5;
/** Fewer are a frame, or a place to write on. */
const [FEWEST_ACROSS, FEWEST_DOWN] = [3, 2];
/** In points, and in pixels: what is thicker is no line, and wider gaps part two of them. */
const [THICKEST, WIDEST_GAP] = [3, 2];
/** Of a line, how much has paper on both sides at least: text may stand right beside it in every row. */
const THIN = 0.12;
/** In points: so far a table may lie askew beside its lines' middles. */
const MARGIN = 6;
/** In points: lines closer to each other are one, and from the other on a row has room around its text. */
const [LOWEST_ROW, ROOMY_ROW] = [5, 25];
/** Of a table's width, that a line between two of its rows takes. Others part merged cells. */
const WHOLE_ROW = 0.6;
/** Of a line's height: by how much the text of neighbouring cells differs in height above the page's foot. */
const LEVEL = 0.45;

/** Where cells have room, the lines stand far from the text, and lead the engine to single digits between them. */
function isNarrow({ horizontal }: ScanLines, scale: number): boolean {
  const places = horizontal.map(({ at }) => at).sort((a, b) => a - b);
  const heights = places.slice(1).map((at, index) => (at - places[index]) / scale);
  const rows = heights.filter((height) => height > LOWEST_ROW).sort((a, b) => a - b);
  return rows.length > 0 && rows[rows.length >> 1] < ROOMY_ROW;
}

/** Those that meet each other, as often as in a table. */
function tablesAmong({ horizontal, vertical }: ScanLines, scale: number): ScanLines[] {
  const [across, down] = [horizontal, vertical].map((lines) =>
    lines.filter(({ from, to }) => to - from >= SHORTEST * scale),
  );
  const reach = REACH * scale;
  const isWithin = (at: number, { from, to }: ScanLine) => at >= from - reach && at <= to + reach;
  const tables: ScanLines[] = [];
  const waiting = new Set(down);
  for (const first of down) {
    if (!waiting.delete(first)) continue;
    const table: ScanLines = { horizontal: [], vertical: [first] };
    const left = new Set(across);
    for (const line of table.vertical) {
      for (const row of left) {
        if (!isWithin(row.at, line) || !isWithin(line.at, row)) continue;
        left.delete(row);
        table.horizontal.push(row);
        for (const other of waiting) {
          if (isWithin(row.at, other) && isWithin(other.at, row) && waiting.delete(other)) table.vertical.push(other);
        }
      }
    }
    // The line of a row meets those at both ends of a cell; the feet of its figures may meet one.
    table.horizontal = table.horizontal.filter(
      (row) => table.vertical.filter(({ at }) => isWithin(at, row)).length > 1,
    );
    if (table.horizontal.length >= FEWEST_ACROSS && table.vertical.length >= FEWEST_DOWN && isNarrow(table, scale))
      tables.push(table);
  }
  return tables;
}

const endsOf = (lines: readonly ScanLine[]) =>
  [Math.min(...lines.map(({ at }) => at)), Math.max(...lines.map(({ at }) => at))] as const;

/** How many pixels in a direction, and the step from one to the next. */
type Steps = readonly [count: number, step: number];

interface Stretch {
  /** Of its first pixel. */
  start: number;
  length: number;
}

/** Pixels of ink behind each other, row by row, or column by column with the steps exchanged. */
function findStretches({ data }: Ink, first: number, [rows, rowStep]: Steps, [columns, step]: Steps, scale: number) {
  const [shortest, thickest] = [SHORTEST * scale, Math.ceil(THICKEST * scale)];
  const isThin = (at: number) => {
    let size = 1;
    for (let near = at - rowStep; size <= thickest && data[near]; near -= rowStep) size++;
    for (let near = at + rowStep; size <= thickest && data[near]; near += rowStep) size++;
    return size <= thickest;
  };
  const found: Stretch[] = [];
  for (let row = 0; row < rows; row++) {
    const start = first + row * rowStep;
    let [from, gap] = [-1, 0];
    for (let column = 0, at = start; column <= columns; column++, at += step) {
      if (column < columns && data[at]) {
        if (from < 0) from = column;
        gap = 0;
      } else if (from >= 0 && (++gap > WIDEST_GAP || column === columns)) {
        const length = column - gap + 1 - from;
        if (length >= shortest) {
          let count = 0;
          for (let index = 0; index < length; index++) if (isThin(start + (from + index) * step)) count++;
          if (count >= THIN * length) found.push({ start: start + from * step, length });
        }
        from = -1;
      }
    }
  }
  return found;
}

interface WithoutTableLines {
  image: GrayImage;
  tables: ScanLines[];
  /** Only of the same picture: what it is printed on needn't be looked for again. */
  paper?: { ground: Ground; noise: Uint8Array };
}

/** `scale` is pixels per point. The same picture where it shows no table. */
export function clearTableLines(image: GrayImage, scale: number): WithoutTableLines {
  const { width, height } = image;
  const ground = groundOf(image, scale);
  const noise = paperNoise(image, ground);
  const ink = inkOf(image, ground, FAINT_INK_SHARE, noise);
  const tables = tablesAmong(findScanLines(ink, ink, scale, SHORTEST_PIECE, FEWEST_ACROSS), scale);
  if (tables.length === 0) return { image, tables, paper: { ground, noise } };
  const data = image.data.slice();
  const clear = (stretches: readonly Stretch[], step: number, across: number) => {
    for (const { start, length } of stretches) {
      for (let index = 0, at = start; index < length; index++, at += step) {
        // With its edge, which is half as dark.
        for (const pixel of [at - across, at, at + across]) {
          const [x, y] = [pixel % width, Math.floor(pixel / width)];
          data[pixel] = Math.max(data[pixel], ground.data[(y >> 1) * ground.width + (x >> 1)]);
        }
      }
    }
  };
  for (const { horizontal, vertical } of tables) {
    const margin = MARGIN * scale;
    const [[top, bottom], [left, right]] = [endsOf(horizontal), endsOf(vertical)];
    const [x, y] = [left, top].map((edge) => Math.max(2, Math.floor(edge - margin)));
    const columns: Steps = [Math.min(width - 2, Math.ceil(right + margin)) - x, 1];
    const rows: Steps = [Math.min(height - 2, Math.ceil(bottom + margin)) - y, width];
    const first = y * width + x;
    const across = horizontal.flatMap(({ runs = [] }) =>
      runs.map(({ at, from, to }) => ({ start: at * width + from, length: to - from + 1 })),
    );
    clear(across, 1, width);
    clear(findStretches(ink, first, columns, rows, scale), width, 1);
  }
  return { image: { data, width, height }, tables };
}

/** Lines of text beside each other as one, as the engine gives those of a table whose lines it sees. */
function joined(lines: readonly RecognizedLine[]): RecognizedLine {
  const [first, last] = [lines[0], lines[lines.length - 1]];
  const [boxes, heights] = [
    lines.map(({ bbox }) => bbox),
    lines.map(({ rowAttributes }) => rowAttributes?.rowHeight ?? 0),
  ];
  const bbox = {
    x0: Math.min(...boxes.map(({ x0 }) => x0)),
    y0: Math.min(...boxes.map(({ y0 }) => y0)),
    x1: Math.max(...boxes.map(({ x1 }) => x1)),
    y1: Math.max(...boxes.map(({ y1 }) => y1)),
  };
  const baseline = { ...first.baseline, x1: last.baseline.x1, y1: last.baseline.y1 };
  const words = lines.flatMap((line) => line.words);
  return { ...first, baseline, bbox, rowAttributes: { rowHeight: Math.max(...heights) }, words };
}

const middleOf = ({ bbox: { x0, x1, y0, y1 } }: RecognizedLine) => [(x0 + x1) / 2, (y0 + y1) / 2] as const;

/** Whether no cell has a second line of text. */
const areLevel = (lines: readonly RecognizedLine[]) =>
  lines.every((line, index) => {
    const before = lines[index - 1];
    if (!before) return true;
    const size = Math.max(line.bbox.y1 - line.bbox.y0, before.bbox.y1 - before.bbox.y0);
    return (
      line.bbox.x0 >= before.bbox.x1 - size / 2 && Math.abs(middleOf(line)[1] - middleOf(before)[1]) < LEVEL * size
    );
  });

/** Without its lines the engine takes the columns of a table for those of a newspaper: row by row again, each from left to right. */
export function inOrderOfTables(lines: readonly RecognizedLine[], tables: readonly ScanLines[]): RecognizedLine[] {
  let ordered = [...lines];
  for (const [index, { horizontal, vertical }] of tables.entries()) {
    const [[top, bottom], [left, right]] = [endsOf(horizontal), endsOf(vertical)];
    const inside = ordered.filter((line) => {
      const [x, y] = middleOf(line);
      return x > left && x < right && y > top && y < bottom;
    });
    if (inside.length === 0) continue;
    const block = Math.max(...lines.map((line) => line.block ?? 0)) + 1 + index;
    const parting = horizontal.filter(({ from, to }) => to - from >= WHOLE_ROW * (right - left));
    const rowOf = (line: RecognizedLine) => parting.filter(({ at }) => at < middleOf(line)[1]).length;
    const columnOf = ({ bbox }: RecognizedLine) =>
      vertical.filter(({ at }) => at < bbox.x0 + (bbox.y1 - bbox.y0) / 2).length;
    const rows = [...groupBy(inside, rowOf)].sort(([one], [other]) => one - other);
    const sorted = rows.flatMap(([, row]) => {
      const cells = row
        .map((line) => ({ ...line, block }))
        .sort((a, b) => columnOf(a) - columnOf(b) || middleOf(a)[1] - middleOf(b)[1]);
      return areLevel(cells) ? [joined(cells)] : cells;
    });
    const start = ordered.indexOf(inside[0]);
    const moved = new Set(inside);
    ordered = [...ordered.slice(0, start), ...sorted, ...ordered.slice(start).filter((line) => !moved.has(line))];
  }
  return ordered;
}
