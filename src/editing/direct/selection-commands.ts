/** Single steps that the selection bar and the menu on the page start, beside those of other tools. */

import { writePageStep } from '../../pages/organiser/page-steps.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { editToolStore } from '../edit-tool-store.ts';

/** `page` counts from 1; degrees with the clock. */
export function rotatePage(documentId: string, page: number, turn: number): Promise<true | undefined> {
  return writePageStep(documentId, { label: 'Seite drehen', step: { kind: 'rotate', pages: [page - 1], turn } });
}

/** Opens the image around the point for editing. */
export function editImage(documentId: string, page: number, at: [x: number, y: number]): void {
  editToolStore.getState().set({ mode: 'image', imageFocus: { page, at } });
  documentStore.getState().patch(documentId, { tool: 'edit' });
}
