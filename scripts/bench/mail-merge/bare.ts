/*
 * Fills the form once for each row with pdf-lib alone and packs the results into one ZIP. Form and
 * font are fetched beforehand.
 */
import fontkit from '@cantoo/fontkit';
import { ParseSpeeds, PDFDocument } from '@cantoo/pdf-lib';
import fontUrl from '@expo-google-fonts/manrope/400Regular/Manrope_400Regular.ttf?url';
import { zipSync } from 'fflate';
import { letterForm, NAMES, ROWS } from './form.ts';

export async function prepare() {
  const bytes = await letterForm();
  const fontFile = await (await fetch(fontUrl)).arrayBuffer();
  const font = fontkit.create(new Uint8Array(fontFile));
  return async () => {
    const files: Record<string, Uint8Array> = {};
    for (const row of ROWS) {
      const doc = await PDFDocument.load(bytes, { parseSpeed: ParseSpeeds.Fastest, updateMetadata: false });
      // Hands out the font parsed in prepare, so that 500 documents don't parse the same file 500
      // times.
      doc.registerFontkit({ create: () => font });
      const form = doc.getForm();
      for (const [column, name] of NAMES.entries()) form.getTextField(name).setText(row[column]);
      // Draws the fields with the embedded font. Saving is therefore told not to draw them again.
      form.updateFieldAppearances(await doc.embedFont(fontFile, { subset: true }));
      // The first column differs in every row, so no file replaces another.
      files[`${row[0]}.pdf`] = await doc.save({ objectsPerTick: ParseSpeeds.Fastest, updateFieldAppearances: false });
    }
    return zipSync(files, { level: 0 });
  };
}
