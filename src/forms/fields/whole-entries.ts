/** Fields on paper say what the person has read on the page. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { shownState } from '../../pdf/annotations/annotation-look.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { appendToPdf } from '../../pdf/incremental-save.ts';
import { flagAt } from '../../pdf/objects/dict-entries.ts';
import { drawWidget } from './draw-field.ts';
import { fieldValueText, onNameOf } from './field-value.ts';
import { acroFormOf, allFields, type FormField } from './form-fields.ts';
import { hasRareLetters, lacksLetters } from './missing-letters.ts';
import { drawForReaders, isPresetGarbled, lacksState, storeShownStates } from './typed-appearances.ts';

const incomplete = (doc: PDFDocument) =>
  allFields(doc).flatMap((field) =>
    field.widgets.flatMap((widget) => (lacksLetters(doc, field, widget) ? { field, widget } : [])),
  );

/** Whoever prints a form that leaves the drawing to readers draws the entries anew, in the standard fonts. */
const isPrintedWrongly = (doc: PDFDocument, field: FormField) =>
  hasRareLetters(fieldValueText(doc, field)) ||
  isPresetGarbled(field) ||
  field.widgets.some((widget) => lacksState(widget) && shownState(widget) === onNameOf(widget));

/** The same bytes when nothing is missing in them. */
export async function withWholeEntries(bytes: Uint8Array): Promise<Uint8Array> {
  const form = await pdfDocumentCache(bytes);
  if (flagAt(acroFormOf(form), 'NeedAppearances')) {
    const isWhole = !allFields(form).some((field) => isPrintedWrongly(form, field));
    return isWhole ? bytes : appendToPdf(bytes, drawForReaders);
  }
  if (incomplete(form).length === 0 && !allFields(form).some(({ widgets }) => widgets.some(lacksState))) return bytes;
  return appendToPdf(bytes, async (doc) => {
    for (const { field, widget } of incomplete(doc)) await drawWidget(doc, field, widget);
    storeShownStates(doc);
  });
}
