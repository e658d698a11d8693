/** The two questions that the check has to ask of the pages' content. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { dictAt } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { pageTextItems } from '../../pdf/text/page-text-items.ts';
import { findPagesWithoutText } from '../catalog-readers.ts';
import { hasContentId, opensArtifact, sequenceWatcher } from '../marked-content.ts';
import { PAINTING_OPERATORS, TEXT_SHOW_OPS } from '../structure-tables.ts';

/** A page that can't be read gives no finding. */
function readOps(page: PDFPage | undefined): ContentOp[] {
  try {
    return page ? parseContentOps(readPageContent(page.doc, page)) : [];
  } catch {
    return [];
  }
}

/** The numbers of the pages that paint something which is neither tagged nor an artifact. */
export async function findUntaggedContentPages(doc: PDFDocument, signal?: AbortSignal): Promise<number[]> {
  const found: number[] = [];
  for (const [index, page] of doc.getPages().entries()) {
    await breathe();
    signal?.throwIfAborted();
    const named = dictAt(pageResources(page), 'Properties');
    const isMarked = sequenceWatcher((op) => opensArtifact(op) || hasContentId(op, named));
    if (readOps(page).some((op) => !isMarked(op) && PAINTING_OPERATORS.has(op.operator))) found.push(index + 1);
  }
  return found;
}

const isGraphic = ({ operator }: ContentOp) => PAINTING_OPERATORS.has(operator) && !TEXT_SHOW_OPS.has(operator);

/** The numbers of the pages without text, apart from empty ones: no text recognition could mend those. */
export async function findPicturePages(
  doc: PDFDocument,
  proxy: PDFDocumentProxy,
  signal?: AbortSignal,
): Promise<number[]> {
  // The pages of a dynamic form are laid out from its text.
  if (proxy.isPureXfa) return [];
  const found: number[] = [];
  for (const number of await findPagesWithoutText(proxy, signal)) {
    await breathe();
    signal?.throwIfAborted();
    const items = await pageTextItems(await proxy.getPage(number));
    // Word processors write a blank onto an empty page.
    if (items.some(({ str }) => str.trim()) || readOps(doc.getPages()[number - 1]).some(isGraphic)) found.push(number);
  }
  return found;
}
