/** Numbers the paragraphs of one text on a slide, each level for itself. */

import { numberText } from '../texts/number-text.ts';

export interface NumberFormat {
  /** As `numberText` takes it. */
  format: string;
  before: string;
  after: string;
  start: number;
}

export interface SlideNumbers {
  /** The label of the next paragraph at this level. */
  next(level: number, format: NumberFormat): string;
  /** A paragraph without a number stands at this level. */
  interrupt(level: number): void;
}

export function numberParagraphs(): SlideNumbers {
  const reached: { kind: string; count: number }[] = [];
  return {
    next(level, { format, before, after, start }) {
      const kind = `${before}${format}${after}${start}`;
      const count = reached[level]?.kind === kind ? reached[level].count + 1 : start;
      reached[level] = { kind, count };
      reached.length = level + 1;
      return `${before}${numberText(count, format)}${after}`;
    },
    interrupt(level) {
      reached.length = Math.min(reached.length, level);
    },
  };
}
