/**
 * Replies and new wordings that are typed in the list of comments and not yet in the document. They outlast the list,
 * and saving or closing the document writes them first.
 */

import { notify } from '../../../ui/notify.ts';
import { keepWhileWriting } from '../../../workspace/documents/closed-drafts.ts';
import { getDocument, showPanel } from '../../../workspace/documents/document-store.ts';
import { noteDraftsIn, registerDraftEditor } from '../../../workspace/documents/open-drafts.ts';
import { createToolState } from '../../../workspace/documents/tool-state.ts';
import { replyToComment, rewriteComments, type WrittenComment } from '../comment-commands.ts';
import { type CommentItem, inThreadOrder } from '../comment-item.ts';
import { listComments } from '../list-comments.ts';

export interface CommentDraft {
  mode: 'edit' | 'reply';
  text: string;
  /** The one that is answered or reworded, as it was when its form opened. */
  comment: CommentItem;
  /** What the document has of it already: it was saved while it was being typed. */
  written?: WrittenComment & { text: string };
}

const NAME = 'comments';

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

function isTyped({ mode, text, comment, written }: CommentDraft): boolean {
  const held = written?.text ?? (mode === 'edit' ? comment.contents : '');
  return text.trim() !== '' && text.trim() !== held.trim();
}

const typedDrafts = (documentId: string) => Object.values(draftsOf(documentId)).filter(isTyped);

/** Drafts that are being written while their form stays open, by document and comment. */
const saving = new Map<string, Promise<CommentDraft['written']>>();

const keyOf = (documentId: string, { comment }: CommentDraft) => `${documentId} ${comment.id}`;

async function commentsOf(documentId: string): Promise<CommentItem[]> {
  const record = getDocument(documentId);
  return record ? inThreadOrder(await listComments(record.proxy)) : [];
}

/** Gives what the document has of it then; nothing when it couldn't be written. */
async function write(documentId: string, { mode, text, comment, written }: CommentDraft) {
  const typed = text.trim();
  // It may have been moved with its page since, or taken back.
  const now = written && (await commentsOf(documentId)).find(({ id }) => id === written.id);
  const old = now ?? (mode === 'edit' ? comment : undefined);
  if (!old) {
    const reply = await replyToComment(documentId, comment, typed);
    return reply && { ...reply, text: typed };
  }
  const isDone = await rewriteComments(documentId, [old], typed);
  return isDone && { id: old.id, page: old.page, text: typed };
}

/** The form closes at once, and opens again when the text couldn't be written. */
export async function saveCommentDraft(documentId: string, draft: CommentDraft): Promise<void> {
  const { id } = draft.comment;
  dropCommentDraft(documentId, id);
  const written = (await saving.get(keyOf(documentId, draft))) ?? draft.written;
  const latest = { ...draft, written };
  if (!isTyped(latest)) return;
  const writing = write(documentId, latest);
  void keepWhileWriting(documentId, { name: NAME, record: { [id]: latest } }, writing);
  if (!(await writing) && !draftsOf(documentId)[id]) keepCommentDraft(documentId, latest);
}

/** Writes it and leaves its form open: whoever saves in the middle of a sentence goes on in it. */
async function writeAndTypeOn(documentId: string, draft: CommentDraft): Promise<boolean> {
  const key = keyOf(documentId, draft);
  const writing = write(documentId, draft).catch(() => undefined);
  saving.set(key, writing);
  const written = await writing;
  saving.delete(key);
  const now = draftsOf(documentId)[draft.comment.id];
  if (written && now) keepCommentDraft(documentId, { ...now, written });
  return !!written;
}

/** Its form is out of sight with the comment, so the person gets the text back another way. */
function handBack(documentId: string, { text, comment }: CommentDraft): void {
  dropCommentDraft(documentId, comment.id);
  notify.lasting(`Der Kommentar, zu dem du etwas geschrieben hast, ist nicht mehr da. Dein Text: „${text.trim()}“`, {
    label: 'Text kopieren',
    run: () => void navigator.clipboard.writeText(text.trim()).catch(console.error),
  });
}

async function writeCommentDrafts(documentId: string, typingGoesOn: boolean): Promise<boolean> {
  let isWritten = true;
  for (const draft of typedDrafts(documentId)) {
    if (!getDocument(documentId)) return true;
    // Its page may have been moved since the form opened.
    const listed = (await commentsOf(documentId)).find(({ id }) => id === draft.comment.id);
    if (!listed) handBack(documentId, draft);
    else if (typingGoesOn) isWritten = (await writeAndTypeOn(documentId, { ...draft, comment: listed })) && isWritten;
    else await saveCommentDraft(documentId, { ...draft, comment: listed });
  }
  return isWritten;
}

noteDraftsIn(commentDraftsStore);

registerDraftEditor({
  name: NAME,
  record: (documentId) => typedDrafts(documentId).length > 0 && draftsOf(documentId),
  reopen: (documentId, drafts) => {
    commentDraftsStore.setState({ [documentId]: drafts as Drafts });
    showPanel(documentId, 'comments');
  },
  writeClosed: (documentId, drafts) =>
    Promise.all(Object.values(drafts as Drafts).map((draft) => saveCommentDraft(documentId, draft))),
  isTyping: (documentId) => typedDrafts(documentId).length > 0,
  write: writeCommentDrafts,
  discard: (documentId) => commentDraftsStore.setState({ [documentId]: undefined }),
});
