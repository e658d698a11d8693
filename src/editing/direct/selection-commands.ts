/** Single steps that the selection bar and the menu on the page start, beside those of other tools. */

import { degrees } from '@cantoo/pdf-lib';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import { notify } from '../../ui/notify.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { editToolStore } from '../edit-tool-store.ts';

/** `page` counts from 1; degrees with the clock. */
export function rotatePage(documentId: string, page: number, turn: number): Promise<true | undefined> {
  return editDocument(documentId, 'Seite drehen', (document) => {
    const target = document.getPage(page - 1);
    target.setRotation(degrees((pageRotation(target) + turn) % 360));
  });
}

/** Opens the image around the point for editing. */
export function editImage(documentId: string, page: number, at: [x: number, y: number]): void {
  editToolStore.getState().set({ mode: 'image', imageFocus: { page, at } });
  documentStore.getState().patch(documentId, { tool: 'edit' });
}

export async function copyText(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
    notify.ok('Kopiert.');
  } catch {
    notify.error('Der Browser hat das Kopieren nicht erlaubt; mit Strg+C geht es.');
  }
}
