/** Ticks a box of a flat form with a bold X, or takes the marks in it away again. */

import { boxContains } from '../../forms/detection/word-boxes.ts';
import type { Slot } from '../../forms/slots/find-slots.ts';
import { slotTextPosition } from '../../forms/slots/slot-position.ts';
import { hexToRgb } from '../../pdf/geometry/colors.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { editToolStore } from '../edit-tool-store.ts';
import type { TextStyle } from '../rich-text/rich-runs.ts';
import { addOwnText, deleteOwnText, readOwnTexts } from './own-text.ts';

/** `page` counts from 1. */
export function toggleCheckMark(documentId: string, page: number, slot: Slot): Promise<true | undefined> {
  const around = { x1: slot.x1 - 1, y1: slot.y1 - 1, x2: slot.x2 + 1, y2: slot.y2 + 1 };
  const { color } = editToolStore.getState();
  return editDocument(documentId, 'Ankreuzen', async (document) => {
    const marks = readOwnTexts(document, page - 1).filter(({ x, y }) => boxContains(around, x, y));
    for (const { id } of marks) deleteOwnText(document, page - 1, id);
    if (marks.length > 0) return;
    const { x, y, size } = slotTextPosition({ ...slot, kind: 'check', filled: false }, 11);
    const style: TextStyle = { font: { family: 'sans', bold: true, italic: false }, size, color: hexToRgb(color) };
    await addOwnText(document, page - 1, [x, y], 'X', style, slot.turn ?? 0);
  });
}
