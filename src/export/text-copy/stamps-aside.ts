/** A stamp lies across words and amounts, and would be read as a part of them. Where text is read, it gets a free place. */

import type { PDFDict, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { rectOf, setEntries } from '../../annotations/appearances/annotation-entries.ts';
import { ANNOT_FLAGS, annotFlags, pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { cornersOf } from '../../pdf/geometry/rect.ts';
import { hasName } from '../../pdf/objects/dict-entries.ts';
import { type PageTextItem, readTextContent } from '../../pdf/text/page-text-items.ts';
import { roomOf } from './free-room.ts';

/** Frames may touch a line that their words don't reach. */
const FRAME = 3;

/**
 * Either flag is enough to keep an annotation off the screen, and then it neither moves nor takes
 * up room.
 */
const isShown = (annot: PDFDict) => !(annotFlags(annot) & (ANNOT_FLAGS.hidden | ANNOT_FLAGS.noView));

/**
 * Overlaps are judged on what `seen` makes of the corners, while the way that `wayToRoom` gives is
 * added to the Rect itself, so it has to be in the page's own coordinates.
 */
function moveAside(page: PDFPage, items: readonly PageTextItem[]): void {
  const { seen, written, wayToRoom } = roomOf(page, items);
  const isDrawn = (annot: PDFDict) => !['Link', 'Popup'].some((name) => hasName(annot, 'Subtype', name));
  const annots = pageAnnots(page).filter((annot) => isShown(annot) && isDrawn(annot));
  // Reads the Rect anew at each call, so a stamp that was moved earlier in the loop counts at its
  // new place for the next one.
  const placeOf = (annot: PDFDict) => seen(cornersOf(rectOf(annot)));
  for (const stamp of annots.filter((annot) => hasName(annot, 'Subtype', 'Stamp'))) {
    const rect = rectOf(stamp);
    const place = placeOf(stamp);
    const [left, low, right, high] = place;
    // The stamp is taken as smaller by FRAME on each side: with its left edge at 100, a text that
    // ends at 102 is only touched, one that ends at 104 is covered.
    const isOver = written.some(
      ([x1, y1, x2, y2]) => x2 > left + FRAME && x1 < right - FRAME && y2 > low + FRAME && y1 < high - FRAME,
    );
    if (!isOver) continue;
    const others = annots.filter((annot) => annot !== stamp).map(placeOf);
    // Without free room the way is zero, and the stamp stays where it is.
    const [dx, dy] = wayToRoom(place, others) ?? [0, 0];
    setEntries(stamp, { Rect: [rect[0] + dx, rect[1] + dy, rect[2] + dx, rect[3] + dy] });
  }
}

/** Changes `doc`, whose pages `proxy` shows. */
export async function moveStampsAside(
  doc: PDFDocument,
  proxy: PDFDocumentProxy,
  pageNumbers: readonly number[],
): Promise<void> {
  for (const pageNumber of new Set(pageNumbers)) {
    const page = doc.getPage(pageNumber - 1);
    // Reading the text of a page takes time, so pages without a stamp are passed over first.
    if (!pageAnnots(page).some((annot) => hasName(annot, 'Subtype', 'Stamp'))) continue;
    moveAside(page, (await readTextContent(await proxy.getPage(pageNumber))).items);
  }
}
