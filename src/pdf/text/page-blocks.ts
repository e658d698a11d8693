/** A page's text as a person reads it: headings, list items and paragraphs in reading order. */

import type { TextLine } from './text-lines.ts';

export interface PageBlock {
  kind: 'heading' | 'item' | 'paragraph';
  /** Of headings only; 1 has the largest type. */
  level?: 1 | 2 | 3;
  text: string;
  /** Upper edge of the first line in page space. */
  top: number;
}

export interface PageBlockWithLines extends PageBlock {
  lines: TextLine[];
}
