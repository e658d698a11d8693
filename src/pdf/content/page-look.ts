/** What a page's resources say about the colours and graphics states that its content only names. */

import { PDFArray, PDFDict, type PDFDocument, PDFName, PDFNumber, type PDFObject, type PDFPage } from '@cantoo/pdf-lib';

/** `tint`: one value from none to full ink. `other`: only a renderer can tell. Everything else goes by its values. */
export type ColorMeaning = 'tint' | 'other' | undefined;

export interface PageLook {
  colorMeaning(space: string): ColorMeaning;
  /** Whether the state means the same wherever it is set again, like transparency; a mask lies where it was set. */
  isPortableState(name: string): boolean;
  /** The opacity that a graphics state sets for filling; `undefined` when it sets none. */
  fillAlpha(name: string): number | undefined;
  /** Whether what lies beneath shows through in another colour, as under a marker. */
  isBlended(name: string): boolean;
}

/** For content without resources. */
export const UNKNOWN_LOOK: PageLook = {
  colorMeaning: () => undefined,
  isPortableState: () => false,
  fillAlpha: () => undefined,
  isBlended: () => false,
};

const MEANINGS: Record<string, ColorMeaning> = {
  '/Separation': 'tint',
  '/DeviceN': 'other',
  '/Indexed': 'other',
  '/I': 'other',
  '/Lab': 'other',
  '/Pattern': 'other',
};

export function readPageLook(document: PDFDocument, page: PDFPage): PageLook {
  const resources = page.node.Resources();
  const find = (kind: string, name: string): PDFObject | undefined => {
    const group = document.context.lookup(resources?.get(PDFName.of(kind)));
    return group instanceof PDFDict ? group.lookup(PDFName.of(name)) : undefined;
  };
  return {
    colorMeaning: (name) => {
      const space = find('ColorSpace', name);
      const family = space instanceof PDFArray && space.size() > 0 ? space.lookup(0) : space;
      return family instanceof PDFName ? MEANINGS[family.asString()] : undefined;
    },
    isPortableState: (name) => {
      const state = find('ExtGState', name);
      return state instanceof PDFDict && !(state.lookup(PDFName.of('SMask')) instanceof PDFDict);
    },
    fillAlpha: (name) => {
      const state = find('ExtGState', name);
      const alpha = state instanceof PDFDict ? state.lookup(PDFName.of('ca')) : undefined;
      return alpha instanceof PDFNumber ? alpha.asNumber() : undefined;
    },
    isBlended: (name) => {
      const state = find('ExtGState', name);
      const blend = state instanceof PDFDict ? state.lookup(PDFName.of('BM')) : undefined;
      return !!blend && ![PDFName.of('Normal'), PDFName.of('Compatible')].includes(blend as PDFName);
    },
  };
}
