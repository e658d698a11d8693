import { ParseSpeeds, PDFDocument } from '@cantoo/pdf-lib';
import { longDocument } from '../first-page/document.ts';
import { prepare as prepareReading } from '../search-text/bare.ts';

export async function prepare() {
  const bytes = await longDocument();
  const readText = await prepareReading();
  return async () => {
    const doc = await PDFDocument.load(bytes, { parseSpeed: ParseSpeeds.Fastest, updateMetadata: false });
    await readText();
    return doc.save({ objectsPerTick: ParseSpeeds.Fastest });
  };
}
