/**
 * The rendering engine writes a typed value without an appearance when the field's font lacks one of its letters, and
 * asks readers to draw it. They then use that very font, and "Łódź" shows as "ód".
 */

import {
  PDFBool,
  type PDFDocument,
  PDFDropdown,
  type PDFField,
  PDFName,
  PDFOptionList,
  PDFTextField,
} from '@cantoo/pdf-lib';
import { pdfDocumentCache } from './document-cache.ts';
import { drawField } from './field-appearances.ts';
import { embedAppFont } from './fonts/app-font.ts';
import { appendToPdf } from './incremental-save.ts';
import { dictAt, flagAt } from './objects/dict-entries.ts';
import { PdfError } from './pdf-error.ts';

const DA = PDFName.of('DA');

const hasValue = (field: PDFField) =>
  field instanceof PDFTextField
    ? field.acroField.getValue() !== undefined
    : (field instanceof PDFDropdown || field instanceof PDFOptionList) && field.getSelected().length > 0;

/** `isStale`: the file left all drawing to readers before, so the appearances that it has may show other values. */
async function drawValues(doc: PDFDocument, isStale: boolean): Promise<void> {
  const form = doc.getForm();
  const font = await embedAppFont(doc);
  let isComplete = true;
  for (const field of form.getFields()) {
    const widgets = field.acroField.getWidgets();
    const isMissing = widgets.some((widget) => !widget.AP());
    if (!(isMissing && (isStale || hasValue(field))) && !(isStale && hasValue(field))) continue;
    // Drawing names our font there, which the form's resources don't have: the next program to fill it needs the old one.
    const looks = [field.acroField, ...widgets].map(({ dict }) => [dict, dict.get(DA)] as const);
    if (!drawField(field, font) && hasValue(field)) isComplete = false;
    for (const [dict, look] of looks) look ? dict.set(DA, look) : dict.delete(DA);
  }
  if (isComplete) form.acroForm.dict.set(PDFName.of('NeedAppearances'), PDFBool.False);
}

/** `written` is `original` with the input appended; so is the result. A file that takes no more stays as it is. */
export async function withTypedAppearances(
  original: Uint8Array,
  written: Uint8Array,
  password?: string,
): Promise<Uint8Array> {
  try {
    const { catalog } = await pdfDocumentCache(original, password);
    const isStale = flagAt(dictAt(catalog, 'AcroForm'), 'NeedAppearances') ?? false;
    return await appendToPdf(written, (doc) => drawValues(doc, isStale), password);
  } catch (error) {
    // The value itself is in the file; failing to draw it must not keep it from being saved.
    if (!(error instanceof PdfError)) console.warn(error);
    return written;
  }
}
