/** Light text on dark areas, such as the heads of tables, made dark on light: the engine seldom reads it as it is. */

import { findPieces, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';

/** Pixels of the squares in which dark areas are looked for: wider than the strokes of letters. */
const TILE = 8;
/** Grays below are dark. */
const DARK = 170;
/** In squares. A line of text needs as much. */
const [LEAST_WIDTH, LEAST_HEIGHT] = [10, 4];
/** Of an area; the rest is its text. */
const LEAST_DARK_SHARE = 0.55;
/** Levels within which an area keeps its gray, and of the area, how much does. */
const [EVEN, LEAST_EVEN_SHARE] = [22, 0.5];
/** Pixels of the blocks whose middle gray is that around the letters: a shadow isn't as dark everywhere. */
const AROUND = 6 * TILE;
/** Levels by which text stands out from its area. */
const CONTRAST = 50;
/** Of the pixels of an area with text. */
const LEAST_TEXT = 0.005;
/** Of an area: so much in whole squares of light is lit paper beside a shadow or the table under a sheet, no text. */
const MOST_LIT = 0.2;
/** Pixels by which the edge of an area wanders on a sheet that lies a little askew. */
const RAGGED = 3 * TILE;
/** Pixels along the edge that are half as dark: inverted, they would make a line. */
const EDGE = 4;

function darkTiles({ data, width, height }: GrayImage) {
  const [across, down] = [Math.floor(width / TILE), Math.floor(height / TILE)];
  const tiles = new Uint8Array(across * down).fill(1);
  for (let y = 0; y < down * TILE; y++) {
    const row = Math.floor(y / TILE) * across;
    for (let x = 0, at = y * width; x < across * TILE; x++, at++)
      if (data[at] >= DARK) tiles[row + Math.floor(x / TILE)] = 0;
  }
  return { data: tiles, width: across, height: down };
}

/** The gray that most of the box has, or nearly so. */
function middleGray({ data, width }: GrayImage, x1: number, y1: number, x2: number, y2: number): number {
  const counts = new Uint32Array(256);
  for (let y = y1; y < y2; y++) for (let x = x1, at = y * width + x1; x < x2; x++, at++) counts[data[at]]++;
  let left = ((x2 - x1) * (y2 - y1)) / 2;
  return counts.findIndex((count) => {
    left -= count;
    return left < 0;
  });
}

/**
 * Pixels that stand out from what is around them, as [lighter, darker], and those of lit paper. Letters do so within a
 * square; the lit paper beside a shadow and its soft edge don't.
 */
function standingOut(image: GrayImage, { x1, y1, x2, y2 }: InkPiece, ground: number): [number, number, number] {
  const { data, width } = image;
  let [allLighter, allDarker, lit] = [0, 0, 0];
  let around: number[] = [];
  for (let top = y1; top < y2; top += TILE) {
    if ((top - y1) % AROUND === 0) around = [];
    for (let left = x1; left < x2; left += TILE) {
      const block = Math.floor((left - x1) / AROUND);
      const from = x1 + block * AROUND;
      around[block] ??= middleGray(image, from, top, Math.min(x2, from + AROUND), Math.min(y2, top + AROUND));
      const near = around[block];
      let [least, most, lighter, darker] = [255, 0, 0, 0];
      for (let y = top; y < top + TILE; y++) {
        for (let at = y * width + left, end = at + TILE; at < end; at++) {
          const gray = data[at];
          if (gray < least) least = gray;
          if (gray > most) most = gray;
          if (gray >= near + CONTRAST) lighter++;
          else if (gray < near - CONTRAST) darker++;
        }
      }
      if (least >= ground + CONTRAST) lit += TILE * TILE;
      if (most - least < CONTRAST) continue;
      allLighter += lighter;
      allDarker += darker;
    }
  }
  return [allLighter, allDarker, lit];
}

/** The gray of an area, if most of what stands out from it is lighter. */
function groundOfLightText(image: GrayImage, piece: InkPiece): number | undefined {
  const { data, width } = image;
  const { x1, y1, x2, y2 } = piece;
  const counts = new Uint32Array(256);
  for (let y = y1; y < y2; y++) for (let x = x1, at = y * width + x1; x < x2; x++, at++) counts[data[at]]++;
  const size = (x2 - x1) * (y2 - y1);
  const between = (from: number, to: number) =>
    counts.subarray(Math.max(0, from), Math.max(0, to)).reduce((a, b) => a + b, 0);
  if (between(0, DARK) < LEAST_DARK_SHARE * size) return undefined;
  const ground = counts.indexOf(Math.max(...counts.subarray(0, DARK)));
  // A shadow grows darker bit by bit, a printed area is even.
  if (between(ground - EVEN, ground + EVEN + 1) < LEAST_EVEN_SHARE * size) return undefined;
  const [lighter, darker, lit] = standingOut(image, piece, ground);
  return lit < MOST_LIT * size && lighter > LEAST_TEXT * size && lighter > darker ? ground : undefined;
}

/** The most frequent gray of a row: without a step in brightness, no edge is left that could pass for ink. */
function paperAt({ data, width }: GrayImage, x1: number, x2: number, y: number): number {
  const counts = new Uint32Array(256);
  for (const gray of data.subarray(y * width + x1, y * width + x2)) counts[gray]++;
  const paper = counts.indexOf(Math.max(...counts));
  return paper < DARK ? 255 : paper;
}

export function invertDarkAreas(image: GrayImage): GrayImage {
  const { data, width, height } = image;
  const result = data.slice();
  const isDark = (x: number, y: number) => data[y * width + x] < DARK;
  for (const piece of findPieces(darkTiles(image))) {
    if (piece.x2 - piece.x1 < LEAST_WIDTH || piece.y2 - piece.y1 < LEAST_HEIGHT) continue;
    const [x1, y1, x2, y2] = [piece.x1, piece.y1, piece.x2, piece.y2].map((at) => at * TILE);
    const ground = groundOfLightText(image, { ...piece, x1, y1, x2, y2 });
    if (ground === undefined) continue;
    const paper = paperAt(image, x1, x2, Math.min(height - 1, y2 + TILE));
    for (let x = Math.max(0, x1 - TILE); x < Math.min(width, x2 + TILE); x++) {
      // What lies beside the area keeps its gray.
      let [top, bottom] = [y1, y2 - 1];
      while (top < y1 + RAGGED && !isDark(x, top)) top++;
      while (top > Math.max(0, y1 - RAGGED) && isDark(x, top - 1)) top--;
      while (bottom > y2 - RAGGED && !isDark(x, bottom)) bottom--;
      while (bottom < Math.min(height, y2 + RAGGED) - 1 && isDark(x, bottom + 1)) bottom++;
      if ((x < x1 || x >= x2) && !isDark(x, (top + bottom) >> 1)) continue;
      const isSide = !isDark(Math.max(0, x - EDGE), top + EDGE) || !isDark(Math.min(width - 1, x + EDGE), top + EDGE);
      for (let y = top, at = y * width + x; y <= bottom; y++, at += width) {
        const isEdge = isSide || y < top + EDGE || y > bottom - EDGE;
        result[at] = isEdge ? paper : (paper * (255 - Math.max(ground, data[at]))) / (255 - ground);
      }
    }
  }
  return { data: result, width, height };
}
