/** Makes a PDF of photos and pictures, one page each, upright as the camera meant them. */

import {
  concatTransformationMatrix,
  drawObject,
  type PDFDocument,
  popGraphicsState,
  pushGraphicsState,
} from '@cantoo/pdf-lib';
import { createPdf, savePdf } from '../document.ts';
import { A4_SIZE } from '../geometry/page-size.ts';
import { embedPhoto, jpegOrientation } from './embed-photo.ts';
import { type EmbeddedImage, embedPng } from './embed-png.ts';

/** 10 mm. */
const MARGIN = 28.35;
/** Points per pixel of a page that is as large as its image, at 150 dpi. */
const POINTS_PER_PIXEL = 72 / 150;

type ImageLayout = 'a4' | 'image';

/** Names lie, so the first bytes decide. Null for anything but PNG and JPEG. */
export function imageType(bytes: Uint8Array): 'png' | 'jpg' | null {
  if ([0x89, 0x50, 0x4e, 0x47].every((byte, i) => bytes[i] === byte)) return 'png';
  return bytes[0] === 0xff && bytes[1] === 0xd8 && bytes[2] === 0xff ? 'jpg' : null;
}

/** By orientation: where the image's right and up directions and its lower left corner lie in the upright unit square. */
export const TURNS: Record<number, [a: number, b: number, c: number, d: number, e: number, f: number]> = {
  1: [1, 0, 0, 1, 0, 0],
  2: [-1, 0, 0, 1, 1, 0],
  3: [-1, 0, 0, -1, 1, 1],
  4: [1, 0, 0, -1, 0, 1],
  5: [0, -1, -1, 0, 1, 1],
  6: [0, -1, 1, 0, 0, 1],
  7: [0, 1, 1, 0, 0, 0],
  8: [0, 1, -1, 0, 1, 0],
};

function addImagePage(doc: PDFDocument, image: EmbeddedImage, orientation: number, layout: ImageLayout): void {
  const [width, height] = orientation > 4 ? [image.height, image.width] : [image.width, image.height];
  const onPaper = layout === 'a4';
  const [shortSide, longSide] = A4_SIZE;
  const paper: [number, number] = width > height ? [longSide, shortSide] : [shortSide, longSide];
  const size: [number, number] = onPaper ? paper : [width * POINTS_PER_PIXEL, height * POINTS_PER_PIXEL];
  const scale = onPaper ? Math.min((size[0] - 2 * MARGIN) / width, (size[1] - 2 * MARGIN) / height) : POINTS_PER_PIXEL;
  const [w, h] = [width * scale, height * scale];
  const page = doc.addPage(size);
  const [a, b, c, d, e, f] = TURNS[orientation];
  page.pushOperators(
    pushGraphicsState(),
    concatTransformationMatrix(w, 0, 0, h, (size[0] - w) / 2, (size[1] - h) / 2),
    concatTransformationMatrix(a, b, c, d, e, f),
    drawObject(page.node.newXObject('Image', image.ref)),
    popGraphicsState(),
  );
}

/** Fails when one of the images is neither PNG nor JPEG, or damaged. */
export async function imagesToPdf(
  images: readonly { bytes: Uint8Array }[],
  layout: ImageLayout = 'a4',
): Promise<Uint8Array> {
  const doc = await createPdf();
  for (const { bytes } of images) {
    const type = imageType(bytes);
    if (!type) throw new Error('Das Bild ist weder PNG noch JPEG.');
    const image = type === 'png' ? await embedPng(doc, bytes) : await embedPhoto(doc, bytes);
    addImagePage(doc, image, type === 'jpg' ? jpegOrientation(bytes) : 1, layout);
  }
  return savePdf(doc);
}
