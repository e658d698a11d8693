/**
 * What other tools add to the selection bar and to the menu on the page. Each hands in its function at start; an entry
 * without one is not shown.
 */

import type { ComponentType } from 'react';
import { createStore } from '../../ui/create-store.ts';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';

export type MarkupKind = 'Highlight' | 'Underline' | 'StrikeOut';

export interface LinkDialogProps {
  documentId: string;
  /** The selected text that becomes the link. */
  parts: PageQuads[];
  onClose: () => void;
}

export interface SelectionTools {
  /** Marks the selected text, with a comment when one is given. */
  addMarkup: (documentId: string, parts: PageQuads[], kind: MarkupKind, comment?: string) => Promise<unknown>;
  markForRedaction: (documentId: string, parts: PageQuads[]) => Promise<unknown>;
  /** A note at a point of a page (1-based), in points. */
  addComment: (documentId: string, page: number, point: [x: number, y: number], text: string) => Promise<unknown>;
  LinkDialog: ComponentType<LinkDialogProps>;
  /** Opens the image around the point for editing. */
  editImage: (documentId: string, page: number, at: [x: number, y: number]) => void;
}

export const selectionToolStore = createStore<Partial<SelectionTools>>(() => ({}));

export function provideSelectionTools(tools: Partial<SelectionTools>): void {
  selectionToolStore.setState(tools);
}
