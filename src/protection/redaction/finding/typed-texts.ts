/** What people have typed onto a page, noted or stamped on it or can choose there; the page's own text doesn't have it. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { annotationId, listPageAnnotations } from '../../../annotations/builders/find-annotation.ts';
import type { Quad } from '../../../pdf/geometry/quad.ts';
import { dictAt, entryAt, hasName } from '../../../pdf/objects/dict-entries.ts';
import { fieldParents } from '../../sanitising/erase-annotations.ts';
import { annotRect, coreOf } from '../redaction-marks.ts';
import { visibleText, wholeText } from './annotation-text.ts';
import { closeLetterSpacing } from './letter-spacing.ts';

export interface TypedText {
  id: string;
  text: string;
  /** Within the field or annotation: marking it removes all of it. */
  quad: Quad;
}

export function typedTexts(doc: PDFDocument, pageIndex: number): TypedText[] {
  let parents: ReturnType<typeof fieldParents> | undefined;
  const parentOf = (dict: PDFDict) => {
    const named = dictAt(dict, 'Parent');
    // Only a field with a name may stand by itself. All others are looked up in the form, which takes a while.
    if (named || entryAt(dict, 'T')) return named;
    parents ??= fieldParents(doc);
    return parents.get(dict);
  };
  return listPageAnnotations(doc, pageIndex).flatMap(({ dict, ref }, index) => {
    // Marking a note's symbol removes its text, and nothing of the page.
    const textOf = hasName(dict, 'Subtype', 'Text') ? wholeText : visibleText;
    const text = closeLetterSpacing(textOf(doc, dict, parentOf));
    const rect = annotRect(dict);
    // Some files have annotations without a place.
    if (!text.trim() || !rect || hasName(dict, 'Subtype', 'Redact')) return [];
    // Text begins right at the sides, but not at the top or bottom.
    const [left, y1, right, y2] = coreOf(rect);
    const [x1, x2] = [Math.min(left, rect[0]), Math.max(right, rect[2])];
    return { id: ref ? annotationId(ref) : `direct${index}`, text, quad: [x1, y2, x2, y2, x1, y1, x2, y1] };
  });
}
