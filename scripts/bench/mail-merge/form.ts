/** The form and the table that both sides merge. */

import { PDFDocument } from '@cantoo/pdf-lib';

export const NAMES = ['Name', 'Strasse', 'Ort', 'Nummer'];
/**
 * The columns follow the order of NAMES: row 3 is "Name 3", "Strasse 3", "Ort 3", "Nummer 3".
 */
export const ROWS = Array.from({ length: 500 }, (_, row) => NAMES.map((name) => `${name} ${row}`));

export async function letterForm(): Promise<Uint8Array> {
  const doc = await PDFDocument.create();
  const page = doc.addPage();
  // The fields stand at 700, 640, 580 and 520, from top to bottom.
  for (const [row, name] of NAMES.entries())
    doc
      .getForm()
      .createTextField(name)
      .addToPage(page, { y: 700 - 60 * row });
  return doc.save();
}
