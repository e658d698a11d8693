/** Draws form fields anew whose value changed, in a font that has every letter people here write. */

import { PDFBool, type PDFDocument, type PDFField, type PDFForm, PDFName } from '@cantoo/pdf-lib';
import { embedAppFont } from './fonts/app-font.ts';

interface DrawableField extends PDFField {
  needsAppearancesUpdate(): boolean;
}

/** The form, when this session has looked at it; else no field can have changed. */
function openedForm(doc: PDFDocument): PDFForm | undefined {
  return (doc as unknown as { formCache: { getValue(): PDFForm | undefined } }).formCache.getValue();
}

/** `onlyChanged` leaves fields alone that never had an appearance. */
export async function drawChangedFields(doc: PDFDocument, { onlyChanged = false } = {}): Promise<void> {
  const form = openedForm(doc);
  const fields = (form?.getFields() ?? []) as DrawableField[];
  const open = fields.filter((field) =>
    onlyChanged ? (field as unknown as { isDirty(): boolean }).isDirty() : field.needsAppearancesUpdate(),
  );
  if (!form || open.length === 0) return;
  const font = await embedAppFont(doc);
  for (const field of open) {
    try {
      field.defaultUpdateAppearances(font);
    } catch {
      // A field the library can't draw must not stop the document from being saved: readers draw it themselves.
      form.acroForm.dict.set(PDFName.of('NeedAppearances'), PDFBool.True);
    }
  }
}
