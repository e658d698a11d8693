/** What a document without a title of its own is called in files that are made from it. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { readPageContent } from '../content/page-content.ts';
import { holdsRedactedPoint } from '../content/redacted-point.ts';
import { breathe } from '../pause.ts';

export async function hasRedactedPage(pages: readonly PDFPage[]): Promise<boolean> {
  for (const page of pages) {
    try {
      if (holdsRedactedPoint(readPageContent(page.doc, page))) return true;
    } catch {
      // Redacting leaves no damaged content.
    }
    await breathe();
  }
  return false;
}

/** `name` is the file's, without its ending. That of a redacted document may hold what was redacted, and nobody sees a title. */
export async function titleFromName(doc: PDFDocument, name: string): Promise<string> {
  return (await hasRedactedPage(doc.getPages())) ? 'Geschwärztes Dokument' : name;
}
