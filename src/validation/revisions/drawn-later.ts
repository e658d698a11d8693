/** The drawings of annotations, and whether they came or changed after a signature. */

import { PDFArray, type PDFDict, type PDFDocument, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { dictAt, dictOf, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';

/** They lead away from what is drawn. */
const ASIDE = ['Parent', 'P', 'StructParent', 'Metadata', 'PieceInfo'].map(pdfName);

export type IsLater = (ref: PDFRef) => boolean;

/** What leads to nothing later: hundreds of fields share a font, which is large. */
const unchanged = new WeakMap<IsLater, Set<PDFObject>>();

/** Also true when only a font, a picture or a drawing within it changed. */
function isDrawnLater(doc: PDFDocument, drawing: PDFObject | undefined, isLater: IsLater): boolean {
  const known = unchanged.get(isLater) ?? new Set();
  unchanged.set(isLater, known);
  const seen = new Set<PDFObject>();
  const visit = (item: PDFObject | undefined): boolean => {
    if (!item || seen.has(item) || known.has(item)) return false;
    seen.add(item);
    if (item instanceof PDFRef) return isLater(item) || visit(doc.context.lookup(item));
    if (item instanceof PDFArray) return item.asArray().some(visit);
    return (
      dictOf(item)
        ?.entries()
        .some(([key, value]) => !ASIDE.includes(key) && visit(value)) ?? false
    );
  };
  if (visit(drawing)) return true;
  for (const item of seen) known.add(item);
  return false;
}

/** Under the mouse, and while it is pressed. */
const MOMENTARY = ['R', 'D'];

/**
 * The annotation as it shows, if it or its drawing is later, and with each later drawing that readers put in place of
 * that for a moment.
 */
export function laterLooks(doc: PDFDocument, ref: PDFRef, annotation: PDFDict, isLater: IsLater): PDFDict[] {
  const looks = dictAt(annotation, 'AP');
  // Where a field has several places on the pages, its entry stands above them.
  const field = annotation.get(pdfName('Parent'));
  const isRefilled = field instanceof PDFRef && isLater(field) && entryAt(dictOf(doc.context.lookup(field)), 'V');
  const isChanged = isLater(ref) || isRefilled || isDrawnLater(doc, looks?.get(pdfName('N')), isLater);
  const others = MOMENTARY.flatMap((key) => {
    const look = looks?.get(pdfName(key));
    if (!look || !isDrawnLater(doc, look, isLater)) return [];
    const turned = annotation.clone();
    turned.set(pdfName('AP'), doc.context.obj({ N: look }));
    return [turned];
  });
  return [...(isChanged ? [annotation] : []), ...others];
}
