/**
 * PDF/A allows 28 saved states of drawing within each other. Programs that draw groups within groups save one for each,
 * though most are restored in one place, where the outermost is enough.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { changeContents } from './change-contents.ts';
import { MAX_SAVED } from './rules/limits.ts';

/** These don't depend on the state. */
const MARKS = ['BMC', 'BDC', 'EMC', 'MP', 'DP'];

/** Operations that save or restore a state which the next one restores anyway. */
function needlessStates(ops: readonly ContentOp[]): ContentOp[] {
  const needless: ContentOp[] = [];
  const open: ContentOp[] = [];
  let deepest = 0;
  for (const [index, op] of ops.entries()) {
    if (op.operator === 'q') deepest = Math.max(deepest, open.push(op));
    if (op.operator !== 'Q') continue;
    const saved = open.pop();
    let next = index + 1;
    while (MARKS.includes(ops[next]?.operator)) next++;
    if (saved && open.length > 0 && ops[next]?.operator === 'Q') needless.push(saved, op);
  }
  // What is never restored needn't be saved.
  return deepest > MAX_SAVED ? [...needless, ...open] : [];
}

export const flattenNesting = (doc: PDFDocument) =>
  changeContents(doc, (content) =>
    needlessStates(parseContentOps(content))
      .sort((a, b) => a.start - b.start)
      .map(({ start, end }) => ({ start, end, text: '' })),
  );
