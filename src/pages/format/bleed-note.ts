/** What people should know when pages are scaled together with their bleed. */

import type { PDFPage } from '@cantoo/pdf-lib';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { normalizeRect } from '../../pdf/geometry/rect.ts';
import { entryAt, numberArray } from '../../pdf/objects/dict-entries.ts';

/** In points. Programs round the boxes of one page differently. */
const SLACK = 1;

function showsBleed(page: PDFPage): boolean {
  const trim = numberArray(entryAt(page.node, 'TrimBox'), 4);
  if (!trim) return false;
  const [left, bottom, right, top] = normalizeRect(trim);
  const [x1, y1, x2, y2] = cropRect(page);
  return Math.max(left - x1, bottom - y1, x2 - right, y2 - top) > SLACK;
}

export const bleedNote = (pages: readonly PDFPage[]) =>
  pages.some(showsBleed)
    ? 'Der Anschnitt ist mit auf dem Papier. Ohne ihn geht es, wenn du ihn vorher mit „Zuschneiden“ entfernst.'
    : undefined;
