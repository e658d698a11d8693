/** Marks under selected text that hold no comment. */

import { onLetters } from '../../../viewer/selection/letter-quads.ts';
import type { PageQuads } from '../../../viewer/selection/selection-quads.ts';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { lastingEdit } from '../../../workspace/documents/lasting-edit.ts';
import type { MarkupSubtype } from '../../builders/add-annotations.ts';
import type { AnnotationStyle } from '../../builders/annotation-fields.ts';
import { markText } from '../comment-commands.ts';

interface TextMark {
  parts: readonly PageQuads[];
  kind: MarkupSubtype;
  style: Partial<AnnotationStyle>;
}

/** Measuring is part of the edit, so that saving waits for it. After a crash the selection is gone, and `parts` have to do. */
const writeMark = lastingEdit(
  'markedText',
  (documentId, { parts, kind, style }: TextMark, measured?: Promise<readonly PageQuads[]>) =>
    markText(documentId, measured ?? parts, kind, style),
);

/** In the kind's usual look, as far as `style` names no other. */
export function markSelectedText(
  documentId: string,
  parts: readonly PageQuads[],
  kind: MarkupSubtype,
  style: Partial<AnnotationStyle> = {},
) {
  const record = getDocument(documentId);
  // The selection's own nodes go with their page.
  const plain = parts.map(({ page, quads }) => ({ page, quads }));
  return writeMark(documentId, { parts: plain, kind, style }, record && onLetters(record.proxy, parts));
}
