/** Carries a suggestion out: the line on the page is rewritten, and the suggestion goes. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { replaceLineText } from '../../editing/existing-text/edit-engine.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { measuredTextItems } from '../../pdf/text/measured-text-items.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { findRulings } from '../../pdf/text/tables/rulings.ts';
import { groupTextLines } from '../../pdf/text/text-lines.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { caretPoint } from '../appearances/note-and-caret.ts';
import { between, cornersOf, distance } from '../appearances/text-markup.ts';
import { findLineAtPoint, lettersBefore, suggestedText } from './suggested-line.ts';
import { findSuggestion, removeSuggestion, type SuggestionItem } from './suggestions.ts';

/** Inside the struck text, one point from its start. */
function struckPoint(annot: PDFDict): Point {
  const [[upperLeft, upperRight, lowerLeft, lowerRight]] = cornersOf(annot);
  const [start, end] = [between(lowerLeft, upperLeft, 0.4), between(lowerRight, upperRight, 0.4)];
  return between(start, end, 1 / Math.max(1, distance(start, end)));
}

/** `items` are the engine's for that page. */
export async function applySuggestion(
  doc: PDFDocument,
  pageIndex: number,
  id: string,
  items: readonly PageTextItem[],
): Promise<void> {
  const found = findSuggestion(doc, pageIndex, id);
  if (!found) throw new Error('Der Vorschlag wurde nicht gefunden.');
  const point = found.item.kind === 'replace' ? struckPoint(found.dict) : caretPoint(found.dict);
  // Without the borders, the cells of a table's row would be rewritten as one text.
  const line = findLineAtPoint(groupTextLines(items, findRulings(doc, pageIndex)), point);
  if (!line)
    throw new Error('Die Zeile des Vorschlags wurde nicht gefunden. Vielleicht hat sich der Text inzwischen geändert.');
  await replaceLineText(doc, pageIndex, line, suggestedText(line.text, found.item, lettersBefore(line, items, point)));
  removeSuggestion(doc, pageIndex, id);
}

export function acceptSuggestion(documentId: string, { pageIndex, id }: SuggestionItem): Promise<true | undefined> {
  return editDocument(documentId, 'Vorschlag übernehmen', async (doc) => {
    // Read only now: a suggestion accepted just before may have changed the same line.
    const page = await getDocument(documentId)?.proxy.getPage(pageIndex + 1);
    if (page) await applySuggestion(doc, pageIndex, id, await measuredTextItems(page));
  });
}
