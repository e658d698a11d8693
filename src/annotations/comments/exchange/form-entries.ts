/** Returned copies may also bring entries in form fields, which the comments are read without. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { collectFieldValues } from '../../../forms/exchange/field-values.ts';
import { type FormValues, formValueText } from '../../../forms/exchange/form-values.ts';

/** What to say of each field whose entry is only in the copy. Files in XFDF give ticks as texts. */
export function entriesLeftOut(doc: PDFDocument, returned: FormValues): string[] {
  const own = collectFieldValues(doc);
  return [...returned].flatMap(([name, value]) => {
    const isFilled = value !== false && !['', 'Off'].includes(formValueText(value));
    const isKnown = own.get(name) === true || formValueText(own.get(name)) === formValueText(value);
    return isFilled && own.has(name) && !isKnown ? 'Einträge in Formularfeldern' : [];
  });
}
