/** Headings such as "1. Zweck" in large type, which read like the only item of a list. */

import { median } from '../../formats/arithmetic.ts';
import { headingLevel, type PageBlocks } from '../../pdf/text/page-blocks.ts';
import { isTitle } from './bold-headings.ts';

/** Turns these blocks into headings. Items of one size that follow each other are a list, however large. */
export function findNumberedHeadings({ blocks }: PageBlocks): void {
  const bodySize = median(blocks.flatMap(({ lines }) => lines.map(({ size }) => size))) ?? 0;
  const isItem = blocks.map(({ kind }) => kind === 'item');
  const sizes = blocks.map(({ lines }) => lines[0].size);
  const isBesideItem = (index: number) =>
    [index - 1, index + 1].some((other) => isItem[other] && Math.abs(sizes[other] - sizes[index]) < 0.1 * sizes[index]);
  for (const [index, block] of blocks.entries()) {
    const level = headingLevel(sizes[index], bodySize);
    const isNumbered = isItem[index] && /^\s*\d/.test(block.text);
    if (isNumbered && level && isTitle(block.text) && !isBesideItem(index))
      Object.assign(block, { kind: 'heading', level });
  }
}
