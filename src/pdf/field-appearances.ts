/** Draws form fields anew whose value changed, in a font that has every letter people here write. */

import { PDFBool, type PDFDocument, type PDFField, type PDFFont, PDFName, PDFTextField } from '@cantoo/pdf-lib';
import { embedAppFont } from './fonts/app-font.ts';
import { canEncode } from './fonts/standard-fonts.ts';
import { isFieldChanged, openedForm } from './library/private-members.ts';

/** False when the field can't be drawn, or only with empty boxes for some of its letters. */
function drawField(field: PDFField, font: PDFFont): boolean {
  try {
    const text = field instanceof PDFTextField ? field.getText() : '';
    if (!canEncode(font, text?.replace(/\s/g, ' ') ?? '')) return false;
    field.defaultUpdateAppearances(font);
    return true;
  } catch {
    return false;
  }
}

/** `onlyChanged` leaves fields alone that never had an appearance. */
export async function drawChangedFields(doc: PDFDocument, { onlyChanged = false } = {}): Promise<void> {
  const form = openedForm(doc);
  if (!form) return;
  const fields = form
    .getFields()
    .filter((field) => (onlyChanged ? isFieldChanged(field) : field.needsAppearancesUpdate()));
  if (fields.length === 0) return;
  const font = await embedAppFont(doc);
  for (const field of fields) {
    if (drawField(field, font)) continue;
    // The old look would show the old value. Without one, readers draw the field themselves, with fonts of their own.
    for (const widget of field.acroField.getWidgets()) widget.dict.delete(PDFName.of('AP'));
    form.acroForm.dict.set(PDFName.of('NeedAppearances'), PDFBool.True);
  }
}
