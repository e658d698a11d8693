/** Which pages are only a picture, and so need their text recognised. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type ContentOp, someContentOp, TEXT_SHOW_OPS } from '../../pdf/content/content-ops.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { isScanWithoutText } from '../../pdf/content/stamped-scans.ts';
import { shownOperand } from '../../pdf/content/text-runs.ts';
import { breathe } from '../../pdf/pause.ts';
import { PAINTING_OPERATORS } from '../structure-tables.ts';
import { readTextAhead, textOfPage } from '../text-ahead.ts';

/** Reads only up to the first hit. A page that can't be read has none. */
function someOp(page: PDFPage | undefined, isHit: (op: ContentOp) => boolean): boolean {
  try {
    return !!page && someContentOp(readPageContent(page.doc, page), isHit);
  } catch {
    return false;
  }
}

/** So many different bytes aren't all blanks, in whatever fonts. */
const PLAINLY_TEXT = 16;

/** Most pages show in their first lines that they have text, which spares the engine reading all of it. */
function plainlyShowsText(page: PDFPage | undefined): boolean {
  const codes = new Set<number>();
  return someOp(page, (op) => {
    const shown = TEXT_SHOW_OPS.has(op.operator) ? shownOperand(op) : undefined;
    for (const item of shown?.type === 'array' ? shown.items : [shown])
      if (item?.type === 'string') for (const byte of item.bytes) codes.add(byte);
    return codes.size >= PLAINLY_TEXT;
  });
}

const FEWEST_CHARACTERS = 3;

const isGraphic = ({ operator }: ContentOp) => PAINTING_OPERATORS.has(operator) && !TEXT_SHOW_OPS.has(operator);

/** The numbers of the pages without text, apart from empty ones: no text recognition could mend those. A header or a page number added to a scan is none of its text. */
export async function findPicturePages(
  doc: PDFDocument,
  proxy: PDFDocumentProxy,
  signal?: AbortSignal,
): Promise<number[]> {
  // The pages of a dynamic form are laid out from its text.
  if (proxy.isPureXfa) return [];
  const pages = doc.getPages();
  const doubtful: number[] = [];
  const found: number[] = [];
  for (let index = 0; index < proxy.numPages; index++) {
    await breathe();
    signal?.throwIfAborted();
    if (pages[index] && isScanWithoutText(doc, pages[index])) found.push(index + 1);
    else if (!plainlyShowsText(pages[index])) doubtful.push(index);
  }
  readTextAhead(proxy, signal, doubtful);
  for (const index of doubtful) {
    const characters = (await textOfPage(proxy, index)).reduce((sum, { str }) => sum + str.trim().length, 0);
    await breathe();
    signal?.throwIfAborted();
    // Word processors write a blank or just the page number onto an empty page.
    if (characters < FEWEST_CHARACTERS && someOp(pages[index], isGraphic)) found.push(index + 1);
  }
  return found.sort((a, b) => a - b);
}
