/** Headings rank by the size of their type, but PDF/UA wants the first to be 1 and none to be skipped. */

import type { PageBlock } from '../../pdf/text/page-blocks.ts';

export type HeadingLevel = NonNullable<PageBlock['level']>;

interface OpenHeading {
  size: number;
  /** "2.1"; empty without one. */
  number: string;
}

const DEEPEST = 6;
/** By so much the type of a heading is larger than that of those below it. */
export const LARGER = 1.05;

export class HeadingLevels {
  /** The headings whose sections haven't ended. */
  private open: OpenHeading[] = [];

  /**
   * Give it the headings in reading order: each stands one level below the last one in larger type. In type of one size
   * "2.1" stands below "2". What is large on one page may be plain on the next, so only the sizes themselves count.
   */
  next(size: number, text = ''): HeadingLevel {
    const number = /^\s*(\d{1,2}(?:\.\d{1,2})*)\.?\s/.exec(text)?.[1] ?? '';
    const isAbove = (other: OpenHeading) =>
      other.size > LARGER * size ||
      (other.size * LARGER >= size && !!other.number && number.startsWith(`${other.number}.`));
    this.open = [...this.open.filter(isAbove), { size, number }];
    return Math.min(this.open.length, DEEPEST) as HeadingLevel;
  }
}
