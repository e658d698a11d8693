/**
 * One parsed document per bytes object, shared by everything that only looks. Never change what it gives:
 * edits load their own copy. New bytes start afresh by themselves.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { loadPdf } from './document.ts';

const documents = new WeakMap<Uint8Array, Promise<PDFDocument>>();

export function pdfDocumentCache(bytes: Uint8Array, password?: string): Promise<PDFDocument> {
  const known = documents.get(bytes);
  if (known) return known;
  const loading = loadPdf(bytes, password);
  documents.set(bytes, loading);
  // A failed load must not answer for a later try with the right password.
  loading.catch(() => documents.delete(bytes));
  return loading;
}
