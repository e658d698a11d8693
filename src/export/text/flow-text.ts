/** A document as its reading text, without the design of its pages. */

import type { PageBlock } from '../../pdf/text/page-blocks.ts';

export type FlowTextBlock = Pick<PageBlock, 'kind' | 'level' | 'text'>;

export interface FlowTextDocument {
  title: string;
  /** A language tag such as "de-DE". */
  lang: string;
  /** The writers put nothing between two pages. */
  pages: readonly (readonly FlowTextBlock[])[];
}

/** In points, for the levels 1 to 3. */
export const HEADING_SIZES = [18, 15, 13];
