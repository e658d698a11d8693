/** A page's annotations, and the ids by which the rendering engine names them: "12R", or "12R3" in generation 3. */

import { PDFArray, PDFDict, type PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { resolveItems } from '../../pdf/object-readers.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';

export interface PageAnnotation {
  dict: PDFDict;
  /** Absent for a dictionary that stands in the list itself: no id addresses it. */
  ref?: PDFRef;
}

const ANNOTS = pdfName('Annots');

export function listPageAnnotations(doc: PDFDocument, pageIndex: number): PageAnnotation[] {
  return resolveItems(doc, doc.getPages()[pageIndex]?.node.get(ANNOTS)).flatMap((entry) => {
    const dict = doc.context.lookup(entry);
    return dict instanceof PDFDict ? [{ dict, ref: entry instanceof PDFRef ? entry : undefined }] : [];
  });
}

/**
 * The page's own list. Not the library's `addAnnot`: that also rewrites the page's content, which counts as tampering
 * in a signed file, and would add to every page that shares the list.
 */
export function annotsToChange(doc: PDFDocument, pageIndex: number): PDFArray {
  const { node } = doc.getPage(pageIndex);
  const stored = node.get(ANNOTS);
  if (stored instanceof PDFArray) return stored;
  const own = doc.context.obj(resolveItems(doc, stored));
  node.set(ANNOTS, own);
  return own;
}

/** Takes this one off its page and leaves what hangs on it; see `removeThread`. */
export function removeAnnotation(doc: PDFDocument, pageIndex: number, annot: PDFDict): void {
  const annots = annotsToChange(doc, pageIndex);
  const index = annots.asArray().findIndex((entry) => doc.context.lookup(entry) === annot);
  if (index >= 0) annots.remove(index);
}

export function annotationId({ objectNumber, generationNumber }: PDFRef): string {
  return `${objectNumber}R${generationNumber || ''}`;
}

export function findAnnotation(doc: PDFDocument, pageIndex: number, id: string): Required<PageAnnotation> | null {
  const match = /^(\d+)R(\d*)$/.exec(id);
  if (!match) return null;
  const ref = PDFRef.of(Number(match[1]), Number(match[2]));
  const found = listPageAnnotations(doc, pageIndex).find((annot) => annot.ref === ref);
  return found ? { dict: found.dict, ref } : null;
}

export function getAnnotationDict(doc: PDFDocument, pageIndex: number, id: string): PDFDict | null {
  return findAnnotation(doc, pageIndex, id)?.dict ?? null;
}
