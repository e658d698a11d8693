/** The comment that is being typed in the small box on a page. It lives here, so that no redrawing can lose it. */

import { createStore } from '../../ui/create-store.ts';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';
import { addComment, addMarkup } from '../direct/selection-tools.ts';
import { keepUnlessWritten, offerGivenUpText } from '../text-editors/kept-texts.ts';

export interface CommentPlace {
  documentId: string;
  /** 1-based. */
  page: number;
  /** The box hangs on this point of the page. */
  point: readonly [x: number, y: number];
  /** Pixels that the box lies beside and below the point. */
  shift: readonly [x: number, y: number];
  /** The words that the comment is about; without any it is a note at the point. */
  parts: readonly PageQuads[];
}

interface CommentDraft extends CommentPlace {
  text: string;
}

export const commentDraftStore = createStore<{ draft: CommentDraft | null; serial: number }>(() => ({
  draft: null,
  serial: 0,
}));

/** Opens a fresh box. What was typed before has to be written already. */
export function startComment({ parts, ...place }: CommentPlace, text = ''): void {
  // The selection's own nodes go with their page.
  const draft = { ...place, parts: parts.map(({ page, quads }) => ({ page, quads })), text };
  commentDraftStore.setState(({ serial }) => ({ draft, serial: serial + 1 }));
}

export function typeComment(text: string): void {
  commentDraftStore.setState(({ draft }) => ({ draft: draft && { ...draft, text } }));
}

export const cancelComment = () => commentDraftStore.setState({ draft: null });

export function giveUpComment(): void {
  const { draft } = commentDraftStore.getState();
  if (draft?.text.trim()) offerGivenUpText(draft.documentId, () => startComment(draft, draft.text));
  cancelComment();
}

/** Closes the box and writes the comment; an empty one is none. Ends with the edit. */
export async function finishComment(): Promise<void> {
  const { draft } = commentDraftStore.getState();
  cancelComment();
  const text = draft?.text.trim();
  if (!draft || !text) return;
  const { documentId, page, point, parts } = draft;
  const edit =
    parts.length > 0
      ? addMarkup(documentId, parts, 'Highlight', text)
      : addComment(documentId, page, [point[0], point[1]], text);
  await keepUnlessWritten(documentId, edit, draft, () => startComment(draft, draft.text));
}
