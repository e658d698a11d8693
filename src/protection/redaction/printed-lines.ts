/** Where the lines of a scan's print stand, told from how much ink each row of pixels has. */

import type { Ink } from '../../forms/detection/scans/scan-ink.ts';

export type Span = [from: number, to: number];

/** Negative where the two lie apart. */
export const shared = ([a, b]: Span, [c, d]: Span) => Math.min(b, d) - Math.max(a, c);

/**
 * Lengths are shares of the text size. Of the darkest row near by: the rows of small letters have as much ink. Of the darkest of all: lines with fewer letters
 * have less. How far near is.
 */
const [DENSE, LEAST_DENSE, NEAR_ROWS] = [0.4, 0.15, 0.6];
/**
 * The feet of digits and full stops make such a dark row that the rest of "01.01.2026." seems to be another line. Rows of
 * the same letters have this share of its ink between them, and are together no higher than capitals.
 */
const [SAME_LETTERS, HIGHEST_LETTERS] = [0.12, 0.85];
/** Rows of dots and remains of rules are thinner than letters. */
const LOWEST_LETTERS = 0.15;

/** Dots and accents stand as far from their line, and are no higher. */
const [FARTHEST_ACCENT, HIGHEST_ACCENT] = [0.5, 0.4];

/** A line farther away may be another one, and so may one of two that are as near. */
const [FARTHEST_LINE, CLEARLY_NEARER] = [0.7, 0.2];
/** Closer lines tell that recognition took two rows of a table for one of large letters. */
const LEAST_PITCH = 0.85;

/** The rows in which small letters stand, one span for each line. `scale` is the text size in pixels. */
export function lineSpans({ data, width, height }: Ink, [left, right]: Span, scale: number): Span[] {
  const counts = Array.from({ length: height }, (_, row) => {
    let count = 0;
    for (let x = Math.max(0, left); x < Math.min(width, right); x++) count += data[row * width + x];
    return count;
  });
  const least = Math.max(1, LEAST_DENSE * Math.max(...counts));
  const near = Math.round(NEAR_ROWS * scale);
  const thinnest = LOWEST_LETTERS * scale;
  const areSameLetters = ([top, end]: Span, row: number) =>
    row - top < HIGHEST_LETTERS * scale &&
    Math.min(...counts.slice(end, row)) >= SAME_LETTERS * Math.max(...counts.slice(top, row + 1));
  const spans: Span[] = [];
  counts.forEach((count, row) => {
    const darkest = Math.max(...counts.slice(Math.max(0, row - near), row + near + 1));
    if (count < least || count < DENSE * darkest) return;
    const last = spans.at(-1);
    if (last && (row - last[1] < thinnest / 2 || areSameLetters(last, row))) last[1] = row + 1;
    else spans.push([row, row + 1]);
  });
  return spans.filter(([top, bottom]) => bottom - top >= thinnest);
}

/**
 * The line of the hidden letters that have this `baseline`; `isSure` is false where it may be another one. `size` is what
 * its letters can have at most, where the next line is so close that it's less than the hidden ones have.
 */
export function nearestLine(lines: readonly Span[], baseline: number, scale: number) {
  // Recognition may be wrong about how high the letters are, but hardly about where they stand.
  const distance = ([, foot]: Span, from = baseline) => Math.abs(foot - from) / scale;
  const [own, next] = [...lines].sort((a, b) => distance(a) - distance(b));
  if (!own || distance(own) > FARTHEST_LINE) return undefined;
  const isSure = !next || distance(next) - distance(own) > CLEARLY_NEARER;
  const pitch = Math.min(...lines.filter((line) => line !== own).map((line) => distance(line, own[1])));
  return { own, isSure, size: pitch < LEAST_PITCH ? pitch : undefined };
}

/**
 * Whether ink from the one row to the other belongs to the line `own`. A rule beside a line can keep it from being told as
 * one, but its letters are too high for the accents of the next.
 */
export function isOnLine(ink: Span, own: Span, lines: readonly Span[], scale: number): boolean {
  const apart = (line: Span) => -shared(line, ink) / scale;
  if (apart(own) > 0 && ink[1] - ink[0] > HIGHEST_ACCENT * scale) return false;
  return apart(own) < FARTHEST_ACCENT && lines.every((line) => line === own || apart(own) < apart(line));
}
