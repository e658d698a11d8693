/** The comment that is being typed in the small box on a page. It lives here, so that no redrawing can lose it. */

import type { WrittenComment } from '../../annotations/comments/comment-commands.ts';
import { createStore } from '../../ui/create-store.ts';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';
import { addComment, commentText, rewriteComments } from '../direct/selection-tools.ts';
import {
  awaitWriting,
  isKnownToFail,
  keepText,
  keepUnlessWritten,
  offerGivenUpText,
} from '../text-editors/kept-texts.ts';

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

export interface CommentDraft extends CommentPlace {
  text: string;
  /** What the document has of it already. */
  written?: { text: string; comments: WrittenComment[] };
}

export const commentDraftStore = createStore<{ draft: CommentDraft | null; serial: number }>(() => ({
  draft: null,
  serial: 0,
}));

/** Opens a fresh box. What was typed before has to be written already. */
export function startComment(
  { documentId, page, point, shift, parts }: CommentPlace,
  text = '',
  written?: CommentDraft['written'],
): void {
  const draft = { documentId, page, point, shift, parts, text, written };
  commentDraftStore.setState(({ serial }) => ({ draft, serial: serial + 1 }));
}

export function typeComment(text: string): void {
  commentDraftStore.setState(({ draft }) => ({ draft: draft && { ...draft, text } }));
}

export const cancelComment = () => commentDraftStore.setState({ draft: null });

export function giveUpComment(): void {
  const { draft } = commentDraftStore.getState();
  if (draft && isCommentChanged(draft)) {
    offerGivenUpText(draft.documentId, () => startComment(draft, draft.text, draft.written));
  }
  cancelComment();
}

/** An empty comment is none, so emptying one that is written changes nothing. */
export function isCommentChanged({ text, written }: CommentDraft): boolean {
  return text.trim() !== '' && text.trim() !== written?.text;
}

/** The comment that is being written while its box stays open. */
let saving: Promise<CommentDraft['written']> | null = null;

/** Gives what the document has of the comment then; nothing when it couldn't be written. */
async function write({ documentId, page, point, parts, text, written }: CommentDraft) {
  const typed = text.trim();
  if (written) {
    const isDone = await rewriteComments(documentId, written.comments, typed);
    return isDone && { text: typed, comments: written.comments };
  }
  const comments = await (parts.length > 0
    ? commentText(documentId, parts, typed)
    : addComment(documentId, page, [point[0], point[1]], typed));
  return comments && { text: typed, comments };
}

/** Closes the box and writes the comment. Ends with the edit. */
export async function finishComment(): Promise<void> {
  const { draft } = commentDraftStore.getState();
  cancelComment();
  if (draft && isCommentChanged(draft)) await writeClosedComment(draft);
}

/** For whoever goes on elsewhere: what is known to fail isn't tried again, and waits. */
export async function leaveComment(): Promise<void> {
  const { draft } = commentDraftStore.getState();
  if (!draft || !isKnownToFail(draft)) return finishComment();
  keepText(draft.documentId, () => startComment(draft, draft.text, draft.written), { comment: draft });
  cancelComment();
}

export async function writeClosedComment(draft: CommentDraft): Promise<void> {
  const whole = async () => {
    const written = (await saving) ?? draft.written;
    return !isCommentChanged({ ...draft, written }) || write({ ...draft, written });
  };
  const reopen = () => startComment(draft, draft.text, draft.written);
  await keepUnlessWritten(draft.documentId, whole(), draft, { comment: draft }, reopen);
}

/** Writes what is typed so far and leaves the box open. */
export async function writeOpenComment(): Promise<boolean> {
  await saving;
  const { draft, serial } = commentDraftStore.getState();
  if (!draft || !isCommentChanged(draft)) return true;
  saving = write(draft).then(
    (done) => done || undefined,
    () => undefined,
  );
  const isWritten = await awaitWriting(draft.documentId, saving, draft);
  const written = await saving;
  saving = null;
  const now = commentDraftStore.getState();
  if (written && now.draft && now.serial === serial) commentDraftStore.setState({ draft: { ...now.draft, written } });
  return isWritten;
}
