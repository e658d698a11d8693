/** Bookmarks and links lead to a place on their page, which moves when the page is drawn larger or smaller. */

import { PDFArray, PDFDict, type PDFDocument, PDFNumber, type PDFObject, PDFStream } from '@cantoo/pdf-lib';

/** How many numbers behind the name of the view are places; the zoom of `XYZ` isn't one. */
const PLACES = new Map(Object.entries({ '/XYZ': 2, '/FitH': 1, '/FitV': 1, '/FitBH': 1, '/FitBV': 1, '/FitR': 4 }));
/** Levels below an indirect object. */
const MAX_DEPTH = 12;

/** `factors` has the references of the pages as keys. */
export function scaleDestinations(doc: PDFDocument, factors: ReadonlyMap<PDFObject, number>): void {
  const scaled = new Set<PDFArray>();
  const visit = (object: PDFObject, depth: number): void => {
    const holder = object instanceof PDFStream ? object.dict : object;
    const values = holder instanceof PDFDict ? holder.values() : holder instanceof PDFArray ? holder.asArray() : [];
    const factor = factors.get(values[0]);
    const places = factor && PLACES.get(String(values[1]));
    if (!places || !(holder instanceof PDFArray)) {
      if (depth < MAX_DEPTH) for (const value of values) visit(value, depth + 1);
    } else if (!scaled.has(holder)) {
      scaled.add(holder);
      for (const [index, value] of values.slice(0, 2 + places).entries()) {
        if (value instanceof PDFNumber) holder.set(index, PDFNumber.of(value.asNumber() * factor));
      }
    }
  };
  for (const [, object] of doc.context.enumerateIndirectObjects()) visit(object, 0);
}
