/** Headings that are no larger than the text below them, only bolder, as in most letters and contracts. */

import type { TextRun } from '../../pdf/content/text-runs.ts';
import { joinBlockLines, type PageBlocks } from '../../pdf/text/page-blocks.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import type { SpanOwner } from './content-spans.ts';
import { runOnLine } from './run-on-line.ts';

const LONGEST = 100;

/** Of a short text that ends like a sentence, an enumeration or an amount, nobody would make a heading. */
const isTitle = (text: string) =>
  text.length <= LONGEST && /\p{L}{2}/u.test(text) && !/([.,;:!]|\d[.,]\d\d(\s?(€|EUR))?)$/.test(text);

/** A bold line directly on top of plain text becomes a block of its own, or it would be read as the text's beginning. */
export function partBoldTops(text: PageBlocks, runs: readonly TextRun[]): void {
  if (!runs.some(({ info }) => info?.bold)) return;
  const isBold = (line: TextLine) => {
    const own = runs.filter((run) => run.glyphs > 1 && runOnLine(line, run));
    return own.length > 0 && own.every(({ info }) => info?.bold);
  };
  text.blocks = text.blocks.flatMap((block) => {
    const [first, ...lines] = block.lines;
    const isTop =
      block.kind !== 'heading' &&
      lines.length > 0 &&
      lines.every(({ origin }) => origin[1] < first.origin[1] - 1) &&
      isTitle(first.text.trim()) &&
      isBold(first) &&
      !isBold(lines[0]);
    if (!isTop) return [block];
    const rest = joinBlockLines(lines.map((line) => line.text));
    return [
      { ...block, kind: 'heading' as const, level: 3 as const, text: first.text.trim(), lines: [first] },
      { ...block, kind: 'paragraph' as const, text: rest, top: lines[0].origin[1] + lines[0].size, lines },
    ];
  });
}

/** Turns these blocks into headings of the lowest level. `owners` are those of the runs. */
export function findBoldHeadings(
  { blocks, stretches }: PageBlocks,
  runs: readonly TextRun[],
  owners: ReadonlyMap<number, SpanOwner>,
): void {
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
  const stretchOf = new Map(stretches.flatMap((stretch) => stretch.lines.map(({ line }) => [line, stretch])));
  for (const [index, block] of blocks.entries()) {
    const below = blocks[index + 1];
    if (block.kind === 'heading' || !below || !isBold(index) || isBold(index + 1) || !isTitle(block.text)) continue;
    // A bold word beside other text is the label of that text.
    const [line] = block.lines;
    const isAlone = stretchOf
      .get(line)
      ?.lines.every((other) => block.lines.includes(other.line) || Math.abs(other.line.origin[1] - line.origin[1]) > 1);
    if (isAlone && below.top < block.top) Object.assign(block, { kind: 'heading', level: 3 });
  }
}
