/** Marks under selected text that hold no comment. */

import type { PageQuads } from '../../../viewer/selection/selection-quads.ts';
import { lastingEdit } from '../../../workspace/documents/lasting-edit.ts';
import type { MarkupSubtype } from '../../builders/add-annotations.ts';
import type { AnnotationStyle } from '../../builders/annotation-fields.ts';
import { markText } from '../comment-commands.ts';

interface TextMark {
  parts: readonly PageQuads[];
  kind: MarkupSubtype;
  style: Partial<AnnotationStyle>;
}

const writeMark = lastingEdit('markedText', (documentId, { parts, kind, style }: TextMark) =>
  markText(documentId, parts, kind, style),
);

/** In the kind's usual look, as far as `style` names no other. */
export function markSelectedText(
  documentId: string,
  parts: readonly PageQuads[],
  kind: MarkupSubtype,
  style: Partial<AnnotationStyle> = {},
) {
  return writeMark(documentId, { parts, kind, style });
}
