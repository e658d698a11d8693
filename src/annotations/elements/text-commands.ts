/** What the elements panel does with an own text: to the document, or to the editor that has it open on the page. */

import { readOwnTexts, updateOwnText } from '../../editing/own-text/own-text.ts';
import { addText, TEXT_IS_GONE } from '../../editing/own-text/own-text-edits.ts';
import { fittedTextSize } from '../../editing/placement/draft-measure.ts';
import { draftFor, placementOfOwnText, textPlacementStore } from '../../editing/placement/text-placement.ts';
import { loadPageSlots } from '../../forms/slots/page-slots.ts';
import { slotAt } from '../../forms/slots/slot.ts';
import { textSizeAt } from '../../forms/slots/slot-position.ts';
import { turnBox } from '../../pdf/text/page-turn.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { pointOfText } from './element-geometry.ts';
import { ownTextKey, type TextElement } from './element-item.ts';
import { ownTextChanges, placeAfter, runsAfter, type TextChange } from './text-change.ts';

type Placements = ReturnType<typeof textPlacementStore.getState>;

/** The key of the own text that the editor on the page has open. */
export function keyEditedInPlace(documentId: string, { open }: Placements = textPlacementStore.getState()) {
  return open?.documentId === documentId && open.replace ? ownTextKey(open.replace) : undefined;
}

function changeDraft({ sheet }: TextElement, { place, ...change }: TextChange): void {
  const { open, draft, patch, move } = textPlacementStore.getState();
  if (open && place) move({ ...open, ...placeAfter(sheet, open, place), cell: null, slot: undefined });
  // The text box holds words and their looks itself, and has to take them anew.
  else patch({ ...change, runs: runsAfter(draft.runs, change) }, change.text !== undefined || !!draft.runs);
}

export async function changeOwnTextElement(documentId: string, element: TextElement, change: TextChange) {
  if (keyEditedInPlace(documentId) === element.key) {
    changeDraft(element, change);
    return true;
  }
  const { page, id } = element.own;
  return editDocument(documentId, change.text?.trim() === '' ? 'Text löschen' : 'Text ändern', (doc) => {
    // Read anew: the change before may still have been on its way when this one was asked for.
    const own = readOwnTexts(doc, page - 1).find((text) => text.id === id);
    if (!own) throw new Error(TEXT_IS_GONE);
    return updateOwnText(doc, page - 1, id, ownTextChanges(own, element.sheet, change));
  });
}

export function duplicateOwnText(documentId: string, { own }: TextElement) {
  const { page, text, style, angle, layout, runs } = own;
  return addText(documentId, page, pointOfText(own, [0, -1.8 * style.size]), text, style, angle, layout, runs);
}

/** The size that suits the cell or line it stands in, else the text around it. None when the page can't be read. */
export async function findFittingTextSize(doc: OpenDocument, { own, rect }: TextElement): Promise<number | undefined> {
  const slots = await loadPageSlots(doc, own.page).catch(() => undefined);
  if (!slots) return undefined;
  const middle = 0.3 * own.style.size;
  const slot = slotAt(slots.slots, ...pointOfText(own, [1, middle]));
  if (slot?.size) {
    const placement = { ...placementOfOwnText(doc.id, own), size: slot.size, cell: slot, slot };
    return fittedTextSize({ ...draftFor(placement), size: slot.size }, placement);
  }
  const box = turnBox({ x1: rect[0], y1: rect[1], x2: rect[2], y2: rect[3] }, slots.turn);
  const words = slots.words.filter(({ x1, y1, x2, y2 }) => x2 < box.x1 || x1 > box.x2 || y2 < box.y1 || y1 > box.y2);
  return textSizeAt({ ...slots, words }, ...pointOfText(own, [0, middle]));
}
