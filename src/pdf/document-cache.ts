/**
 * One parsed document per bytes object, shared by everything that only looks. Never change what it gives: edits get
 * a copy. New bytes start afresh by themselves.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { loadPdf } from './document.ts';
import { noteChanges } from './library/change-notes.ts';
import { copyDocument } from './library/copy-document.ts';

interface SharedDocument {
  doc: PDFDocument;
  /** False once a reader has changed it; some of the library's getters do. */
  isAsLoaded(): boolean;
}

const documents = new WeakMap<Uint8Array, Promise<SharedDocument>>();

async function loadShared(bytes: Uint8Array, password?: string): Promise<SharedDocument> {
  const doc = await loadPdf(bytes, password);
  const changes = noteChanges(doc.context);
  const { largestObjectNumber } = doc.context;
  return { doc, isAsLoaded: () => changes.size === 0 && doc.context.largestObjectNumber === largestObjectNumber };
}

export async function pdfDocumentCache(bytes: Uint8Array, password?: string): Promise<PDFDocument> {
  let loading = documents.get(bytes);
  if (!loading) {
    loading = loadShared(bytes, password);
    documents.set(bytes, loading);
    // A failed load must not answer for a later try with the right password.
    loading.catch(() => documents.delete(bytes));
  }
  return (await loading).doc;
}

/** A document of the caller's own, to change. Where the bytes were read already, they aren't read again. */
export async function loadPdfForChange(bytes: Uint8Array, password?: string): Promise<PDFDocument> {
  const shared = await documents.get(bytes)?.catch(() => undefined);
  if (shared?.isAsLoaded()) {
    const copy = await copyDocument(shared.doc);
    if (shared.isAsLoaded()) return copy;
  }
  return loadPdf(bytes, password);
}
