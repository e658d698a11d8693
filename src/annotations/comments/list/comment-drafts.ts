/**
 * Replies and new wordings that are typed in the list of comments and not yet in the document. They outlast the list,
 * and saving or closing the document writes them first.
 */

import { notify } from '../../../ui/notify.ts';
import { missTypeAhead, startTypeAhead } from '../../../viewer/page-view/type-ahead.ts';
import { getDocument, showPanel } from '../../../workspace/documents/document-store.ts';
import { noteDraftsIn, registerDraftEditor } from '../../../workspace/documents/open-drafts.ts';
import { createToolState } from '../../../workspace/documents/tool-state.ts';
import { replyToComment, rewriteComment } from '../comment-commands.ts';
import { type CommentItem, inThreadOrder } from '../comment-item.ts';
import { listComments } from '../list-comments.ts';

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

/** Its form is out of sight with the comment, so the person gets the text back another way. */
function handBack(documentId: string, { text, comment }: CommentDraft): void {
  dropCommentDraft(documentId, comment.id);
  notify.lasting(`Der Kommentar, zu dem du etwas geschrieben hast, ist nicht mehr da. Dein Text: „${text.trim()}“`, {
    label: 'Text kopieren',
    run: () => void navigator.clipboard.writeText(text.trim()).catch(console.error),
  });
}

/** The comment whose form opens next for someone who goes on typing. */
let continued: string | undefined;

/** Whether its form takes the focus, and with it what was typed since the last one closed. */
export function takeContinued(commentId: string): boolean {
  if (continued !== commentId) return false;
  continued = undefined;
  return true;
}

/** Opens the comment that was written from a draft. */
async function continueIn(documentId: string, { mode, text, comment }: CommentDraft, isAwaited: () => boolean) {
  const record = getDocument(documentId);
  const threads = record ? inThreadOrder(await listComments(record.proxy)) : [];
  const written = threads.findLast((one) =>
    mode === 'edit' ? one.id === comment.id : one.inReplyTo === comment.id && one.contents === text.trim(),
  );
  if (!isAwaited()) return;
  if (!written || hasCommentForm(documentId)) return missTypeAhead();
  continued = written.id;
  keepCommentDraft(documentId, { mode: 'edit', text: written.contents, comment: written });
}

/** Who saves in the middle of a sentence goes on in the comment that was written. What comes then isn't awaited. */
async function writeAndContinue(documentId: string, draft: CommentDraft): Promise<void> {
  const isAwaited = startTypeAhead();
  await saveCommentDraft(documentId, draft);
  void continueIn(documentId, draft, isAwaited).catch(missTypeAhead);
}

const isFocused = ({ text }: CommentDraft) =>
  document.activeElement instanceof HTMLTextAreaElement && document.activeElement.value === text;

async function writeCommentDrafts(documentId: string): Promise<void> {
  for (const draft of typedDrafts(documentId)) {
    const record = getDocument(documentId);
    if (!record) return;
    const listed = inThreadOrder(await listComments(record.proxy)).find(({ id }) => id === draft.comment.id);
    // Its page may have been moved since the form opened.
    const write = isFocused(draft) ? writeAndContinue : saveCommentDraft;
    if (listed) await write(documentId, { ...draft, comment: listed });
    else handBack(documentId, draft);
  }
}

noteDraftsIn(commentDraftsStore);

registerDraftEditor({
  name: 'comments',
  record: (documentId) => typedDrafts(documentId).length > 0 && draftsOf(documentId),
  reopen: (documentId, drafts) => {
    commentDraftsStore.setState({ [documentId]: drafts as Drafts });
    showPanel(documentId, 'comments');
  },
  isTyping: (documentId) => typedDrafts(documentId).length > 0,
  write: writeCommentDrafts,
  discard: (documentId) => commentDraftsStore.setState({ [documentId]: undefined }),
});
