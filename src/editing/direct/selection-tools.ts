/** What the selection bar and the menu on the page offer of other tools. Each entry imports its code when first used. */

import type { WrittenComment } from '../../annotations/comments/comment-commands.ts';
import { latePart } from '../../ui/late-view.tsx';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';

export type MarkupKind = 'Highlight' | 'Underline' | 'StrikeOut';

const commentCommands = () => import('../../annotations/comments/comment-commands.ts');

export async function markSelectedText(documentId: string, parts: readonly PageQuads[], kind: MarkupKind) {
  await (await import('../../annotations/comments/tools/marked-text.ts')).markSelectedText(documentId, parts, kind);
}

/** Highlights the words that the comment is about. */
export async function commentText(documentId: string, parts: readonly PageQuads[], text: string) {
  return (await commentCommands()).markText(documentId, parts, 'Highlight', { contents: text });
}

/** A note at a point of a page, in points. */
export async function addComment(documentId: string, pageNumber: number, point: [x: number, y: number], text: string) {
  return (await commentCommands()).addComment(documentId, pageNumber, point, text);
}

/** The same text for all of them. */
export async function rewriteComments(documentId: string, comments: readonly WrittenComment[], text: string) {
  return (await commentCommands()).rewriteComments(documentId, comments, text);
}

export async function markForRedaction(documentId: string, parts: PageQuads[]) {
  await (await import('../../protection/redaction/panel/mark-commands.ts')).markForRedaction(documentId, parts);
}

export const LinkDialog = latePart(
  async () => (await import('../../annotations/links/link-dialog.tsx')).SelectionLinkDialog,
);
