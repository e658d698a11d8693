/** The entries of an annotation as plain values, with the defaults that readers take. */

import type { PDFContext, PDFDict } from '@cantoo/pdf-lib';
import { colorToRgb } from '../../pdf/content/text-runs.ts';
import { colorArrayToRgb, type Rgb } from '../../pdf/geometry/colors.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { dictAt, entryAt, numberAt, pdfName, readNumberArray } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';

/** Texts become names, records dictionaries, lists arrays; `undefined` stands for no entry. */
export type AnnotationEntries = NonNullable<Parameters<PDFContext['stream']>[1]>;

export function setEntries(annot: PDFDict, entries: AnnotationEntries): void {
  for (const [key, value] of Object.entries(entries)) if (value === undefined) annot.delete(pdfName(key));
  for (const [key, value] of annot.context.obj(entries).entries()) annot.set(key, value);
}

export function textOf(annot: PDFDict, key: string): string {
  return decodePdfText(entryAt(annot, key));
}

export function numbersOf(annot: PDFDict | undefined, key: string): number[] {
  return readNumberArray(entryAt(annot, key)) ?? [];
}

/** Whole groups only: a shorter rest is dropped. */
export function groupsOf(numbers: readonly number[], size: number): number[][] {
  return Array.from({ length: Math.floor(numbers.length / size) }, (_, at) =>
    numbers.slice(at * size, (at + 1) * size),
  );
}

export function pointsOf(numbers: readonly number[]): Point[] {
  return groupsOf(numbers, 2).map(([x, y]) => [x, y]);
}

export function rectOf(annot: PDFDict): Rect {
  return normalizeRect([...numbersOf(annot, 'Rect'), 0, 0, 0, 0]);
}

/** The rectangle without the margins that RD names, each at least `margin`. */
export function innerRectOf(annot: PDFDict, margin = 0): Rect {
  const [x1, y1, x2, y2] = rectOf(annot);
  const [left, bottom, right, top] = [0, 1, 2, 3].map((side) => Math.max(numbersOf(annot, 'RD')[side] ?? 0, margin));
  return normalizeRect([x1 + left, y1 + bottom, x2 - right, y2 - top]);
}

/** One part is grey, three are RGB, four CMYK; none is transparent. */
export function colorOfParts(values: number[]): Rgb | undefined {
  return values.length === 4 ? colorToRgb({ space: 'cmyk', values }) : (colorArrayToRgb(values) ?? undefined);
}

export function colorAt(annot: PDFDict, key: 'C' | 'IC'): Rgb | undefined {
  return colorOfParts(numbersOf(annot, key));
}

export function opacityOf(annot: PDFDict): number {
  return numberAt(annot, 'CA') ?? 1;
}

export function borderWidthOf(annot: PDFDict, fallback = 1): number {
  return numberAt(dictAt(annot, 'BS'), 'W') ?? numbersOf(annot, 'Border')[2] ?? fallback;
}

/** 0, 90, 180 or 270 degrees against the clock, by which the annotation's content is turned. */
export function turnOf(annot: PDFDict, fallback = 0): number {
  return (((Math.round((numberAt(annot, 'Rotate') ?? fallback) / 90) % 4) + 4) % 4) * 90;
}
