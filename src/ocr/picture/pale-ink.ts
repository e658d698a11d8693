/** Pale letters, such as the grey foot of a letter, made as dark as others: the engine takes them for stains. */

import { darkestAround, type Ground, groundOf } from '../../forms/detection/scans/scan-ground.ts';
import { findPieces, type InkPiece, inkOf } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { paperNoise } from './paper-noise.ts';

/** In points: as far away as the darkest part of the same letter. */
const REACH = 3;
/** Of the paper's light, that ink takes away. What takes less shines through from the back of the sheet. */
const [LEAST_INK, ENOUGH_INK] = [0.16, 0.5];
const DEEP_INK = 0.75;
/** Of the paper's light, that the edge of a pale letter leaves. */
const EDGE_LIGHT = 0.92;
/** In points. */
const [LOWEST_LETTER, LARGEST_LETTER] = [2.5, 30];
/** Of a letter's height: how far away its neighbour may be, and how far its dots, above or behind it. */
const [WIDEST_GAP, DOTS] = [1.2, 0.4];

const heightOf = ({ y1, y2 }: InkPiece) => y2 - y1;

export interface FoundLetters {
  /** Pieces with another of about their height beside them; those of a table's lines, made dark, would spoil its text. */
  letters: InkPiece[];
  /** Others of the size of letters: a single digit in a cell, a part of a drawing, or a speck. */
  single: InkPiece[];
}

function lettersAmong(pieces: readonly InkPiece[], scale: number): FoundLetters {
  const sorted = pieces
    .filter((piece) => {
      const longer = Math.max(piece.x2 - piece.x1, heightOf(piece));
      return heightOf(piece) >= LOWEST_LETTER * scale && longer <= LARGEST_LETTER * scale;
    })
    .sort((a, b) => a.x1 - b.x1);
  const letters = new Set<InkPiece>();
  for (const [index, piece] of sorted.entries()) {
    const height = heightOf(piece);
    for (let next = index + 1; next < sorted.length && sorted[next].x1 - piece.x2 < WIDEST_GAP * height; next++) {
      const other = sorted[next];
      const shared = Math.min(piece.y2, other.y2) - Math.max(piece.y1, other.y1);
      if (shared > 0.5 * Math.max(height, heightOf(other))) letters.add(piece).add(other);
    }
  }
  return { letters: [...letters], single: sorted.filter((piece) => !letters.has(piece)) };
}

/** `scale` is pixels per point. */
export function findLetters(
  image: GrayImage,
  scale: number,
  ground = groundOf(image, scale),
  noise = paperNoise(image, ground),
): FoundLetters {
  return lettersAmong(findPieces(inkOf(image, ground, EDGE_LIGHT, noise)), scale);
}

/** Also gives the letters, and the paper that they stand on. `scale` is pixels per point. */
export function deepenPaleInk(
  image: GrayImage,
  scale: number,
): { image: GrayImage; found: FoundLetters; ground: Ground } {
  const { data, width, height } = image;
  const [ground, darkest] = [groundOf(image, scale), darkestAround(image, scale, REACH)];
  const noise = paperNoise(image, ground);
  const found = findLetters(image, scale, ground, noise);
  const result = data.slice();
  for (const { x1, y1, x2, y2 } of found.letters) {
    const dots = Math.round(DOTS * (y2 - y1));
    for (let y = Math.max(0, y1 - dots); y < Math.min(height, y2 + 1); y++) {
      for (let x = Math.max(0, x1 - 1); x < Math.min(width, x2 + dots); x++) {
        const [at, near] = [y * width + x, (y >> 1) * ground.width + (x >> 1)];
        const paper = ground.data[near];
        const ink = 1 - darkest.data[near] / paper;
        if (paper - darkest.data[near] <= noise[paper] || ink < LEAST_INK || ink >= ENOUGH_INK || data[at] >= paper)
          continue;
        result[at] = Math.max(0, paper - ((paper - data[at]) * DEEP_INK) / ink);
      }
    }
  }
  return { image: { data: result, width, height }, found, ground };
}
