/** A scanned form shows its lines and boxes only as a picture: whoever presses there and types on means that very point. */

import { isScanWithoutText } from '../../export/text-copy/stamped-scans.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { picturedText } from '../../protection/redaction/finding/pictured-text.ts';
import type { PageHit } from '../../viewer/selection/page-hit.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { placementAt, placementOfOwnText, type TextPlacement } from '../placement/text-placement.ts';
import { pointOfHit, slotsAtHit, viewOfHit } from './direct-edit-hits.ts';
import { ownTextAt } from './object-hits.ts';
import { caretInOwnText } from './word-at-selection.ts';

/** `shown` and `offset` tell where in the page's text was pressed. Null on pages that aren't scans. */
export async function placeOnScan(
  record: OpenDocument,
  hit: PageHit,
  [shown, offset]: readonly [shown: string, offset: number],
): Promise<TextPlacement | null> {
  const doc = await pdfDocumentCache(record.bytes, record.password);
  const page = doc.getPage(hit.page - 1);
  if (picturedText(doc, page) !== 'recognised' && !isScanWithoutText(doc, page)) return null;
  const view = viewOfHit(record.id, hit);
  const own = await ownTextAt(record, hit, view);
  if (own) {
    const caret = caretInOwnText(own.text, shown, offset);
    return { ...placementOfOwnText(record.id, own), selectAt: [caret, caret] };
  }
  const [point, slots] = [pointOfHit(record.id, hit), await slotsAtHit(record.id, hit)];
  return point && placementAt(record.id, slots, hit.page, ...point, view?.pdfPageRotate);
}
