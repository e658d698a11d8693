/** One comment in the list, with its actions and its replies. */

import { Ellipsis, Pencil, Reply, Trash2 } from 'lucide-react';
import { memo, useRef } from 'react';
import { IconButton } from '../../../ui/controls/icon-button.tsx';
import { Menu, MenuContent, MenuItem, MenuSeparator, MenuTrigger } from '../../../ui/controls/menu.tsx';
import { formatDate } from '../../../ui/formats.ts';
import { flashStore } from '../../../viewer/overlays/flash-store.ts';
import { goToPage, uncoverPages } from '../../../viewer/view-commands.ts';
import { deleteComment } from '../comment-commands.ts';
import { type CommentItem, commentLabel, commentText } from '../comment-item.ts';
import {
  type CommentDraft,
  commentDraftsStore,
  dropCommentDraft,
  hasCommentForm,
  keepCommentDraft,
  saveCommentDraft,
} from './comment-drafts.ts';
import { CommentTextForm } from './comment-text-form.tsx';

/**
 * The comment comes from the shared list of listComments, so it is only read here.
 */
interface CommentEntryProps {
  documentId: string;
  comment: CommentItem;
  isReply?: boolean;
}

/**
 * Draws a comment and then itself again for each reply. What is typed lives in commentDraftsStore
 * and not in the component, so an entry that is taken away and drawn again finds its form and text
 * there.
 */
export const CommentEntry = memo(function Entry({ documentId, comment, isReply }: CommentEntryProps) {
  const { id, page, rect, author, contents, date, color, replies } = comment;
  // This is the text to show. The edit form starts from contents instead, because that is what a
  // draft is compared with to tell whether anything was typed.
  const text = commentText(comment);
  // Picks out the draft of this comment alone. Keeping a draft for another comment leaves this
  // object the same, so typing there doesn't redraw this entry.
  const draft = commentDraftsStore((drafts) => drafts[documentId]?.[id]);
  /** Only a form that the person opened just now takes the focus, not one that scrolls back into view. */
  const isOpenedHere = useRef(false);
  // Takes the focus when the form closes, which would otherwise be lost with the text field.
  const actions = useRef<HTMLButtonElement>(null);

  // Goes to the page before the comment's rectangle is flashed there.
  const show = () => {
    goToPage(documentId, page);
    flashStore.getState().show({ docId: documentId, page, rect });
    // What is being typed stays in sight.
    if (!hasCommentForm(documentId)) uncoverPages(documentId);
  };
  // The mark is set before the draft is kept, since keeping it draws the form, which reads the
  // mark then. Drafts are held by comment id, so a comment has one form at a time, either for a
  // reply or for its text.
  const open = (mode: CommentDraft['mode'], text: string) => {
    isOpenedHere.current = true;
    keepCommentDraft(documentId, { mode, text, comment });
  };
  // Drops the draft without writing it. Whether to ask first is settled in the form, before this
  // is called.
  const close = () => {
    dropCommentDraft(documentId, id);
    actions.current?.focus();
  };

  return (
    <div className={isReply ? 'ml-3 border-l-2 border-line' : undefined}>
      <div className="flex items-start rounded-field hover:bg-hover">
        <button
          type="button"
          className="min-w-0 flex-1 rounded-field py-2 pl-2 text-left -outline-offset-2"
          onClick={show}
        >
          <span className="block text-caption font-semibold text-muted wrap-anywhere">
            {!isReply && (
              <span
                aria-hidden
                className="mr-1.5 inline-block size-2.5 rounded-full bg-faint ring-1 ring-line-strong"
                style={{ background: color ?? undefined }}
              />
            )}
            {isReply ? 'Antwort' : commentLabel(comment)}
            {author && ` · ${author}`}
          </span>
          {text && draft?.mode !== 'edit' && (
            <span className="block text-label whitespace-pre-wrap wrap-anywhere">{text}</span>
          )}
          {date && <span className="block text-caption text-faint tabular-nums">{formatDate(date)}</span>}
        </button>
        <Menu>
          <MenuTrigger>
            <IconButton ref={actions} size="sm" label="Aktionen" styleClass="text-muted">
              <Ellipsis aria-hidden />
            </IconButton>
          </MenuTrigger>
          <MenuContent align="end">
            {!isReply && (
              <MenuItem icon={<Reply />} onSelect={() => open('reply', '')}>
                Antworten
              </MenuItem>
            )}
            <MenuItem icon={<Pencil />} onSelect={() => open('edit', contents)}>
              Text bearbeiten
            </MenuItem>
            <MenuSeparator />
            <MenuItem icon={<Trash2 />} danger onSelect={() => void deleteComment(documentId, comment)}>
              Löschen
            </MenuItem>
          </MenuContent>
        </Menu>
      </div>
      {draft && (
        <CommentTextForm
          key={draft.mode}
          text={draft.text}
          saveLabel={draft.mode === 'edit' ? 'Speichern' : 'Antworten'}
          takesFocus={isOpenedHere.current}
          onChange={(text) => keepCommentDraft(documentId, { ...draft, text })}
          onSave={(text) => {
            // Spreading the draft keeps its written part. A reply that was already saved while it
            // was being typed is thereby reworded and not added a second time. The draft is
            // dropped at once, which closes the form; if writing fails, it is kept again and the
            // form comes back with the text.
            void saveCommentDraft(documentId, { ...draft, text });
            // Doesn't wait for the writing, as the form is already on its way out.
            actions.current?.focus();
          }}
          onCancel={close}
        />
      )}
      {/* A reply that was saved while it is being typed stands in the form above. */}
      {replies
        .filter((reply) => draft?.mode === 'edit' || reply.id !== draft?.written?.id)
        .map((reply) => (
          <CommentEntry key={reply.id} documentId={documentId} comment={reply} isReply />
        ))}
    </div>
  );
});
