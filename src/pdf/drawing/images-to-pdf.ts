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

/** The turn that a camera recorded, 1 (none) to 8, from the Exif part of a JPEG. */
export function jpegOrientation(bytes: Uint8Array): number {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  for (let at = 2; at + 10 <= bytes.length && bytes[at] === 0xff; at += 2 + view.getUint16(at + 2)) {
    if (bytes[at + 1] === 0xda) return 1;
    if (bytes[at + 1] !== 0xe1 || view.getUint32(at + 4) !== 0x45786966) continue;
    return readOrientation(new DataView(bytes.buffer, bytes.byteOffset + at + 10, bytes.length - at - 10));
  }
  return 1;
}

/** `tiff` begins with the byte order; the orientation is a short number under tag 274. */
function readOrientation(tiff: DataView): number {
  if (tiff.byteLength < 10) return 1;
  const little = tiff.getUint16(0) === 0x4949;
  const directory = tiff.getUint32(4, little);
  if (directory + 2 > tiff.byteLength) return 1;
  const count = tiff.getUint16(directory, little);
  for (let at = directory + 2, left = count; left > 0 && at + 12 <= tiff.byteLength; at += 12, left--) {
    if (tiff.getUint16(at, little) !== 274) continue;
    const orientation = tiff.getUint16(at + 8, little);
    return orientation >= 1 && orientation <= 8 ? orientation : 1;
  }
  return 1;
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
    const image = type === 'png' ? await embedPng(doc, bytes) : await doc.embedJpg(bytes);
    addImagePage(doc, image, type === 'jpg' ? jpegOrientation(bytes) : 1, layout);
  }
  return savePdf(doc);
}
