/** The entries that every new annotation has, and its way onto a page. */

import type { PDFDict, PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { randomUuid } from '../../formats/uuid.ts';
import { ANNOT_FLAGS } from '../../pdf/annotations/annotation-look.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { pdfDate, pdfText } from '../../pdf/pdf-strings.ts';
import type { AnnotationEntries } from '../appearances/annotation-entries.ts';
import { annotsToChange } from './find-annotation.ts';

/**
 * An empty author, contents or subject counts as none: `annotationFields` then leaves the entry
 * undefined.
 */
export interface AnnotationStyle {
  color: Rgb;
  author?: string;
  contents?: string;
  subject?: string;
  /** 0 to 1; written only below 1. */
  opacity?: number;
}

/**
 * The order of the spread decides who wins. `extra` may replace the defaults above it, as a sticky
 * note does with `F`, but not `T`, `Contents`, `Subj` or `CA`, which come from the style even when
 * they are undefined.
 */
export function annotationFields(
  subtype: string,
  rect: readonly number[],
  { color, author, contents, subject, opacity = 1 }: AnnotationStyle,
  extra: AnnotationEntries = {},
): AnnotationEntries {
  // Taken once, so that a new annotation has the same time for its creation and its last change.
  const now = pdfDate();
  return {
    Subtype: subtype,
    Rect: [...rect],
    C: color,
    F: ANNOT_FLAGS.print,
    M: now,
    CreationDate: now,
    NM: pdfText(randomUuid()),
    ...extra,
    T: author ? pdfText(author) : undefined,
    Contents: contents ? pdfText(contents) : undefined,
    Subj: subject ? pdfText(subject) : undefined,
    CA: opacity < 1 ? opacity : undefined,
  };
}

/** Makes a finished dictionary the last annotation of the page. */
export function appendAnnotation(doc: PDFDocument, pageIndex: number, annot: PDFDict): PDFRef {
  const ref = doc.context.register(annot);
  annot.set(pdfName('P'), doc.getPage(pageIndex).ref);
  // The list comes from `annotsToChange` because pages may share one, and a push into a shared
  // list would show the annotation on each of them.
  annotsToChange(doc, pageIndex).push(ref);
  return ref;
}

/** `draw` gives it its appearance. */
export function addAnnotation(
  doc: PDFDocument,
  pageIndex: number,
  entries: AnnotationEntries,
  draw?: (doc: PDFDocument, annot: PDFDict) => void,
): PDFRef {
  const annot = doc.context.obj({ Type: 'Annot', ...entries });
  // Drawn before it is registered, so `draw` can't rely on `P` or on a reference to the
  // annotation.
  draw?.(doc, annot);
  return appendAnnotation(doc, pageIndex, annot);
}
