/** The text that could be read on a page when it was signed, and which of it a later drawing hides. */

import type { PDFDict, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { isBlankGlyph, isInvisible, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { invertMatrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { nameAt } from '../../pdf/objects/dict-entries.ts';
import { annotationGlyphs, type PlacedGlyph, placeGlyph } from './annotation-glyphs.ts';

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

export function hiddenGlyphs(signed: readonly PlacedGlyph[], areas: readonly Rect[]): PlacedGlyph[] {
  return signed.filter(({ matrix, width }) => {
    const [x, y] = transformPoint(matrix, [width / 2, 0.3]);
    return areas.some(([x1, y1, x2, y2]) => x > x1 && x < x2 && y > y1 && y < y2);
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
