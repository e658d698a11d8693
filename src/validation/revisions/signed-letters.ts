/** The text that could be read on a page when it was signed, and which of it a later drawing hides. */

import type { PDFDict, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { isBlankGlyph, isInvisible, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { invertMatrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect, rectsOverlap } from '../../pdf/geometry/rect.ts';
import { nameAt } from '../../pdf/objects/dict-entries.ts';
import { annotationGlyphs, type PlacedGlyph, placeGlyph } from './annotation-glyphs.ts';
import { LEAST_SIDE } from './covering-annotations.ts';

/** Of a text's size, between letters of one word, and between the words of a line. */
const WITHIN_WORD = 0.15;
const BETWEEN_WORDS = 0.7;
const SAME_LINE = 0.3;

/** Of the page itself and of what lay on it. `annotations` are those that have stayed as they were. */
export function signedGlyphs(doc: PDFDocument, page: PDFPage, annotations: readonly PDFDict[]): PlacedGlyph[] {
  const own = pageGlyphs(readPageRuns(doc, page)).filter((glyph) => {
    // On a scan the recognised words tell what its picture shows; their dots and dashes are mostly stains.
    return !isBlankGlyph(glyph) && (!isInvisible(glyph.run) || /[\p{L}\p{N}]/u.test(glyph.text ?? ''));
  });
  return [
    ...own.map((glyph) => placeGlyph(glyph)),
    ...annotations.flatMap((annotation) => annotationGlyphs(doc, annotation, nameAt(annotation, 'Subtype') ?? '')),
  ];
}

/** Underscores, or dots in a row: a line to write on, which says nothing itself and lies under most signatures. */
export function withoutBlankLines(glyphs: readonly PlacedGlyph[]): PlacedGlyph[] {
  const isDot = (index: number) => /^[.…]+$/.test(glyphs[index]?.text ?? '');
  const isInRow = (index: number) =>
    isDot(index) && [-2, -1, 0].some((first) => [0, 1, 2].every((next) => isDot(index + first + next)));
  return glyphs.filter(({ text }, index) => !/^_+$/.test(text) && !isInRow(index));
}

/** In points; enough for the comma of a small amount. */
export const SMALLEST_COVER = 1.5;
/** Of a digit or a comma. */
const MOSTLY = 0.6;

/** Above the baseline, from the left: where the ink of a digit or of the sign between two digits is. */
const inkOf = ({ text, width }: PlacedGlyph): Rect =>
  /\p{N}/u.test(text) ? [0, 0, width, 0.6] : [0, -0.1, width, 0.12];

function isMostlyIn(glyph: PlacedGlyph, area: Rect): boolean {
  const [a, b, c, d] = glyph.matrix;
  if (a * d === b * c) return false;
  const inverse = invertMatrix(glyph.matrix);
  const ink = inkOf(glyph);
  const own = boundingRect(cornersOf(area).map((corner) => transformPoint(inverse, corner)));
  const shares = [0, 1].map((axis) => {
    const overlap = Math.min(ink[axis + 2], own[axis + 2]) - Math.max(ink[axis], own[axis]);
    return Math.max(0, overlap) / (ink[axis + 2] - ink[axis] || 1);
  });
  return shares[0] * shares[1] >= MOSTLY;
}

/** Small areas hide only parts of numbers, where each sign counts. */
export function hiddenGlyphs(signed: readonly PlacedGlyph[], areas: readonly Rect[]): PlacedGlyph[] {
  if (areas.length === 0) return [];
  const isDigit = (index: number) => /\p{N}/u.test(signed[index]?.text ?? '');
  return signed.filter((glyph, index) => {
    const [x, y] = transformPoint(glyph.matrix, [glyph.width / 2, 0.3]);
    const isInNumber = isDigit(index) || (/^[.,]$/.test(glyph.text) && isDigit(index - 1) && isDigit(index + 1));
    // A stamp can be made of thousands of areas, most of them far from the letter.
    const ink =
      isInNumber && boundingRect(cornersOf(inkOf(glyph)).map((corner) => transformPoint(glyph.matrix, corner)));
    return areas.some((area) => {
      const [x1, y1, x2, y2] = area;
      const isCentreIn = x > x1 && x < x2 && y > y1 && y < y2;
      return (
        (isCentreIn && Math.min(x2 - x1, y2 - y1) >= LEAST_SIDE) ||
        (ink && rectsOverlap(ink, area) && isMostlyIn(glyph, area))
      );
    });
  });
}

/** From the end of a letter to the start of the next, as a share of the text size; infinite on another line. */
export function gapBetween({ matrix, width }: PlacedGlyph, next: PlacedGlyph | undefined): number {
  const [a, b, c, d] = matrix;
  if (!next || a * d === b * c) return Number.POSITIVE_INFINITY;
  const [x, y] = transformPoint(invertMatrix(matrix), [next.matrix[4], next.matrix[5]]);
  return Math.abs(y) < SAME_LINE && x > width - SAME_LINE ? x - width : Number.POSITIVE_INFINITY;
}

export interface Word {
  glyphs: PlacedGlyph[];
  /** A word of the same line stands right before or behind it. */
  isLed: boolean;
  isFollowed: boolean;
}

export function wordsOf(glyphs: readonly PlacedGlyph[]): Word[] {
  const words: Word[] = [];
  let gap = Number.POSITIVE_INFINITY;
  for (const [index, glyph] of glyphs.entries()) {
    const isLed = gap <= BETWEEN_WORDS;
    if (gap <= WITHIN_WORD) words.at(-1)!.glyphs.push(glyph);
    else words.push({ glyphs: [glyph], isLed, isFollowed: false });
    gap = gapBetween(glyph, glyphs[index + 1]);
    words.at(-1)!.isFollowed = gap <= BETWEEN_WORDS;
  }
  return words;
}

const textOf = ({ glyphs }: Word) => glyphs.map(({ text }) => text).join('');

export const readWords = (words: readonly Word[]) => words.map(textOf).join(' ');
