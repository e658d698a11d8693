/** A suggestion goes with its marks and answers, whether it is accepted or rejected. Another program may have locked some. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { threadOf } from '../builders/change-annotation.ts';
import { confirmLockedChange } from '../comments/locked-comments.ts';
import { findSuggestion, type SuggestionItem } from './suggestions.ts';

export async function confirmSettling(
  documentId: string,
  doc: PDFDocument,
  { pageIndex, id }: Pick<SuggestionItem, 'pageIndex' | 'id'>,
): Promise<void> {
  const found = findSuggestion(doc, pageIndex, id);
  if (found) await confirmLockedChange(documentId, pageIndex, threadOf(doc, pageIndex, found.dict));
}
