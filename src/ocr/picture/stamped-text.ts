/**
 * Black text that a coloured stamp or signature runs through: the engine reads nothing there, or other words. Where the
 * two cross, the colour is taken out of the picture. A stamp beside the text stays, and is read.
 */

import { groundOf } from '../../forms/detection/scans/scan-ground.ts';
import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { Pixels } from '../../pdf/raster/pixels.ts';
import { isBeside, rowsOfLetters } from '../words/letter-rows.ts';
import type { PixelBox } from '../words/words.ts';
import { findLetters } from './pale-ink.ts';

/**
 * How far the strongest and the weakest of its three lights are apart in a coloured pixel, on white paper, and in the mean
 * of what is near it. A compressed picture smears the colour of the paper along black letters, which evens out.
 */
const [COLOURFUL, COLOURFUL_AROUND] = [50, 35];
/** Of the page: less colour is no stamp, and more is a picture or coloured paper. */
const [LEAST_COLOUR, MOST_COLOUR] = [0.0002, 0.1];
/** In points: a compressed picture blurs colours. */
const BLUR = 0.8;
/** Of the coloured pixels, by their strongest light: the darkest few lie over black letters. */
const INK_RANK = 0.08;
/** Of that light: what is darker is black, and what is lighter is taken for paper. */
const [BLACK, COLOUR] = [0.4, 0.9];
/** Of a letter's height: how far the next one of its word stands, and the paper around a row, which parts it from the letters of the stamp. */
const [BESIDE, MARGIN, MARGIN_BESIDE] = [0.45, 0.15, 0.6];
/** What is much darker stands where the two cross. More than a few such pixels are no specks. */
const [CROSSING, FEWEST_CROSSINGS] = [0.55, 12];
/** In points: around these places, to either side and above and below, for whole words. */
const ROOM = [80, 20];
/** Looked at, of the pixels in either direction: as many as the ground has. */
const STEP = 2;
/** Pixels to each side that are near. */
const AROUND = 4;

/** The strongest light of a pixel, on white paper. */
type LightAt = (pixel: number) => number;
type Colour = ReturnType<typeof findColour>;

/** By how much each light of the paper falls short of white: under a lamp, white paper is yellow. */
function whiteBalance({ data }: Pixels): number[] {
  return [0, 1, 2].map((light) => {
    const counts = new Uint32Array(256);
    let all = 0;
    for (let at = light; at < data.length; at += 4 * 97, all++) counts[data[at]]++;
    let [level, below] = [0, 0];
    while (below + counts[level] <= all / 2) below += counts[level++];
    return 255 / Math.max(1, level);
  });
}

/** One byte for each square of `STEP` pixels, and the strongest light of what is coloured there. */
function findColour({ data, width, height }: Pixels, [red, green, blue]: readonly number[]) {
  const colourAround = (x: number, y: number) => {
    const sums = [0, 0, 0];
    const [left, right] = [Math.max(0, x - AROUND), Math.min(width, x + AROUND + 1)];
    const [top, bottom] = [Math.max(0, y - AROUND), Math.min(height, y + AROUND + 1)];
    let count = 0;
    for (let row = top; row < bottom; row += STEP) {
      for (let at = 4 * (row * width + left); at < 4 * (row * width + right); at += 4 * STEP, count++)
        for (let light = 0; light < 3; light++) sums[light] += data[at + light];
    }
    const [r, g, b] = [sums[0] * red, sums[1] * green, sums[2] * blue];
    return (Math.max(r, g, b) - Math.min(r, g, b)) / count;
  };
  const [across, down] = [Math.ceil(width / STEP), Math.ceil(height / STEP)];
  const coloured = new Uint8Array(across * down);
  const counts = new Uint32Array(256);
  let count = 0;
  for (let y = 0, to = 0; y < down; y++) {
    for (let x = 0, at = 4 * y * STEP * width; x < across; x++, to++, at += 4 * STEP) {
      const [r, g, b] = [data[at] * red, data[at + 1] * green, data[at + 2] * blue];
      const most = Math.max(r, g, b);
      if (most - Math.min(r, g, b) < COLOURFUL || colourAround(x * STEP, y * STEP) < COLOURFUL_AROUND) continue;
      coloured[to] = 1;
      counts[Math.min(255, most | 0)]++;
      count++;
    }
  }
  let [level, below] = [0, 0];
  while (level < 255 && below + counts[level] < INK_RANK * count) below += counts[level++];
  return { coloured, across, down, level, share: count / coloured.length };
}

/** Also what is near something coloured. */
function widened(coloured: Uint8Array, across: number, down: number, reach: number): Uint8Array {
  const [rows, all] = [new Uint8Array(coloured.length), new Uint8Array(coloured.length)];
  for (let at = 0; at < coloured.length; at++) {
    if (!coloured[at]) continue;
    const x = at % across;
    rows.fill(1, at - Math.min(x, reach), at + Math.min(across - x, reach + 1));
  }
  for (let y = 0; y < down; y++) {
    for (let from = Math.max(0, y - reach); from < Math.min(down, y + reach + 1); from++)
      for (let x = 0; x < across; x++) all[y * across + x] |= rows[from * across + x];
  }
  return all;
}

/** With the other letters of their words. */
function wholeWords(touched: readonly InkPiece[], letters: readonly InkPiece[]): InkPiece[] {
  const boxOf = ({ x1, y1, x2, y2 }: InkPiece): PixelBox => ({ x0: x1, y0: y1, x1: x2, y1: y2 });
  const words = new Set(touched);
  for (const letter of words) {
    const reach = BESIDE * (letter.y2 - letter.y1);
    for (const other of letters)
      if (other.x1 - letter.x2 < reach && letter.x1 - other.x2 < reach && isBeside(boxOf(letter), boxOf(other)))
        words.add(other);
  }
  return [...words];
}

/** Of the ground: the squares in which the lightest place is paper. The thick letters of a stamp look like an area of their own. */
const CELL = 24;

function paperAround({ data, width, height }: GrayImage): LightAt {
  const [across, down] = [Math.ceil(width / CELL), Math.ceil(height / CELL)];
  const cells = new Uint8Array(across * down);
  for (let y = 0, at = 0; y < height; y++) {
    const row = Math.floor(y / CELL) * across;
    for (let x = 0; x < width; x++, at++) {
      const cell = row + Math.floor(x / CELL);
      if (data[at] > cells[cell]) cells[cell] = data[at];
    }
  }
  const near = cells.map((_, at) => {
    const [left, top] = [Math.max(0, (at % across) - 1), Math.max(0, Math.floor(at / across) - 1)];
    let lightest = 0;
    for (let y = top; y < Math.min(down, Math.floor(at / across) + 2); y++)
      for (let x = left; x < Math.min(across, (at % across) + 2); x++)
        lightest = Math.max(lightest, cells[y * across + x]);
    return lightest;
  });
  return (at) => near[Math.floor(Math.floor(at / width) / CELL) * across + Math.floor((at % width) / CELL)];
}

/** Where something black stands in a coloured place, with room for the words there. `undefined` where nothing does. */
function crossingsIn({ width, height }: GrayImage, light: LightAt, colour: Colour, near: Uint8Array, scale: number) {
  const { across, level } = colour;
  let count = 0;
  const box = { x0: width, y0: height, x1: 0, y1: 0 };
  for (let at = 0; at < near.length; at++) {
    if (!near[at]) continue;
    const [x, y] = [STEP * (at % across), STEP * Math.floor(at / across)];
    if (light(y * width + x) > CROSSING * level) continue;
    count++;
    Object.assign(box, { x0: Math.min(box.x0, x), x1: Math.max(box.x1, x), y1: y, y0: Math.min(box.y0, y) });
  }
  if (count < FEWEST_CROSSINGS) return undefined;
  const [wide, high] = ROOM.map((points) => Math.round(points * scale));
  return {
    // Even, as the ground is half as fine.
    x0: Math.max(0, box.x0 - wide) & ~1,
    y0: Math.max(0, box.y0 - high) & ~1,
    x1: Math.min(width, box.x1 + wide),
    y1: Math.min(height, box.y1 + high),
  };
}

function cutOut({ data, width }: GrayImage, { x0, y0, x1, y1 }: PixelBox): GrayImage {
  const part = { data: new Uint8Array((x1 - x0) * (y1 - y0)), width: x1 - x0, height: y1 - y0 };
  for (let y = y0; y < y1; y++) part.data.set(data.subarray(y * width + x0, y * width + x1), (y - y0) * part.width);
  return part;
}

/** Of a letter's height: how far head and foot of a digit alone in its cell may be from those of its row. */
const LEVEL = 0.15;

const areLevel = (one: InkPiece, other: InkPiece) => {
  const most = LEVEL * (one.y2 - one.y1) + 1;
  return Math.abs(one.y1 - other.y1) < most && Math.abs(one.y2 - other.y2) < most;
};

export interface StampedText {
  /** Where a stamp crosses letters, only these are left; its own letters elsewhere stay. */
  image: GrayImage;
  /** The same without anything of the stamp near them, and the words that it covers, which may still be missed. */
  bare: GrayImage;
  covered: PixelBox[];
}

/** `image` shows the same in grays. `scale` is pixels per point. */
export function clearStampedText(pixels: Pixels, image: GrayImage, scale: number): StampedText {
  const unchanged = { image, bare: image, covered: [] };
  const [red, green, blue] = whiteBalance(pixels);
  const colour = findColour(pixels, [red, green, blue]);
  const { coloured, across, down, share } = colour;
  if (share < LEAST_COLOUR || share > MOST_COLOUR) return unchanged;
  const light: LightAt = (pixel) => {
    const at = 4 * pixel;
    return Math.max(pixels.data[at] * red, pixels.data[at + 1] * green, pixels.data[at + 2] * blue);
  };
  const near = widened(coloured, across, down, Math.ceil((BLUR * scale) / STEP));
  const box = crossingsIn(image, light, colour, near, scale);
  if (!box) return unchanged;
  const cleared = cutOut(image, box);
  const { data, width, height } = cleared;
  const ground = groundOf(cleared, scale);
  const paper = paperAround(ground);
  const paperAt = (x: number, y: number) => paper((y >> 1) * ground.width + (x >> 1));
  // Against the paper beside it, which may lie in a shadow.
  const shareAt = (x: number, y: number) => light((box.y0 + y) * image.width + box.x0 + x) / paperAt(x, y);
  const isIn = (places: Uint8Array, x: number, y: number) =>
    places[((box.y0 + y) >> 1) * across + ((box.x0 + x) >> 1)] === 1;
  const shares: number[] = [];
  for (let y = 0; y < height; y += STEP)
    for (let x = 0; x < width; x += STEP) if (isIn(coloured, x, y)) shares.push(shareAt(x, y));
  const inkShare = shares.sort((a, b) => a - b)[Math.floor(INK_RANK * shares.length)];
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      if (!isIn(near, x, y)) continue;
      const lightness = (shareAt(x, y) / inkShare - BLACK) / (COLOUR - BLACK);
      data[at] = paperAt(x, y) * Math.min(1, Math.max(0, lightness));
    }
  }
  const { letters, single } = findLetters(cleared, scale, ground);
  const isTouched = ({ x1, y1, x2, y2 }: InkPiece) => {
    for (let y = y1; y < y2; y += STEP) for (let x = x1; x < x2; x += STEP) if (isIn(near, x, y)) return true;
    return false;
  };
  const touched = wholeWords(letters.filter(isTouched), letters);
  const digits = single.filter((piece) => isTouched(piece) && letters.some((letter) => areLevel(piece, letter)));
  const covered = rowsOfLetters([...touched, ...digits], 1).map(({ x0, y0, x1, y1 }) => ({
    x0: x0 + box.x0,
    x1: x1 + box.x0,
    y0: y0 + box.y0,
    y1: y1 + box.y0,
  }));
  const [result, bare] = [image.data.slice(), image.data.slice()];
  for (let y = 0; y < height; y++)
    bare.set(data.subarray(y * width, (y + 1) * width), (box.y0 + y) * image.width + box.x0);
  for (const { x0, y0, x1, y1 } of rowsOfLetters(touched, 1)) {
    const margin = Math.round(MARGIN * (y1 - y0));
    const beside = Math.round(MARGIN_BESIDE * (y1 - y0));
    const [left, right] = [Math.max(0, x0 - beside), Math.min(width, x1 + beside)];
    for (let y = Math.max(0, y0 - 2 * margin); y < Math.min(height, y1 + margin); y++)
      result.set(data.subarray(y * width + left, y * width + right), (box.y0 + y) * image.width + box.x0 + left);
  }
  return { image: { ...image, data: result }, bare: { ...image, data: bare }, covered };
}
