/** The size of its type gives a heading a level, but PDF/UA wants the first to be 1 and none to be skipped. */

import type { PageBlock } from '../../pdf/text/page-blocks.ts';

export type HeadingLevel = NonNullable<PageBlock['level']>;

interface OpenHeading {
  bySize: HeadingLevel;
  /** "2.1"; empty without one. */
  number: string;
}

const DEEPEST = 6;

export class HeadingLevels {
  /** The headings whose sections haven't ended. */
  private open: OpenHeading[] = [];

  /**
   * Give it the headings in reading order: each stands one level below the last one in larger type. In type of one size
   * "2.1" stands below "2".
   */
  next(bySize: HeadingLevel, text = ''): HeadingLevel {
    const number = /^\s*(\d{1,2}(?:\.\d{1,2})*)\.?\s/.exec(text)?.[1] ?? '';
    const isAbove = (other: OpenHeading) =>
      other.bySize < bySize || (other.bySize === bySize && !!other.number && number.startsWith(`${other.number}.`));
    this.open = [...this.open.filter(isAbove), { bySize, number }];
    return Math.min(this.open.length, DEEPEST) as HeadingLevel;
  }
}
