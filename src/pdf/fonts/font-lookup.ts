/** The fonts of a page by the names its content uses. */

import { PDFDict, type PDFDocument, type PDFPage } from '@cantoo/pdf-lib';
import { dictAt, entryAt, hasName } from '../objects/dict-entries.ts';
import { type FontInfo, readSimpleFont, readType0Font } from './font-info.ts';

/** Gives null for a name the page doesn't have. Every call reads the font again: keep what you use often. */
export function pageFontResolver(
  document: PDFDocument,
  page: PDFPage,
  resources: PDFDict | undefined = page.node.Resources(),
): (name: string) => FontInfo | null {
  const fonts = dictAt(resources, 'Font');
  return (name) => {
    const font = entryAt(fonts, name);
    if (!(font instanceof PDFDict)) return null;
    const composite = hasName(font, 'Subtype', 'Type0');
    return composite ? readType0Font(document, font) : readSimpleFont(document, font);
  };
}
