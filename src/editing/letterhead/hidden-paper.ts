/** Tells on which pages nobody would see a letterhead, because a picture such as a scan fills them. */

import { type PDFDocument, PDFName, type PDFPage } from '@cantoo/pdf-lib';
import { listPageImages } from '../../pdf/content/image-placements.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { boundingRect } from '../../pdf/geometry/rect.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { dictAt, entryAt } from '../../pdf/objects/dict-entries.ts';

/** In points: a rim this narrow shows nothing of the paper. */
const RIM = 10;

function isOpaque(page: PDFPage, name: string | null): boolean {
  if (name === null) return false;
  const image = resolveDict(page.doc, dictAt(page.node.Resources(), 'XObject')?.get(PDFName.of(name)));
  return !!image && !['SMask', 'Mask', 'ImageMask'].some((key) => entryAt(image, key));
}

/** Takes and gives indices. */
export function pagesHidingPaper(doc: PDFDocument, pages: readonly number[]): number[] {
  return pages.filter((index) => {
    const page = doc.getPage(index);
    const [left, bottom, right, top] = cropRect(page);
    return listPageImages(doc, index).some(({ corners, name }) => {
      const [x1, y1, x2, y2] = boundingRect(corners);
      const fills = x1 < left + RIM && y1 < bottom + RIM && x2 > right - RIM && y2 > top - RIM;
      return fills && isOpaque(page, name);
    });
  });
}
