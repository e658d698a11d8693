/** The fonts of a page by the names its content uses. */

import { PDFDict, type PDFDocument, PDFName, type PDFPage } from '@cantoo/pdf-lib';
import { type FontInfo, nameText, readSimpleFont, readType0Font } from './font-info.ts';

/** Gives null for a name the page doesn't have. Every call reads the font again: keep what you use often. */
export function pageFontResolver(
  document: PDFDocument,
  page: PDFPage,
  resources: PDFDict | undefined = page.node.Resources(),
): (name: string) => FontInfo | null {
  const fonts = resources?.lookup(PDFName.Font);
  return (name) => {
    const font = fonts instanceof PDFDict ? fonts.lookup(PDFName.of(name)) : undefined;
    if (!(font instanceof PDFDict)) return null;
    const composite = nameText(font.lookup(PDFName.of('Subtype'))) === 'Type0';
    return composite ? readType0Font(document, font) : readSimpleFont(document, font);
  };
}
