/** What the form fields of a document hold. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { chosenValues, fieldValueText, isChoiceOfBoxes } from '../fields/field-value.ts';
import { allFields, type FormField } from '../fields/form-fields.ts';
import type { FormValue, FormValues } from './form-values.ts';

/** Nothing for buttons and signatures. A choice of boxes gives the name of the chosen one, as a group of options does. */
function fieldValue(doc: PDFDocument, field: FormField): FormValue | undefined {
  const { type } = field;
  if (type === 'combo' || type === 'list') return chosenValues(doc, field);
  const text = fieldValueText(doc, field);
  if (type === 'text') return text;
  if (type === 'checkbox' && !isChoiceOfBoxes(field)) return text !== 'Off';
  if (type === 'checkbox' || type === 'radio') return text === 'Off' ? '' : text;
  return undefined;
}

/** Reads what is stored; load `currentBytes` to have what the person has typed since. */
export function collectFieldValues(doc: PDFDocument): FormValues {
  const values: FormValues = new Map();
  for (const field of allFields(doc)) {
    const value = fieldValue(doc, field);
    if (value !== undefined && !values.has(field.name)) values.set(field.name, value);
  }
  return values;
}
