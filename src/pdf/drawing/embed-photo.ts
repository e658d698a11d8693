/** Photos as a PDF gets them: without what cameras and phones write into them, such as the place they were taken at. */

import type { PDFDocument, PDFImage } from '@cantoo/pdf-lib';
import { concatBytes } from '../../formats/bytes.ts';

/** JPEG segments with camera data, place, preview and XMP (E1), captions and authors (ED), and comments (FE). */
const NOTES = new Set([0xe1, 0xed, 0xfe]);
const [START_OF_SCAN, END_OF_IMAGE] = [0xda, 0xd9];

/** Some programs fill up the end of a photo. */
const PADDING = 16;

export interface SplitPhoto {
  notes: Uint8Array[];
  /** The picture's own data aren't touched. */
  picture: Uint8Array[];
}

/** Behind the marker that ends the picture; `at` is where its first scan begins. */
function endOfPicture(jpeg: Uint8Array, at: number): number {
  for (let next = jpeg.indexOf(0xff, at); next >= 0 && next + 1 < jpeg.length; ) {
    const marker = jpeg[next + 1];
    if (marker === END_OF_IMAGE) return next + 2;
    const isPixels = marker === 0 || (marker >= 0xd0 && marker <= 0xd7);
    const length = marker === 0xff ? 1 : isPixels ? 2 : 2 + jpeg[next + 2] * 256 + jpeg[next + 3];
    next = jpeg.indexOf(0xff, next + length);
  }
  return jpeg.length;
}

/** Phones append more to a photo: the seconds before it as a video with sound, or a second picture with its own notes. */
export function splitJpeg(jpeg: Uint8Array): SplitPhoto {
  const picture = [jpeg.subarray(0, 2)];
  const notes: Uint8Array[] = [];
  let at = 2;
  while (at + 4 <= jpeg.length && jpeg[at] === 0xff && jpeg[at + 1] !== START_OF_SCAN && jpeg[at + 1] !== 0xff) {
    const end = at + 2 + jpeg[at + 2] * 256 + jpeg[at + 3];
    if (end > jpeg.length) return { notes: [], picture: [jpeg] };
    (NOTES.has(jpeg[at + 1]) ? notes : picture).push(jpeg.subarray(at, end));
    at = end;
  }
  const end = endOfPicture(jpeg, at);
  if (jpeg.length - end > PADDING) notes.push(jpeg.subarray(end));
  return { notes, picture: [...picture, jpeg.subarray(at, end)] };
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

/** An Exif part that holds nothing but the turn. */
function turnSegment(orientation: number): Uint8Array {
  const tiff = [0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1, 1, 18, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0];
  return new Uint8Array([0xff, 0xe1, 0, 8 + tiff.length, 0x45, 0x78, 0x69, 0x66, 0, 0, ...tiff]);
}

/** The turn stays in the photo: whoever replaces it, or takes it out again, needs it to have the picture upright. */
export function embedPhoto(doc: PDFDocument, jpeg: Uint8Array): Promise<PDFImage> {
  const { notes, picture } = splitJpeg(jpeg);
  if (notes.length === 0) return doc.embedJpg(jpeg);
  const orientation = jpegOrientation(jpeg);
  const turn = orientation === 1 ? [] : [turnSegment(orientation)];
  const [start, ...rest] = picture;
  return doc.embedJpg(concatBytes(start, ...turn, ...rest));
}
