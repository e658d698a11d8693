/** What people should know about a document that is made of others' pages. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readConformanceClaims } from '../checks/conformance-claims.ts';
import { listEmbeddedFiles } from '../pdf/attachments/embedded-files.ts';

/** Nobody has checked the new file, so it claims nothing. */
export const claimsNote = (claims: Iterable<string>) =>
  `Das Kennzeichen für ${[...claims].join(' und ')} bleibt beim Original.`;

/** Attachments come along without being seen. */
function attachmentsNote(source: PDFDocument): string {
  const files = listEmbeddedFiles(source);
  if (files.length === 0) return '';
  if (files.length > 1) return `Die ${files.length} Anlagen sind auch im neuen Dokument.`;
  return `Die Anlage „${files[0].name || files[0].id}“ ist auch im neuen Dokument.`;
}

export function extractNotes(source: PDFDocument): string {
  const claims = readConformanceClaims(source);
  return [attachmentsNote(source), claims.length > 0 && claimsNote(claims)].filter(Boolean).join(' ');
}
