/**
 * Some programs draw a whole page as one form when they print it, or all of it that was half transparent. The form's
 * content is put on the page itself, where each heading and paragraph can have its own tag.
 */

import type { PDFObject, PDFPage } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { findPlacedForms } from '../../pdf/content/placed-forms.ts';
import { interpretTextRuns } from '../../pdf/content/text-runs.ts';
import { unwrapForms } from '../../pdf/content/unwrap-forms.ts';
import { pageFontResolver } from '../../pdf/fonts/font-lookup.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { dictAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { MAX_FORM_DEPTH, pageResources } from '../../pdf/resources/stream-content.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { drawsText } from './form-contents.ts';
import { NOTHING_DRAWN } from './page-layout.ts';
import { placeOf, readSheetLayout } from './sheet-layout.ts';
import type { FormOwners } from './text-in-forms.ts';

const OVERLAP = 5;

const overlaps =
  ([x1, y1, x2, y2]: Rect) =>
  ([left, bottom, right, top]: Rect) =>
    Math.min(x2, right) - Math.max(x1, left) > OVERLAP && Math.min(y2, top) - Math.max(y1, bottom) > OVERLAP;

const drawsForms = (page: PDFPage) => {
  const objects = dictAt(pageResources(page), 'XObject');
  return objects?.keys().some((key) => hasName(dictAt(objects, key.decodeText()), 'Subtype', 'Form')) ?? false;
};

interface PrintedText {
  /** The forms that aren't needed here any more. */
  unwrapped: PDFObject[];
  /** Where the pages of a sheet lie that holds several. */
  places: Rect[];
}

/** `ownersFor` tells which forms hold text of the page, for the page's operations. */
export function unwrapPrintedText(
  page: PDFPage,
  items: readonly PageTextItem[],
  runningKeys: ReadonlySet<string>,
  ownersFor: (ops: readonly ContentOp[]) => FormOwners,
): PrintedText {
  const { doc } = page;
  const unwrapped: PDFObject[] = [];
  let places: Rect[] = [];
  for (let depth = 0; depth < MAX_FORM_DEPTH && drawsForms(page); depth++) {
    const ops = parseContentOps(readPageContent(doc, page));
    const resources = pageResources(page);
    const withText = findPlacedForms(resources, ops).filter(({ op }) => drawsText(doc, op, resources));
    if (withText.length === 0) break;
    const runs = interpretTextRuns(ops, pageFontResolver(doc, page));
    const { owners } = readSheetLayout(places, runs, items, runningKeys, NOTHING_DRAWN, ownersFor(ops));
    const isParted = ({ op }: { op: ContentOp }) => {
      const owner = owners.get(ops.indexOf(op));
      // One block gets one tag as it is.
      return owner?.kind === 'form' ? owner.block === undefined : runs.length === 0;
    };
    const parted = withText.filter(isParted);
    const found = runs.length === 0 && parted.length > 1 ? parted.map(placeOf) : [];
    const sheet = found.filter((place) => place !== undefined);
    // Where they lie over each other, they aren't pages.
    const isSheet = sheet.length === found.length && !sheet.some((one, at) => sheet.slice(at + 1).some(overlaps(one)));
    const done = isSheet ? unwrapForms(page, parted) : [];
    if (done.length === 0) break;
    if (sheet.length > 1) places = sheet;
    unwrapped.push(...done);
  }
  return { unwrapped, places };
}
