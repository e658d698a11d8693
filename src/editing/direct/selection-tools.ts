/** What the selection bar and the menu on the page offer of other tools. Each entry imports its code when first used. */

import type { ComponentType } from 'react';
import { latePart } from '../../ui/late-view.tsx';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';

export type MarkupKind = 'Highlight' | 'Underline' | 'StrikeOut';

export interface LinkDialogProps {
  documentId: string;
  /** The selected text that becomes the link. */
  parts: PageQuads[];
  onClose: () => void;
}

interface SelectionTools {
  /** Marks the selected text, with a comment when one is given. */
  addMarkup: (documentId: string, parts: PageQuads[], kind: MarkupKind, comment?: string) => Promise<unknown>;
  markForRedaction: (documentId: string, parts: PageQuads[]) => Promise<unknown>;
  /** A note at a point of a page (1-based), in points. */
  addComment: (documentId: string, page: number, point: [x: number, y: number], text: string) => Promise<unknown>;
  LinkDialog: ComponentType<LinkDialogProps>;
}

export const selectionTools: Partial<SelectionTools> = {
  addMarkup: async (...call) => (await import('../../annotations/comments/comment-commands.ts')).addMarkup(...call),
  addComment: async (...call) => (await import('../../annotations/comments/comment-commands.ts')).addComment(...call),
  markForRedaction: async (...call) =>
    (await import('../../protection/redaction/panel/mark-commands.ts')).markForRedaction(...call),
  LinkDialog: latePart(async () => (await import('../../annotations/links/link-dialog.tsx')).SelectionLinkDialog),
};
