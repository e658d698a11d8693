/** What people should know about a document that is made of others' pages. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readConformanceClaims } from '../checks/conformance-claims.ts';
import { listWithMore } from '../formats/list-text.ts';
import { partedCalculations } from '../forms/rules/parted-calculations.ts';
import { listEmbeddedFiles } from '../pdf/attachments/embedded-files.ts';
import { missedInCopies } from '../pdf/carried-parts.ts';

/**
 * Nobody has checked the new file, so it claims to follow no standard. Empty when nothing is missed. `parts` are the page
 * indices of each new document.
 */
export function missingNote(source: PDFDocument, parts: readonly (readonly number[])[]): string {
  const claims = readConformanceClaims(source);
  const missed = missedInCopies(source);
  if (claims.length > 0) missed.push(`das Kennzeichen für ${claims.join(' und ')}`);
  const pages = source.getPages();
  const totals = new Set(
    parts.flatMap((part) =>
      partedCalculations(
        source,
        part.map((index) => pages[index]),
      ),
    ),
  );
  if (totals.size > 0) missed.push(`die Berechnung von ${listWithMore([...totals])}`);
  return missed.length > 0 ? `Nur im Original: ${missed.join(', ')}.` : '';
}

/** Attachments come along without being seen. */
export function attachmentsNote(source: PDFDocument): string {
  const files = listEmbeddedFiles(source);
  if (files.length === 0) return '';
  if (files.length > 1) return `Die ${files.length} Anlagen sind auch im neuen Dokument.`;
  return `Die Anlage „${files[0].name || files[0].id}“ ist auch im neuen Dokument.`;
}

export const extractNotes = (source: PDFDocument, pages: readonly number[]) =>
  [attachmentsNote(source), missingNote(source, [pages])].filter(Boolean).join(' ');
