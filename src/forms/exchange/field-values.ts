/** What the form fields of a document hold. */

import {
  PDFCheckBox,
  type PDFDocument,
  PDFDropdown,
  type PDFField,
  PDFName,
  PDFOptionList,
  PDFRadioGroup,
  PDFTextField,
} from '@cantoo/pdf-lib';
import { decodeStreamBytes } from '../../pdf/content/page-content.ts';
import type { FormValue, FormValues } from './form-values.ts';
import { decodeTextBytes } from './text-bytes.ts';

function textOf(field: PDFTextField): string {
  const { acroField, doc } = field;
  // Long texts may be stored as streams.
  const bytes = decodeStreamBytes(doc, acroField.V());
  return bytes ? decodeTextBytes(bytes) : (acroField.getValue()?.decodeText() ?? '');
}

/**
 * Some forms let people choose between boxes of one name ("Ja", "Nein"). The library looks at the first box only; here
 * such a field gives the name of the chosen one, "" for none.
 */
function tickOf({ acroField }: PDFCheckBox): boolean | string {
  const choices = new Set(acroField.getWidgets().flatMap((widget) => widget.getOnValue() ?? []));
  const chosen = acroField.getValue();
  if (choices.size < 2) return chosen !== PDFName.of('Off') && (choices.size === 0 || choices.has(chosen));
  if (!choices.has(chosen)) return '';
  const names = acroField.getExportValues();
  const place = acroField.getWidgets().findIndex((widget) => widget.getOnValue() === chosen);
  return (names?.[place] ?? chosen).decodeText();
}

/** Nothing for buttons and signatures. */
function fieldValue(field: PDFField): FormValue | undefined {
  if (field instanceof PDFTextField) return textOf(field);
  if (field instanceof PDFCheckBox) return tickOf(field);
  if (field instanceof PDFDropdown || field instanceof PDFOptionList) return field.getSelected();
  if (field instanceof PDFRadioGroup) return field.getSelected() ?? '';
  return undefined;
}

/** Reads what is stored; load `currentBytes` to have what the person has typed since. */
export function collectFieldValues(doc: PDFDocument): FormValues {
  const values: FormValues = new Map();
  // Asking for the form would add one to a document without.
  if (!doc.catalog.getAcroForm()) return values;
  for (const field of doc.getForm().getFields()) {
    const value = fieldValue(field);
    if (value !== undefined) values.set(field.getName(), value);
  }
  return values;
}
