/** What a Word page is made of, from top to bottom. */

import type { LayoutParagraph } from '../layout/paragraphs/layout-paragraphs.ts';
import { paragraphBottom, paragraphTop } from '../layout/paragraphs/paragraph-box.ts';
import { type BorderedTable, extentOf } from './bordered-tables.ts';
import type { TableRow } from './table-xml.ts';

/** Of the paragraphs that hold the drawings and end the section. */
export const SPACER_HEIGHT = 1;

/** Where the foot of a page begins, as a share of its height. Small print begins higher. */
export const FOOT_TOP = { usual: 0.88, small: 0.84 };

/**
 * What follows on the way down a page: one paragraph that flows, a table with its lines, a row of another table, or other
 * texts beside each other.
 */
export interface Stretch {
  paragraphs: LayoutParagraph[];
  flows: boolean;
  row?: TableRow;
  table?: BorderedTable;
}

export const topOf = ({ table, paragraphs: [first] }: Stretch) => (table ? extentOf(table)[0] : paragraphTop(first));
export const bottomOf = ({ table, paragraphs }: Stretch) =>
  table ? extentOf(table)[1] : Math.max(...paragraphs.map(paragraphBottom));
