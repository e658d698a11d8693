/** Headings that are no larger than the text below them, only bolder, as in most letters and contracts. */

import type { TextRun } from '../../pdf/content/text-runs.ts';
import { joinBlockLines, type PageBlocks } from '../../pdf/text/page-blocks.ts';
import { placeLine, sharedWidth } from '../../pdf/text/placed-lines.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import type { SpanOwner } from './content-spans.ts';
import { LARGER } from './heading-levels.ts';
import { runOnLine } from './run-on-line.ts';

const LONGEST = 100;
const MOST_FURTHER_LINES = 2;

/** Nobody would make a heading of a caption, or of what ends like a sentence, an enumeration or an amount. */
export const isTitle = (text: string) =>
  text.length <= LONGEST &&
  /\p{L}{2}/u.test(text) &&
  !/^(Abb|Fig|Tab)[a-z]*\.?\s*\d|([.,;:!]|\d[.,]\d\d(\s?(€|EUR))?)$/.test(text);

/** "2." stands over "2.1" and "a)", but beside "3.". */
function ranks(upper: string, lower: string): boolean {
  const [kind, below] = [upper, lower].map((text) =>
    /^\s*(?:§\s*)?\(?(?:\d+(?:\.\d+)*|[a-z])[.)]?\s/.exec(text)?.[0].replace(/\d+/g, '1').replace(/[a-z]/, 'a').trim(),
  );
  return kind !== undefined && below !== undefined && kind !== below;
}

const isBeside = (a: TextLine, b: TextLine) => Math.abs(placeLine(a).baseline - placeLine(b).baseline) < 1;

/** A bold text with another one beside it is the label of that text, or a cell. */
function standsAlone(lines: readonly TextLine[], { stretches }: PageBlocks): boolean {
  const around = stretches.find((stretch) => stretch.lines.some(({ line }) => line === lines[0]));
  return !around?.lines.some(({ line }) => !lines.includes(line) && isBeside(line, lines[0]));
}

/** A bold line directly on top of plain text becomes a block of its own, or it would be read as the text's beginning. */
export function partBoldTops(
  text: PageBlocks,
  runs: readonly TextRun[],
  plain: ReadonlySet<PageBlocks['blocks'][number]> = new Set(),
): void {
  if (!runs.some(({ info }) => info?.bold)) return;
  /** Undefined for what is written in one go with the line before it, as a title often is with its number. */
  const isBold = (line: TextLine) => {
    const onLine = runs.filter((run) => runOnLine(line, run));
    const words = onLine.filter((run) => run.glyphs > 1);
    // Browsers may place every letter by itself.
    const own = words.length > 0 || onLine.length === 1 ? words : onLine;
    return own.length > 0 ? own.every(({ info }) => info?.bold) : undefined;
  };
  text.blocks = text.blocks.flatMap((block) => {
    if (plain.has(block)) return [block];
    const first = block.lines.filter((line) => isBeside(line, block.lines[0]));
    let count = first.length;
    // In narrow columns, headings have several lines.
    while (count < first.length + MOST_FURTHER_LINES && count < block.lines.length && isBold(block.lines[count]))
      count++;
    const top = block.lines.slice(0, count);
    const lines = block.lines.slice(count);
    const title = joinBlockLines(top.map((line) => line.text));
    const isTop =
      block.kind !== 'heading' &&
      lines.length > 0 &&
      isTitle(title) &&
      top.some(isBold) &&
      top.every((line) => isBold(line) !== false) &&
      !isBold(lines[0]) &&
      standsAlone(top, text);
    if (!isTop) return [block];
    const rest = joinBlockLines(lines.map((line) => line.text));
    return [
      { ...block, kind: 'heading' as const, level: 3 as const, text: title, lines: top },
      { ...block, kind: 'paragraph' as const, text: rest, top: placeLine(lines[0]).baseline + lines[0].size, lines },
    ];
  });
}

/**
 * Turns these blocks into headings of the lowest level. `owners` are those of the runs; `plain` are none, however bold.
 */
export function findBoldHeadings(
  text: PageBlocks,
  runs: readonly TextRun[],
  owners: ReadonlyMap<number, SpanOwner>,
  plain: ReadonlySet<PageBlocks['blocks'][number]> = new Set(),
): void {
  const { blocks } = text;
  const letters = { all: 0, bold: 0 };
  const inBlocks = blocks.map(() => ({ all: 0, bold: 0 }));
  for (const { index, info, glyphs } of runs) {
    const owner = owners.get(index);
    for (const count of owner?.kind === 'block' ? [letters, inBlocks[owner.index]] : [letters]) {
      count.all += glyphs;
      if (info?.bold) count.bold += glyphs;
    }
  }
  if (letters.bold === 0 || letters.bold > 0.5 * letters.all) return;
  const isBold = (block: number) => inBlocks[block].bold > 0.9 * inBlocks[block].all;
  const sizeOf = (block: number) => blocks[block].lines[0].size;
  /** Of two bold blocks, the upper one is the heading of a section that begins with the next heading. */
  const isOver = (index: number) =>
    sizeOf(index) > LARGER * sizeOf(index + 1) ||
    (blocks[index + 1].kind === 'heading' && ranks(blocks[index].text, blocks[index + 1].text));
  /** The first cells of a table may stand beside what is written above it. */
  const belowOf = (index: number) => {
    const text = blocks.findIndex((_, other) => other > index && inBlocks[other].all > 0);
    return blocks.slice(index + 1, text < 0 ? undefined : text + 1);
  };
  // Upwards, because a heading can be told by the one below it.
  for (let index = blocks.length - 2; index >= 0; index--) {
    const block = blocks[index];
    if (block.kind === 'heading' || plain.has(block) || !isBold(index) || !isTitle(block.text)) continue;
    if (isBold(index + 1) && !isOver(index)) continue;
    const isAbove = belowOf(index).some(
      (below) => below.top < block.top && sharedWidth(placeLine(block.lines[0]), placeLine(below.lines[0])) > 0,
    );
    if (isAbove && standsAlone(block.lines, text)) Object.assign(block, { kind: 'heading', level: 3 });
  }
}
