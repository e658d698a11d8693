/*
 * Loads the form with the library alone and reads each field's name, its required flag and the
 * rectangle of its first widget.
 */
import { ParseSpeeds, PDFDocument } from '@cantoo/pdf-lib';
import { bigForm } from './document.ts';

export async function prepare() {
  const bytes = await bigForm();
  return async () => {
    const doc = await PDFDocument.load(bytes, { parseSpeed: ParseSpeeds.Fastest, updateMetadata: false });
    return doc
      .getForm()
      .getFields()
      .map((field) => [field.getName(), field.isRequired(), field.acroField.getWidgets()[0].getRectangle()]);
  };
}
