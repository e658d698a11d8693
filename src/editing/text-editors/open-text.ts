/** Opening and leaving the text editors. There is one at a time in the whole program, and what was typed is always written. */

import type { Slot } from '../../forms/slots/slot.ts';
import { dropTypeAhead, typeAheadTaken } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { zoomForTyping } from '../../viewer/typing-zoom.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { noteDraft, registerDraftEditor } from '../../workspace/documents/open-drafts.ts';
import {
  type CommentDraft,
  type CommentPlace,
  cancelComment,
  commentDraftStore,
  isCommentChanged,
  leaveComment,
  startComment,
  writeClosedComment,
  writeOpenComment,
} from '../comment-box/comment-draft.ts';
import {
  changeOf,
  closeLineEdit,
  type LineEdit,
  type LineEditTarget,
  leaveLines,
  lineEditStore,
  recordOf,
  reopenKeptLines,
  reopenLineEdit,
  startLineEdit,
  writeClosedLines,
  writeOpenLines,
} from '../line-editor/line-edit.ts';
import { toggleCheckMark } from '../own-text/check-mark.ts';
import type { OwnText } from '../own-text/own-text.ts';
import {
  isPlacementChanged,
  leavePlacement,
  openPlace,
  writeClosedPlacement,
  writeOpenPlacement,
} from '../placement/finish-placement.ts';
import { draftFor, type PlacementRecord, type TextPlacement, textPlacementStore } from '../placement/text-placement.ts';
import { placementOfEntry } from '../placement/written-entry.ts';
import { isWritingText, keepText, keptTextStore, reopenKeptText, TEXT_DRAFT, textsWritten } from './kept-texts.ts';

/** Writes what is being typed, in one document or wherever it is, and closes its editor. Ends with the edit. */
async function writeOpenText(documentId?: string): Promise<void> {
  const isMeant = (open: { documentId: string } | null) => open && (!documentId || open.documentId === documentId);
  await Promise.all([
    isMeant(textPlacementStore.getState().open) && leavePlacement(),
    isMeant(lineEditStore.getState().edit) && leaveLines(),
    isMeant(commentDraftStore.getState().draft) && leaveComment(),
    textsWritten(documentId),
  ]);
}

const isTextKept = (documentId: string) => keptTextStore.getState().kept.some((text) => text.documentId === documentId);

/** Writes it and leaves its editor open. False when some of it couldn't be written. */
async function writeAndTypeOn(documentId: string): Promise<boolean> {
  const isMeant = (open: { documentId: string } | null) => open?.documentId === documentId;
  const written = await Promise.all([
    !isMeant(textPlacementStore.getState().open) || writeOpenPlacement(),
    !isMeant(lineEditStore.getState().edit) || writeOpenLines(),
    !isMeant(commentDraftStore.getState().draft) || writeOpenComment(),
    textsWritten(documentId),
  ]);
  return !written.includes(false) && !isTextKept(documentId);
}

const isAnyTextOpen = () =>
  !!(textPlacementStore.getState().open || lineEditStore.getState().edit || commentDraftStore.getState().draft);

interface TypedText {
  line?: LineEdit;
  place?: PlacementRecord;
  comment?: CommentDraft;
  /** What couldn't be written before. */
  waiting?: TypedText[];
}

/** The comment that is being typed into the document. */
function typedComment(documentId: string) {
  const { draft } = commentDraftStore.getState();
  return draft?.documentId === documentId && isCommentChanged(draft) ? draft : undefined;
}

function openRecord(documentId: string): TypedText | null {
  const { edit } = lineEditStore.getState();
  if (edit?.documentId === documentId && changeOf(edit)) return recordOf(edit);
  const { open, draft } = textPlacementStore.getState();
  if (open?.documentId === documentId && isPlacementChanged()) return { place: { open, draft } };
  const comment = typedComment(documentId);
  return comment ? { comment } : null;
}

const presses = new Set<Promise<unknown>>();

/** What a press means is looked up first. Whoever saves right after ticking a box finds the mark in the file. */
export function answerPress(answer: Promise<unknown>): void {
  const press = answer.catch(console.error).finally(() => presses.delete(press));
  presses.add(press);
}

async function pressesAnswered(): Promise<void> {
  if (presses.size === 0) return;
  // On a scan, the answer to a press leads to another one.
  while (presses.size > 0) await Promise.all(presses);
  // The mark's edit takes its place in the document's queue a moment later.
  await new Promise((resolve) => setTimeout(resolve));
}

registerDraftEditor({
  name: TEXT_DRAFT,
  isLastStep: true,
  record: (documentId): TypedText | null => {
    const { kept } = keptTextStore.getState();
    const waiting = kept.flatMap((text) => (text.documentId === documentId && text.record ? [text.record] : []));
    const open = openRecord(documentId);
    return waiting.length > 0 ? { ...open, waiting: waiting as TypedText[] } : open;
  },
  reopen: (documentId, record) => {
    const { waiting = [], ...open } = record as TypedText;
    for (const text of [open, ...waiting]) {
      const { line, place, comment } = text;
      if (line) keepText(documentId, () => reopenLineEdit(line), text);
      if (place) keepText(documentId, () => textPlacementStore.getState().set(place.open, place.draft), text);
      if (comment) keepText(documentId, () => startComment(comment, comment.text, comment.written), text);
    }
  },
  writeClosed: (_, record) => {
    const { line, place, comment } = record as TypedText;
    if (line) return writeClosedLines(line);
    if (place) return writeClosedPlacement(place);
    return comment && writeClosedComment(comment);
  },
  write: async (documentId, typingGoesOn) => {
    await pressesAnswered();
    await typeAheadTaken();
    // Right after a crash the text may not be shown again yet.
    if (!isAnyTextOpen()) reopenKeptText(documentId);
    if (typingGoesOn && !isTextKept(documentId)) return writeAndTypeOn(documentId);
    await writeOpenText(documentId);
    // Whoever is asked about it now finds it behind the question.
    if (documentStore.getState().active === documentId && !isAnyTextOpen()) reopenKeptText(documentId);
  },
  discard: (documentId) => {
    keptTextStore.setState(({ kept }) => ({ kept: kept.filter((text) => text.documentId !== documentId) }));
    if (lineEditStore.getState().edit?.documentId === documentId) void closeLineEdit('cancel');
    if (textPlacementStore.getState().open?.documentId === documentId) textPlacementStore.getState().set(null);
    if (commentDraftStore.getState().draft?.documentId === documentId) cancelComment();
  },
  isTyping: (documentId) => {
    const { edit } = lineEditStore.getState();
    return (
      (edit?.documentId === documentId && changeOf(edit) !== null) ||
      (textPlacementStore.getState().open?.documentId === documentId && isPlacementChanged()) ||
      typedComment(documentId) !== undefined ||
      isWritingText(documentId) ||
      isTextKept(documentId)
    );
  },
});

lineEditStore.subscribe(({ edit }, before) => {
  const changed = edit ?? before.edit;
  if (changed) noteDraft(changed.documentId);
});
textPlacementStore.subscribe(({ open }, before) => {
  const changed = open ?? before.open;
  if (changed) noteDraft(changed.documentId);
});
commentDraftStore.subscribe(({ draft }, before) => {
  const changed = draft ?? before.draft;
  if (changed) noteDraft(changed.documentId);
});

keptTextStore.subscribe(({ kept }, before) => {
  for (const documentId of new Set([...kept, ...before.kept].map((text) => text.documentId))) noteDraft(documentId);
});

documentStore.subscribe(({ active }, before) => {
  if (active !== before.active && before.active) void writeOpenText(before.active);
});

/** A tick box is ticked or cleared at once; everywhere else typing begins. */
export function openPlacement(placement: TextPlacement): void {
  void writeOpenText();
  const { documentId, page, slot } = placement;
  if (slot?.kind === 'check') {
    dropTypeAhead();
    void toggleCheckMark(documentId, page, slot);
  } else {
    zoomForTyping(documentId, page, [placement.x, placement.y], draftFor(placement).size);
    openPlace(placement);
  }
}

export function openComment(place: CommentPlace): void {
  void writeOpenText();
  startComment(place);
}

/** With a letter in a row of boxes the whole entry opens; `slot` is the place of a form in which the text stands. */
export async function editOwnText(
  documentId: string,
  text: OwnText,
  selectAt?: TextPlacement['selectAt'],
  slot?: Slot,
): Promise<void> {
  openPlacement(await placementOfEntry(documentId, text, selectAt, slot));
}

export function openLines(target: LineEditTarget): Promise<void> {
  void writeOpenText();
  if (reopenKeptLines(target)) return Promise.resolve();
  const [{ origin, size }] = target.lines;
  zoomForTyping(target.documentId, target.page, origin, size);
  return startLineEdit(target);
}
