/** Puts pictures into the document, each once. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { type EmbeddedImage, embedPng } from '../../pdf/drawing/embed-png.ts';
import type { ImageType } from '../flow-document.ts';

/** A few kilobytes can unpack to gigabytes, and no page shows this many pixels. */
const MOST_PIXELS = 100_000_000;

function checkPixels(width: number, height: number): void {
  if (width * height > MOST_PIXELS) throw new Error('The picture is too large.');
}

/** PDF knows neither GIF nor its like. Of moving pictures the first one counts. */
async function redrawn(bytes: Uint8Array): Promise<Uint8Array> {
  const picture = await createImageBitmap(new Blob([bytes as BlobPart]));
  checkPixels(picture.width, picture.height);
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext('2d')!.drawImage(picture, 0, 0);
  picture.close();
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}

/** Null for a picture that can't be read or is far too large. */
export type EmbedPicture = (bytes: Uint8Array, type: ImageType) => Promise<EmbeddedImage | null>;

export function pictureEmbedder(doc: PDFDocument): EmbedPicture {
  const known = new Map<Uint8Array, Promise<EmbeddedImage | null>>();
  const embed = async (bytes: Uint8Array, type: ImageType) => {
    if (type === 'jpg') return doc.embedJpg(bytes);
    if (type === 'other') return embedPng(doc, await redrawn(bytes));
    const header = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
    checkPixels(header.getUint32(16), header.getUint32(20));
    return embedPng(doc, bytes);
  };
  return (bytes, type) => {
    let image = known.get(bytes);
    if (!image) {
      image = embed(bytes, type).catch(() => null);
      known.set(bytes, image);
    }
    return image;
  };
}
