/** Undoable steps that add or change comments. They are appended to a signed document, whose signatures stay valid. */

import type { PDFDict, PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { hexToRgb } from '../../pdf/geometry/colors.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { onLetters } from '../../viewer/selection/letter-quads.ts';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { tellingOfEarlierWordings } from '../../workspace/documents/earlier-wordings.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { currentAuthor } from '../../workspace/settings/settings.ts';
import { addReply, addStickyNote, addTextMarkupAnnotation, type MarkupSubtype } from '../builders/add-annotations.ts';
import type { AnnotationStyle } from '../builders/annotation-fields.ts';
import { deleteAnnotation, setAnnotationContents, threadOf, wordedTogether } from '../builders/change-annotation.ts';
import { getAnnotationDict } from '../builders/find-annotation.ts';
import type { CommentItem } from './comment-item.ts';
import { confirmLockedChange } from './locked-comments.ts';

/**
 * Sticky notes take their colour from `Highlight` too, so changing it there changes both.
 */
const MARKUP_PRESETS: Record<MarkupSubtype, { color: string; label: string; opacity?: number }> = {
  Highlight: { color: '#FFE14D', label: 'Hervorheben', opacity: 0.5 },
  Underline: { color: '#3155E7', label: 'Unterstreichen' },
  StrikeOut: { color: '#B8243C', label: 'Durchstreichen' },
};

/**
 * The commands here go through this one function, so that `append` is never forgotten: a signature
 * covers the bytes before it, which must stay as they are.
 */
export function editComments(documentId: string, label: string, change: (doc: PDFDocument) => unknown) {
  return editDocument(documentId, label, change, { append: true });
}

/** How a comment that was just added is found again. */
export type WrittenComment = Pick<CommentItem, 'id' | 'page'>;

/**
 * Leaves the generation out, which holds for objects just made, as theirs is 0: object 12 becomes
 * "12R", the same as `annotationId` gives. It would not find an object of another generation.
 */
const writtenComment = (page: number, { objectNumber }: PDFRef): WrittenComment => ({ id: `${objectNumber}R`, page });

/** Nothing when it failed or the person declined. */
async function addComments(
  documentId: string,
  label: string,
  add: (doc: PDFDocument) => Promise<(readonly [page: number, added: PDFRef])[]>,
): Promise<WrittenComment[] | undefined> {
  let written: WrittenComment[] = [];
  const isDone = await editComments(documentId, label, async (doc) => {
    // Assigned from inside the edit, where the references come to exist. They count only once the
    // edit has succeeded, which is why the return value asks `isDone` first.
    written = (await add(doc)).map((added) => writtenComment(...added));
  });
  return isDone && written;
}

/** In the kind's usual look, as far as `style` names no other. */
export function markText(
  documentId: string,
  parts: readonly PageQuads[],
  kind: MarkupSubtype,
  style: Partial<AnnotationStyle>,
) {
  const { color, label, opacity } = MARKUP_PRESETS[kind];
  // `style` comes last, so each key it has wins, even one that is set to undefined: `opacity:
  // undefined` would switch off the preset's 0.5.
  const written = { color: hexToRgb(color), opacity, author: currentAuthor(), ...style };
  return addComments(documentId, style.contents ? 'Kommentieren' : label, async (doc) => {
    // Looked up when the edit runs, not when it was asked for. If the document is no longer in the
    // store, the parts are used as they came.
    const record = getDocument(documentId);
    const whole = record ? await onLetters(record.proxy, parts) : parts;
    // Pages are 1-based here and in the result, while the builders count from 0: page 1 is written
    // at index 0 and reported as 1.
    return whole.map(({ page, quads }) => [page, addTextMarkupAnnotation(doc, page - 1, quads, kind, written)]);
  });
}

export function addComment(documentId: string, pageNumber: number, point: Point, text: string) {
  const style = { color: hexToRgb(MARKUP_PRESETS.Highlight.color), author: currentAuthor(), contents: text };
  return addComments(documentId, 'Kommentar hinzufügen', async (doc) => [
    [pageNumber, addStickyNote(doc, pageNumber - 1, point, style)],
  ]);
}

/**
 * `change` gives false or null when the comment is gone, or is stored so that no id addresses it. `withIt` gives it and all
 * that changes along with it.
 */
export function changeComment(
  documentId: string,
  label: string,
  changed: readonly WrittenComment[],
  change: (doc: PDFDocument) => unknown,
  withIt = (_doc: PDFDocument, _pageIndex: number, annot: PDFDict) => [annot],
) {
  // Locks are asked about before anything changes, because `withIt` follows the links between
  // comments, which a deletion would have taken away. A comment that can't be found is passed over
  // here and left for `change` to report.
  return editComments(documentId, label, async (doc) => {
    for (const { page, id } of changed) {
      const annot = getAnnotationDict(doc, page - 1, id);
      if (annot) await confirmLockedChange(documentId, page - 1, withIt(doc, page - 1, annot));
    }
    // Any falsy result counts as a failure, so a `change` that returns nothing would be reported
    // as a missing comment even after it worked.
    if (!(await change(doc))) throw new Error('Der Kommentar ist nicht mehr da oder lässt sich nicht ändern.');
  });
}

export async function replyToComment(documentId: string, { page, id }: CommentItem, text: string) {
  let reply: PDFRef | null = null;
  // The list is empty because an answer alters no existing comment, so there is no lock to ask
  // about. The new reference doubles as the sign of success: null, when the parent can't be
  // answered, makes `changeComment` throw.
  const isDone = await changeComment(documentId, 'Antworten', [], (doc) => {
    reply = addReply(doc, page - 1, id, { color: [0.5, 0.5, 0.5], contents: text, author: currentAuthor() });
    return reply;
  });
  return isDone && reply ? writtenComment(page, reply) : undefined;
}

export function rewriteComments(
  documentId: string,
  comments: readonly WrittenComment[],
  text: string,
  label = 'Kommentar bearbeiten',
) {
  const rewrite = async (doc: PDFDocument) => {
    // The first comment that can't be changed ends the loop, and the false makes `changeComment`
    // throw, so a partial change isn't reported as done.
    for (const { page, id } of comments) if (!(await setAnnotationContents(doc, page - 1, id, text))) return false;
    return true;
  };
  // The whole edit has to run inside the callback, since the notice depends on comparing the
  // document's bytes from before and after it.
  return tellingOfEarlierWordings(documentId, () =>
    changeComment(documentId, label, comments, rewrite, (_doc, _page, annot) => wordedTogether(annot)),
  );
}

/** With its answers. */
export function removeComment(documentId: string, label: string, comment: WrittenComment) {
  const { id, page } = comment;
  // `threadOf` brings in the answers, so that their locks are asked about as well: they go
  // together with the comment.
  return tellingOfEarlierWordings(documentId, () =>
    changeComment(documentId, label, [comment], (doc) => deleteAnnotation(doc, page - 1, id), threadOf),
  );
}

const deleteWritten = lastingEdit('deletedComment', (documentId, comment: WrittenComment) =>
  removeComment(documentId, 'Kommentar löschen', comment),
);

/**
 * Passes on just the page and the id, which suffice to find the comment again, instead of the
 * whole item with its replies.
 */
export const deleteComment = (documentId: string, { page, id }: CommentItem) => deleteWritten(documentId, { page, id });
