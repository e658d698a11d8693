/*
 * Writes a centred page number on every page with pdf-lib alone. Size and margin come from the
 * shared footer, but its text is spelled out here.
 */
import fontkit from '@cantoo/fontkit';
import { ParseSpeeds, PDFDocument } from '@cantoo/pdf-lib';
import fontUrl from '@expo-google-fonts/manrope/400Regular/Manrope_400Regular.ttf?url';
import { bigDocument } from '../big-document/document.ts';
import { FOOTER } from './footer.ts';

export async function prepare() {
  const bytes = await bigDocument();
  const fontFile = await (await fetch(fontUrl)).arrayBuffer();
  const { size, margin } = FOOTER;
  return async () => {
    const doc = await PDFDocument.load(bytes, { parseSpeed: ParseSpeeds.Fastest, updateMetadata: false });
    doc.registerFontkit(fontkit);
    // A subset embeds just the glyphs that the footers use.
    const font = await doc.embedFont(fontFile, { subset: true });
    const pages = doc.getPages();
    pages.forEach((page, index) => {
      const text = `Seite ${index + 1} von ${pages.length}`;
      // Half of the free width goes to the left: a text 85 wide on a page 595 wide starts at 255.
      page.drawText(text, { font, size, x: (page.getWidth() - font.widthOfTextAtSize(text, size)) / 2, y: margin });
    });
    return doc.save({ objectsPerTick: ParseSpeeds.Fastest });
  };
}
