/*
 * Loads, retitles and saves the big document with the library alone. Building it stays outside the
 * returned function.
 */
import { ParseSpeeds, PDFDocument } from '@cantoo/pdf-lib';
import { bigDocument } from './document.ts';

export async function prepare() {
  const bytes = await bigDocument();
  return async () => {
    const doc = await PDFDocument.load(bytes, { parseSpeed: ParseSpeeds.Fastest, updateMetadata: false });
    doc.setTitle('Bench');
    return doc.save({ objectsPerTick: ParseSpeeds.Fastest });
  };
}
