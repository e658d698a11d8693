/**
 * Where a signature goes that is placed by key: on the line or field that asks for one. The middle of the page, which is
 * all that a key can point at, mostly holds text, and whoever can't see the page wouldn't know.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { detectFields } from '../forms/detection/detect-fields.ts';
import { listPageImages } from '../pdf/content/image-placements.ts';
import { pdfDocumentCache } from '../pdf/document-cache.ts';
import { boundingBox, type Rect } from '../pdf/geometry/rect.ts';
import { pageTextItems } from '../pdf/text/page-text-items.ts';
import type { PlacePick } from '../viewer/placing/placement-mode.ts';
import type { OpenDocument } from '../workspace/documents/document-store.ts';
import { unsignedWidgetIds } from './digital/signature-field.ts';

interface SignaturePlace {
  rect: Rect;
  label?: string;
}

/** A picture in the middle of the place is another person's signature. */
function isTaken(doc: PDFDocument, pageIndex: number, [x1, y1, x2, y2]: Rect): boolean {
  return listPageImages(doc, pageIndex).some(({ corners }) => {
    const box = boundingBox(corners);
    const [x, y] = [(box.x1 + box.x2) / 2, (box.y1 + box.y2) / 2];
    return x > x1 && x < x2 && y > y1 && y < y2;
  });
}

async function freePlaces({ bytes, proxy, password }: OpenDocument, pageNumber: number): Promise<SignaturePlace[]> {
  const [doc, page] = await Promise.all([pdfDocumentCache(bytes, password), proxy.getPage(pageNumber)]);
  const [items, annotations] = await Promise.all([pageTextItems(page), page.getAnnotations({ intent: 'display' })]);
  const unsigned = unsignedWidgetIds(doc);
  const fields = annotations
    .filter(({ id, fieldType }) => fieldType === 'Sig' && unsigned.has(id))
    .map(({ rect, alternativeText }): SignaturePlace => ({ rect, label: alternativeText }));
  const lines = detectFields(doc, pageNumber - 1, items, new Set()).filter(({ kind }) => kind === 'signature');
  return [...fields, ...lines].filter(({ rect }) => rect[2] > rect[0] && !isTaken(doc, pageNumber - 1, rect));
}

/** The pick as it is to be carried out, and the sentence that tells the person where that is. */
export async function onSignatureLine(
  record: OpenDocument | undefined,
  pick: PlacePick,
): Promise<{ pick: PlacePick; told?: string }> {
  if (!record || !pick.byKey) return { pick };
  const middle = ([x1, y1, x2, y2]: Rect) => [(x1 + x2) / 2, (y1 + y2) / 2];
  const [x, y] = middle(pick.rect);
  const distance = ({ rect }: SignaturePlace) => Math.hypot(middle(rect)[0] - x, middle(rect)[1] - y);
  // A page that can't be read is signed like one without a line.
  const places = await freePlaces(record, pick.page).catch(() => []);
  const [nearest] = places.sort((a, b) => distance(a) - distance(b));
  if (!nearest)
    return { pick, told: `Seite ${pick.page} hat keine freie Unterschriftszeile. Gesetzt in der Mitte der Ansicht.` };
  const { rect, label } = nearest;
  const line = label ? `„${label.trim()}“` : 'der Unterschriftszeile';
  return {
    pick: { ...pick, rect, start: [rect[0], rect[3]], end: [rect[2], rect[1]], click: false },
    told: `Gesetzt auf Seite ${pick.page} bei ${line}.`,
  };
}
