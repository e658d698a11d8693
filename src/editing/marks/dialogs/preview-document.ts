/**
 * A small stand-in for a big document: as many pages, but only one with content. Marks come out on it as they would in
 * the document, and it is written and drawn in a moment.
 */

import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFName,
  type PDFObject,
  PDFObjectCopier,
  type PDFPage,
} from '@cantoo/pdf-lib';
import { createPdf } from '../../../pdf/document.ts';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';

const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'];
/** What drawing an annotation takes. Everything else in it may lead to the rest of the document. */
const DRAWN = ['Rect', 'F', 'AP', 'AS'];

/** The looks of notes and fields. Links have none, and an open note's window isn't printed. */
function lookOfAnnotations({ node, doc }: PDFPage): PDFObject[] {
  const annotations = node.Annots();
  if (!(annotations instanceof PDFArray)) return [];
  return annotations.asArray().flatMap((entry) => {
    const annotation = doc.context.lookup(entry);
    if (!(annotation instanceof PDFDict) || !annotation.has(PDFName.of('AP'))) return [];
    if (annotation.lookup(PDFName.of('Subtype')) === PDFName.of('Popup')) return [];
    const look = doc.context.obj({ Type: 'Annot', Subtype: 'Stamp' });
    for (const key of DRAWN.map((name) => PDFName.of(name))) {
      const value = annotation.get(key);
      if (value) look.set(key, value);
    }
    return [look];
  });
}

/** `pageIndex` counts from 0. The document given is only read. */
async function previewDocument(source: PDFDocument, pageIndex: number): Promise<PDFDocument> {
  const preview = await createPdf();
  for (let page = source.getPageCount(); page > 0; page--) preview.addPage();
  const copier = PDFObjectCopier.for(source.context, preview.context);
  const from = source.getPage(pageIndex);
  const to = preview.getPage(pageIndex).node;
  for (const key of [...INHERITED, 'Contents'].map((name) => PDFName.of(name))) {
    const value = key === PDFName.Contents ? from.node.get(key) : from.node.getInheritableAttribute(key);
    if (value) to.set(key, copier.copy(value));
  }
  to.set(PDFName.of('Annots'), preview.context.obj(lookOfAnnotations(from).map((look) => copier.copy(look))));
  return preview;
}

const lastPreviews = new WeakMap<Uint8Array, { pageIndex: number; bytes: Promise<Uint8Array> }>();

/** The stand-in as a file, kept for the next change of the settings. */
export function previewBytes(bytes: Uint8Array, password: string | undefined, pageIndex: number): Promise<Uint8Array> {
  const last = lastPreviews.get(bytes);
  if (last?.pageIndex === pageIndex) return last.bytes;
  const preview = pdfDocumentCache(bytes, password)
    .then((source) => previewDocument(source, pageIndex))
    .then((doc) => doc.save({ updateFieldAppearances: false, objectsPerTick: Number.POSITIVE_INFINITY }));
  lastPreviews.set(bytes, { pageIndex, bytes: preview });
  preview.catch(() => lastPreviews.delete(bytes));
  return preview;
}
