/** Finds what a page's content draws for a line of text that the reader sees. */

import type { ContentOperand } from '../../pdf/content/content-lexer.ts';
import type { PageRuns } from '../../pdf/content/page-runs.ts';
import { shownOperand, type TextRun, walkShownCodes } from '../../pdf/content/text-runs.ts';
import { type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';

/** A refusal to edit, in the words that the user reads. */
export class TextEditError extends Error {
  override name = 'TextEditError';
}

/** What the engine needs to know of a line to find it again. */
export type LineAnchor = Pick<TextLine, 'text' | 'origin' | 'dir' | 'width' | 'size'>;

/** The character codes of a run that belong to a line: one operation may draw several columns. */
export interface RunPart {
  run: TextRun;
  /** Index of the first code, and of the one behind the last. */
  first: number;
  end: number;
  /** Where the first code starts on the page. */
  origin: Point;
}

/** Text that differs more in size is a line of its own, like a raised footnote mark. */
const MAX_SIZE_RATIO = 1.301;

/** The parts of the page's runs that make up the line, in content order. */
export function runsOnLine({ ops, runs }: PageRuns, line: LineAnchor): RunPart[] {
  const [ux, uy] = line.dir;
  const parts = runs.flatMap((run): RunPart[] => {
    if (run.glyphs === 0 || run.dir[0] * ux + run.dir[1] * uy < 0.95) return [];
    const [dx, dy] = [run.origin[0] - line.origin[0], run.origin[1] - line.origin[1]];
    const start = dx * ux + dy * uy;
    if (Math.abs(dy * ux - dx * uy) > 0.45 * line.size || start > line.width) return [];
    const scale = Math.hypot(run.matrix[0], run.matrix[1]) * (run.fontSize * run.horizontalScale < 0 ? -1 : 1);
    const words = findWords(run, shownOperand(ops[run.index]));
    const own = words.flatMap((word) => glyphsOnLine(word, start, scale, line));
    if (own.length === 0) return [];
    const whole = own.length === words.flat().length;
    const first = whole ? 0 : own[0].index;
    const end = whole ? run.glyphs : own[own.length - 1].index + 1;
    return [{ run, first, end, origin: transformPoint(run.matrix, [own[0].from, run.rise]) }];
  });
  return dropOtherSizes(parts, line);
}

interface Glyph {
  /** Among the run's codes. */
  index: number;
  /** In text space, from the run's start. */
  from: number;
  to: number;
}

/**
 * All of the word or nothing, because the engine's and the file's idea of a width may differ a little. Only what reaches
 * far beyond the line is cut between glyphs: blanks can't be told from letters in every font.
 */
function glyphsOnLine(word: Glyph[], start: number, scale: number, line: LineAnchor): Glyph[] {
  const isInside = (from: number, to: number) => {
    const middle = start + ((from + to) / 2) * scale;
    return middle >= 0 && middle <= line.width;
  };
  const { from } = word[0];
  const { to } = word[word.length - 1];
  const room = 0.5 * line.size;
  const overhangs = start + from * scale < -room || start + to * scale > line.width + room;
  if (overhangs) return word.filter((glyph) => isInside(glyph.from, glyph.to));
  return isInside(from, to) ? word : [];
}

/** A gap of this share of the size parts words, whether a blank, an adjustment or spacing makes it. */
const WORD_GAP = 0.15;

function findWords(run: TextRun, shown: ContentOperand | undefined): Glyph[][] {
  const words: Glyph[][] = [];
  const blank = run.info?.encode(' ')?.reduce((code, byte) => code * 256 + byte, 0);
  const gap = WORD_GAP * Math.abs(run.fontSize * run.horizontalScale);
  let index = 0;
  walkShownCodes(shown, run, (from, width, _advance, code) => {
    const glyph = { index, from, to: from + width };
    const last = words.at(-1)?.at(-1);
    const near = last?.index === index - 1 && Math.abs(from - last.to) <= gap;
    if (code !== blank && near) words.at(-1)?.push(glyph);
    else if (code !== blank) words.push([glyph]);
    index++;
  });
  return words;
}

/** Leaves out what a reader sees as raised, lowered or other text. */
function dropOtherSizes(parts: RunPart[], line: LineAnchor): RunPart[] {
  const ratio = (a: number, b: number) => Math.max(a, b) / Math.min(a, b);
  const sizes = parts.map(({ run }) => run.userSize);
  // The line's size is its largest; taken from the runs, because fonts with a scale of their own differ from it.
  const own = sizes.reduce((best, size) => (ratio(size, line.size) < ratio(best, line.size) ? size : best), sizes[0]);
  return parts.filter(({ run }) => !(ratio(run.userSize, own) > MAX_SIZE_RATIO));
}

export function offsetAlongLine({ origin }: Pick<RunPart, 'origin'>, line: Pick<LineAnchor, 'origin' | 'dir'>): number {
  return (origin[0] - line.origin[0]) * line.dir[0] + (origin[1] - line.origin[1]) * line.dir[1];
}

/** How wide codes of the run's font are on the page, in the run's size and spacing. */
export function measureEncoded(run: TextRun, bytes: Uint8Array): number {
  const advance = walkShownCodes({ type: 'string', bytes, hex: true }, run, () => {});
  return Math.abs(advance) * Math.hypot(run.matrix[0], run.matrix[1]);
}

/** The size that text has on the page. Some fonts with drawn glyphs have a scale of their own, which only the engine knows. */
export function seenSize({ userSize }: TextRun, engineSize: number): number {
  if (!userSize) return engineSize;
  const ratio = engineSize ? userSize / engineSize : 1;
  return ratio > 2 || ratio < 0.5 ? engineSize : userSize;
}
