/** Undoable steps that add or change comments. They are appended to a signed document, whose signatures stay valid. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { hexToRgb } from '../../pdf/geometry/colors.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { currentAuthor } from '../../workspace/settings/settings.ts';
import { addReply, addStickyNote, addTextMarkupAnnotation, type MarkupSubtype } from '../builders/add-annotations.ts';
import type { AnnotationStyle } from '../builders/annotation-fields.ts';
import { deleteAnnotation, setAnnotationContents } from '../builders/change-annotation.ts';
import type { CommentItem } from './comment-item.ts';

const MARKUP_PRESETS: Record<MarkupSubtype, { color: string; label: string; opacity?: number }> = {
  Highlight: { color: '#FFE14D', label: 'Hervorheben', opacity: 0.5 },
  Underline: { color: '#3155E7', label: 'Unterstreichen' },
  StrikeOut: { color: '#B8243C', label: 'Durchstreichen' },
};

export function editComments(documentId: string, label: string, change: (doc: PDFDocument) => unknown) {
  return editDocument(documentId, label, change, { append: true });
}

/** In the kind's usual look, as far as `style` names no other. */
export function markText(
  documentId: string,
  parts: readonly PageQuads[],
  kind: MarkupSubtype,
  style: Partial<AnnotationStyle>,
) {
  const { color, label, opacity } = MARKUP_PRESETS[kind];
  const written = { color: hexToRgb(color), opacity, author: currentAuthor(), ...style };
  return editComments(documentId, style.contents ? 'Kommentieren' : label, (doc) => {
    for (const { page, quads } of parts) addTextMarkupAnnotation(doc, page - 1, quads, kind, written);
  });
}

export function addMarkup(documentId: string, parts: readonly PageQuads[], kind: MarkupSubtype, comment?: string) {
  return markText(documentId, parts, kind, { contents: comment });
}

export function addComment(documentId: string, pageNumber: number, point: Point, text: string) {
  const style = { color: hexToRgb(MARKUP_PRESETS.Highlight.color), author: currentAuthor(), contents: text };
  return editComments(documentId, 'Kommentar hinzufügen', (doc) => addStickyNote(doc, pageNumber - 1, point, style));
}

/** `change` gives false or null when the comment is gone, or is stored so that no id addresses it. */
export function changeComment(documentId: string, label: string, change: (doc: PDFDocument) => unknown) {
  return editComments(documentId, label, async (doc) => {
    if (!(await change(doc))) throw new Error('Der Kommentar ist nicht mehr da oder lässt sich nicht ändern.');
  });
}

export function replyToComment(documentId: string, { page, id }: CommentItem, text: string) {
  return changeComment(documentId, 'Antworten', (doc) =>
    addReply(doc, page - 1, id, { color: [0.5, 0.5, 0.5], contents: text, author: currentAuthor() }),
  );
}

export function rewriteComment(documentId: string, { page, id }: CommentItem, text: string) {
  return changeComment(documentId, 'Kommentar bearbeiten', (doc) => setAnnotationContents(doc, page - 1, id, text));
}

export function deleteComment(documentId: string, { page, id }: CommentItem) {
  return changeComment(documentId, 'Kommentar löschen', (doc) => deleteAnnotation(doc, page - 1, id));
}
