/**
 * The cells of converted spreadsheets. Their lines come from the conversion, not from an author who wants them filled in,
 * and are marked in the page so that nobody takes them for a form.
 */

import type { ContentOp } from '../../content/content-ops.ts';
import { findMarkedSpans } from '../../content/marked-spans.ts';
import { dictEntry } from '../../content/operands.ts';
import { STAMP_MARKER_KEY } from '../../content/stamp-markers.ts';
import type { Box } from '../../geometry/rect.ts';
import { findBoxesAndSegments } from './rulings.ts';

const KIND = 'SheetGrid';

/** Properties of the marked content that holds the lines. */
export const SHEET_GRID_PROPERTIES = `<</Type /Layout /${STAMP_MARKER_KEY} /${KIND}>>`;

/** What changes the place of everything drawn later. */
const PLACING = new Set(['q', 'Q', 'cm']);

export function findSheetCells(ops: readonly ContentOp[]): Box[] {
  const spans = findMarkedSpans(ops, (properties) => {
    const kind = dictEntry(properties, STAMP_MARKER_KEY);
    return (kind?.type === 'name' && kind.value === KIND) || undefined;
  });
  if (spans.length === 0) return [];
  let next = 0;
  const drawn = ops.filter(({ operator, start }) => {
    while (next < spans.length && spans[next].end <= start) next++;
    return spans[next]?.start <= start || PLACING.has(operator);
  });
  return findBoxesAndSegments(drawn).boxes;
}
