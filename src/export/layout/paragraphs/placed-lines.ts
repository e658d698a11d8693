/** Lines of text at their places, measured along and across their direction. */

import { textWidthFractions } from '../../../pdf/text/text-item-quad.ts';
import type { TextLine } from '../../../pdf/text/text-lines.ts';
import type { InkedItem } from '../inked-items.ts';
import { itemSize } from '../seen-page.ts';

export interface PlacedLine {
  start: number;
  end: number;
  /** Of the baseline, growing towards the top of the text. */
  across: number;
  size: number;
  items: (InkedItem & { start: number })[];
}

export interface PlacedBlock {
  /** Top to bottom. */
  lines: PlacedLine[];
  dir: TextLine['dir'];
  /** The largest text size. */
  size: number;
  /** From baseline to baseline. */
  leading: number;
  /** The outermost starts and ends of the lines. */
  start: number;
  end: number;
  /** Across, like the baselines. */
  top: number;
  bottom: number;
  /** All of it is pale, like a watermark. */
  pale: boolean;
}

export function lineText({ items, size }: PlacedLine): string {
  const isApart = (index: number) => items[index].start - items[index - 1].start - items[index - 1].width > 0.15 * size;
  return items.map(({ str }, index) => (index > 0 && isApart(index) ? ' ' : '') + str).join('');
}

/** How wide the line's first word is; a hyphen or slash ends a word, and so does a footnote mark. */
export function firstWordWidth({ items, start, end }: PlacedLine): number {
  for (const [index, item] of items.entries()) {
    const wordEnd = /^\s*\S+?(?:(?=\s)|(?<=[-\u2010/\\]))/.exec(item.str)?.[0].length;
    if (wordEnd) return item.start - start + item.width * textWidthFractions(item.str)[wordEnd];
    const next = items[index + 1];
    if (next?.mark) return item.start - start + item.width;
    if (next && next.start - item.start - item.width > 0.15 * itemSize(item)) return item.start - start + item.width;
  }
  return end - start;
}
