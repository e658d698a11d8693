/**
 * The rendering engine writes a typed value without an appearance when the field's font lacks one of its letters, and
 * asks readers to draw it. They then use that very font, and "Łódź" shows as "ód".
 */

import { PDFBool, type PDFDocument } from '@cantoo/pdf-lib';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { appendToPdf } from '../../pdf/incremental-save.ts';
import { dictAt, flagAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { PdfError } from '../../pdf/pdf-error.ts';
import { drawFields } from './draw-field.ts';
import { fieldValueText } from './field-value.ts';
import { acroFormOf, allFields, type FormField } from './form-fields.ts';

/** `isStale`: the file left all drawing to readers before, so the appearances that it has may show other values. */
async function drawValues(doc: PDFDocument, isStale: boolean): Promise<void> {
  const holdsText = (field: FormField) =>
    ['text', 'combo', 'list'].includes(field.type) && fieldValueText(doc, field) !== '';
  const fields = allFields(doc).filter((field) => {
    const isMissing = field.widgets.some((widget) => !dictAt(widget, 'AP'));
    return holdsText(field) ? isMissing || isStale : isMissing && isStale;
  });
  // Drawing sets it again where our typeface lacks a letter too.
  acroFormOf(doc)?.set(pdfName('NeedAppearances'), PDFBool.False);
  await drawFields(doc, fields);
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
