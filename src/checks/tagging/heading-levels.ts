/** The size of its type gives a heading a level, but PDF/UA wants the first to be 1 and none to be skipped. */

import type { PageBlock } from '../../pdf/text/page-blocks.ts';

export type HeadingLevel = NonNullable<PageBlock['level']>;

export class HeadingLevels {
  /** The headings whose sections haven't ended, by the level of their type. */
  private open: HeadingLevel[] = [];

  /** Give it the headings in reading order: each stands one level below the last one in larger type. */
  next(bySize: HeadingLevel): HeadingLevel {
    this.open = [...this.open.filter((level) => level < bySize), bySize];
    return this.open.length as HeadingLevel;
  }
}
