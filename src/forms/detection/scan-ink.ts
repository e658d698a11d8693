/** The dark pixels of a scanned page: its ruling lines, and the pieces that hang together. */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';

export interface Ink {
  /** One byte per pixel, 1 for ink. */
  data: Uint8Array;
  width: number;
  height: number;
}

/** In pixels, all sides included. */
export interface InkBox {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** A row (or column) of pixels from the first to the last dark one. */
interface Run {
  at: number;
  from: number;
  to: number;
}

export interface InkLine extends Run {
  runs: Run[];
}

/** Ink is darker than this share of what lies around it, so that gray paper is none, but a thin gray line is. */
const INK_SHARE = 0.78;
/** Anything is ink that is darker than this share of the paper. */
const DARK_SHARE = 0.5;

/** `reach` says how far around a pixel it is compared, in pixels. */
export function inkOf({ data, width, height }: GrayImage, reach: number): Ink {
  const counts = new Uint32Array(256);
  for (const level of data) counts[level]++;
  const paper = counts.lastIndexOf(Math.max(...counts.subarray(128)));
  const stride = width + 1;
  const sums = new Float64Array(stride * (height + 1));
  for (let y = 0; y < height; y++) {
    for (let x = 0, inRow = 0; x < width; x++) {
      inRow += data[y * width + x];
      sums[(y + 1) * stride + x + 1] = sums[y * stride + x + 1] + inRow;
    }
  }
  const ink = new Uint8Array(width * height);
  for (let y = 0, pixel = 0; y < height; y++) {
    const [top, bottom] = [Math.max(0, y - reach) * stride, Math.min(height, y + reach + 1) * stride];
    const rows = (bottom - top) / stride;
    for (let x = 0; x < width; x++, pixel++) {
      const [left, right] = [Math.max(0, x - reach), Math.min(width, x + reach + 1)];
      const around = (sums[bottom + right] - sums[top + right] - sums[bottom + left] + sums[top + left]) / rows;
      const level = data[pixel];
      if (level < DARK_SHARE * paper || level * (right - left) < INK_SHARE * around) ink[pixel] = 1;
    }
  }
  return { data: ink, width, height };
}

/**
 * Runs of ink of at least a length; single light pixels don't part them. Two rows are taken together: a thin line that
 * was scanned askew in black and white jumps between them.
 */
function longRuns({ data, width, height }: Ink, alongRows: boolean, least: number): Run[] {
  const [lines, length, lineStep, step] = alongRows ? [height, width, width, 1] : [width, height, 1, width];
  const runs: Run[] = [];
  for (let at = 0; at < lines; at++) {
    let from = -1;
    let to = -1;
    for (let i = 0, pixel = at * lineStep; i <= length; i++, pixel += step) {
      if (i < length && (data[pixel] || data[pixel + lineStep])) {
        if (from < 0) from = i;
        to = i;
      } else if (from >= 0 && (i === length || i - to >= 2)) {
        if (to - from + 1 >= least) runs.push({ at, from, to });
        from = -1;
      }
    }
  }
  return runs;
}

/**
 * Lines of at least a length and at most a thickness. One that climbs by some pixels comes as several runs, each a row
 * above the last.
 */
export function findInkLines(ink: Ink, alongRows: boolean, least: number, thickest: number): InkLine[] {
  const closed: Run[][] = [];
  let open: Run[][] = [];
  for (const run of longRuns(ink, alongRows, least)) {
    const isLate = (runs: Run[]) => runs[runs.length - 1].at < run.at - 1;
    closed.push(...open.filter(isLate));
    open = open.filter((runs) => !isLate(runs));
    const line = open.find((runs) =>
      runs.some(({ at, from, to }) => at >= run.at - 1 && from <= run.to + 3 && run.from <= to + 3),
    );
    if (line) line.push(run);
    else open.push([run]);
  }
  return [...closed, ...open].flatMap((runs) => {
    const [from, to] = [Math.min(...runs.map((run) => run.from)), Math.max(...runs.map((run) => run.to))];
    const pixels = runs.reduce((sum, run) => sum + run.to - run.from + 1, 0);
    const at = runs.reduce((sum, run) => sum + run.at * (run.to - run.from + 1), 0) / pixels;
    // Each run stands for its row and the next one.
    return pixels / (to - from + 1) <= thickest + 1 ? [{ at: at + 0.5, from, to, runs }] : [];
  });
}

/** Whether the line lies within a dark area, between rows of white text. */
export function isInDark(
  { data, width, height }: Ink,
  { at, from, to }: InkLine,
  isRow: boolean,
  reach: number,
): boolean {
  const isInk = (along: number, across: number) => {
    const [x, y] = isRow ? [along, across] : [across, along];
    return x >= 0 && y >= 0 && x < width && y < height && data[y * width + x] === 1;
  };
  const middle = Math.round(at);
  let count = 0;
  for (let along = from; along <= to; along++) {
    if (isInk(along, middle - reach) && isInk(along, middle + reach)) count++;
  }
  return count > 0.3 * (to - from + 1);
}

/** The ink without these lines. */
export function withoutLines(ink: Ink, rows: readonly InkLine[], columns: readonly InkLine[]): Ink {
  const data = ink.data.slice();
  const clear = (lines: readonly InkLine[], across: number, along: number, last: number) => {
    for (const { at, from, to } of lines.flatMap(({ runs }) => runs)) {
      // The edge of a line is gray, and only some of its pixels count as ink.
      for (let beside = Math.max(0, at - 1); beside <= Math.min(last, at + 2); beside++) {
        for (let i = from; i <= to; i++) data[beside * across + i * along] = 0;
      }
    }
  };
  clear(rows, ink.width, 1, ink.height - 1);
  clear(columns, 1, ink.width, ink.width - 1);
  return { ...ink, data };
}

/** The bounds of all pieces of ink whose pixels touch each other. */
export function inkPieces({ data, width, height }: Ink): InkBox[] {
  const pieces: (InkBox & { joined?: InkBox })[] = [];
  type Piece = (typeof pieces)[number];
  const rootOf = (piece: Piece): Piece => {
    let root = piece;
    while (root.joined) root = root.joined;
    return root;
  };
  let above: { from: number; to: number; piece: Piece }[] = [];
  for (let y = 0; y < height; y++) {
    const row: typeof above = [];
    let next = 0;
    for (let x = 0; x < width; x++) {
      if (!data[y * width + x]) continue;
      const from = x;
      while (x + 1 < width && data[y * width + x + 1]) x++;
      let piece: Piece | undefined;
      while (next < above.length && above[next].to < from - 1) next++;
      for (let i = next; i < above.length && above[i].from <= x + 1; i++) {
        const other = rootOf(above[i].piece);
        if (piece && other !== piece) {
          piece.left = Math.min(piece.left, other.left);
          piece.right = Math.max(piece.right, other.right);
          piece.top = Math.min(piece.top, other.top);
          other.joined = piece;
        }
        piece ??= other;
      }
      if (!piece) {
        piece = { left: from, top: y, right: x, bottom: y };
        pieces.push(piece);
      }
      piece.left = Math.min(piece.left, from);
      piece.right = Math.max(piece.right, x);
      piece.bottom = y;
      row.push({ from, to: x, piece });
    }
    above = row;
  }
  return pieces.filter((piece) => !piece.joined);
}
