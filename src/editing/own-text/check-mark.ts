/** Ticks a box of a flat form with a bold X, or takes the marks in it away again. */

import { boxContains } from '../../forms/detection/word-boxes.ts';
import type { Slot } from '../../forms/slots/slot.ts';
import { slotTextPosition } from '../../forms/slots/slot-position.ts';
import { hexToRgb } from '../../pdf/geometry/colors.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { editToolStore } from '../edit-tool-store.ts';
import type { TextStyle } from '../rich-text/rich-runs.ts';
import { addOwnText, deleteOwnText, readOwnTexts } from './own-text.ts';

interface CheckMark {
  /** 1-based. */
  page: number;
  slot: Slot;
  color: string;
  /** What became of the box, known once it was looked at: written again, it never turns into the opposite. */
  isTicked?: boolean;
}

const writeCheckMark = lastingEdit('checkMark', (documentId, mark: CheckMark) =>
  editDocument(documentId, 'Ankreuzen', async (document) => {
    const { page, slot, color } = mark;
    const around = { x1: slot.x1 - 1, y1: slot.y1 - 1, x2: slot.x2 + 1, y2: slot.y2 + 1 };
    const marks = readOwnTexts(document, page - 1).filter(({ x, y }) => boxContains(around, x, y));
    mark.isTicked ??= marks.length === 0;
    for (const { id } of marks) deleteOwnText(document, page - 1, id);
    if (!mark.isTicked) return;
    const { x, y, size } = slotTextPosition({ ...slot, kind: 'check', filled: false }, 11);
    const style: TextStyle = { font: { family: 'sans', bold: true, italic: false }, size, color: hexToRgb(color) };
    await addOwnText(document, page - 1, [x, y], 'X', style, slot.turn ?? 0);
  }),
);

/** `page` counts from 1. With `isTicked` the box is ticked afterwards, whatever it was before. */
export function toggleCheckMark(
  documentId: string,
  page: number,
  slot: Slot,
  isTicked?: true,
): Promise<true | undefined> {
  return writeCheckMark(documentId, { page, slot, color: editToolStore.getState().color, isTicked });
}
