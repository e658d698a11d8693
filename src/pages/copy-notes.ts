/** What people should know about a document that is made of others' pages. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readConformanceClaims } from '../checks/conformance-claims.ts';
import { listEmbeddedFiles } from '../pdf/attachments/embedded-files.ts';
import { missedInCopies } from '../pdf/carried-parts.ts';

/** Nobody has checked the new file, so it claims to follow no standard. Empty when nothing is missed. */
export function missingNote(source: PDFDocument): string {
  const claims = readConformanceClaims(source);
  const missed = missedInCopies(source);
  if (claims.length > 0) missed.push(`das Kennzeichen für ${claims.join(' und ')}`);
  return missed.length > 0 ? `Nur im Original: ${missed.join(', ')}.` : '';
}

/** Attachments come along without being seen. */
export function attachmentsNote(source: PDFDocument): string {
  const files = listEmbeddedFiles(source);
  if (files.length === 0) return '';
  if (files.length > 1) return `Die ${files.length} Anlagen sind auch im neuen Dokument.`;
  return `Die Anlage „${files[0].name || files[0].id}“ ist auch im neuen Dokument.`;
}

export const extractNotes = (source: PDFDocument) =>
  [attachmentsNote(source), missingNote(source)].filter(Boolean).join(' ');
