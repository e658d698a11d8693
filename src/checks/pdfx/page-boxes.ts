/** The boxes of a page that a print shop goes by. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { entryAt, numberArray, pdfName } from '../../pdf/objects/dict-entries.ts';

const LETTER: Rect = [0, 0, 612, 792];

/** Only media and crop box are inherited. What isn't four numbers counts as absent. */
export function pageBoxes({ node }: PDFPage) {
  const rect = (numbers: number[] | undefined) => numbers && normalizeRect(numbers);
  const own = (key: string) => rect(numberArray(entryAt(node, key), 4));
  const inherited = (key: string) =>
    rect(numberArray(node.context.lookup(node.getInheritableAttribute(pdfName(key))), 4));
  const media = inherited('MediaBox') ?? LETTER;
  return {
    media,
    crop: inherited('CropBox') ?? media,
    bleed: own('BleedBox'),
    trim: own('TrimBox'),
    art: own('ArtBox'),
  };
}

function intersectBoxes(a: Rect, b: Rect): Rect {
  return [Math.max(a[0], b[0]), Math.max(a[1], b[1]), Math.min(a[2], b[2]), Math.min(a[3], b[3])];
}

/** Every page gets a trim box inside its bleed, and that inside the page. Gives the number of pages that had none. */
export function setTrimBoxes(doc: PDFDocument): number {
  let added = 0;
  for (const page of doc.getPages()) {
    const boxes = pageBoxes(page);
    const set = (key: string, box: Rect) => page.node.set(pdfName(key), doc.context.obj(box));
    const crop = intersectBoxes(boxes.crop, boxes.media);
    const bleed = boxes.bleed ? intersectBoxes(boxes.bleed, boxes.media) : crop;
    if (!boxes.trim) added++;
    if (boxes.bleed) set('BleedBox', bleed);
    // Without a bleed box the crop box stands in for it, and must not reach beyond the page either.
    else if (crop.some((side, index) => side !== boxes.crop[index])) set('CropBox', crop);
    set('TrimBox', intersectBoxes(boxes.trim ?? boxes.art ?? crop, bleed));
    page.node.delete(pdfName('ArtBox'));
  }
  return added;
}
