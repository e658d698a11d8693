/**
 * Replies and new wordings that are typed in the list of comments and not yet in the document. They outlast the list,
 * and saving or closing the document writes them first.
 */

import { registerDraftEditor } from '../../../workspace/documents/open-drafts.ts';
import { createToolState } from '../../../workspace/documents/tool-state.ts';
import { replyToComment, rewriteComment } from '../comment-commands.ts';
import type { CommentItem } from '../comment-item.ts';

export interface CommentDraft {
  mode: 'edit' | 'reply';
  text: string;
  /** The one that is answered or reworded, as it was when its form opened. */
  comment: CommentItem;
}

/** By comment id. */
type Drafts = Readonly<Record<string, CommentDraft>>;

export const commentDraftsStore = createToolState<Drafts>();

const draftsOf = (documentId: string): Drafts => commentDraftsStore.getState()[documentId] ?? {};

export const hasCommentForm = (documentId: string) => Object.keys(draftsOf(documentId)).length > 0;

export function keepCommentDraft(documentId: string, draft: CommentDraft): void {
  commentDraftsStore.setState({ [documentId]: { ...draftsOf(documentId), [draft.comment.id]: draft } });
}

export function dropCommentDraft(documentId: string, commentId: string): void {
  const { [commentId]: _, ...others } = draftsOf(documentId);
  commentDraftsStore.setState({ [documentId]: others });
}

/** The form closes at once, and opens again when the text couldn't be written. */
export async function saveCommentDraft(documentId: string, draft: CommentDraft): Promise<void> {
  const { mode, text, comment } = draft;
  dropCommentDraft(documentId, comment.id);
  const write = mode === 'edit' ? rewriteComment : replyToComment;
  const isDone = await write(documentId, comment, text.trim());
  if (!isDone && !draftsOf(documentId)[comment.id]) keepCommentDraft(documentId, draft);
}

const typedDrafts = (documentId: string) =>
  Object.values(draftsOf(documentId)).filter(
    ({ mode, text, comment }) => text.trim() && (mode === 'reply' || text !== comment.contents),
  );

registerDraftEditor({
  isTyping: (documentId) => typedDrafts(documentId).length > 0,
  write: async (documentId) => {
    for (const draft of typedDrafts(documentId)) await saveCommentDraft(documentId, draft);
  },
  discard: (documentId) => commentDraftsStore.setState({ [documentId]: undefined }),
});
