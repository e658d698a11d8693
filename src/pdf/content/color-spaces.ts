/** What the colour values mean that a page sets in a colour space of its own resources. */

import { PDFArray, PDFDict, type PDFDocument, PDFName, type PDFPage } from '@cantoo/pdf-lib';

/** `tint`: one value from none to full ink. `other`: only a renderer can tell. Everything else goes by its values. */
export type ColorMeaning = 'tint' | 'other' | undefined;

const MEANINGS: Record<string, ColorMeaning> = {
  '/Separation': 'tint',
  '/DeviceN': 'other',
  '/Indexed': 'other',
  '/I': 'other',
  '/Lab': 'other',
  '/Pattern': 'other',
};

export function pageColorMeanings(document: PDFDocument, page: PDFPage): (space: string) => ColorMeaning {
  const spaces = document.context.lookup(page.node.Resources()?.get(PDFName.of('ColorSpace')));
  return (name) => {
    const space = spaces instanceof PDFDict ? spaces.lookup(PDFName.of(name)) : undefined;
    const family = space instanceof PDFArray && space.size() > 0 ? space.lookup(0) : space;
    return family instanceof PDFName ? MEANINGS[family.asString()] : undefined;
  };
}
