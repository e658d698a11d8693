/** Puts pictures into the document, each once. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { embedPhoto } from '../../pdf/drawing/embed-photo.ts';
import { type EmbeddedImage, embedPng } from '../../pdf/drawing/embed-png.ts';
import type { Picture, PictureView } from '../flow-document.ts';
import { Gaps } from '../gaps.ts';

/** A few kilobytes can unpack to gigabytes, and no page shows this many pixels. */
const MOST_PIXELS = 100_000_000;

class TooLarge extends Error {}

function checkPixels(width: number, height: number): void {
  if (width * height > MOST_PIXELS) throw new TooLarge();
}

const WHOLE: PictureView = { cut: [0, 0, 0, 0], turns: 0 };

/** For what PDF doesn't know, such as GIF, and for pictures of which a part must not be seen. Of moving ones the first counts. */
async function redrawn(bytes: Uint8Array, { cut, turns }: PictureView, type: string): Promise<Uint8Array> {
  // The file itself says how the picture is turned; the camera's own word on that is included there.
  const picture = await createImageBitmap(new Blob([bytes as BlobPart]), { imageOrientation: 'none' });
  const [left, top, right, bottom] = cut;
  const width = Math.max(1, Math.round(picture.width * (1 - left - right)));
  const height = Math.max(1, Math.round(picture.height * (1 - top - bottom)));
  checkPixels(picture.width, picture.height);
  checkPixels(width, height);
  const canvas = new OffscreenCanvas(turns % 2 ? height : width, turns % 2 ? width : height);
  const context = canvas.getContext('2d')!;
  context.translate(canvas.width / 2, canvas.height / 2);
  context.rotate((turns * Math.PI) / 2);
  context.drawImage(picture, -width / 2 - left * picture.width, -height / 2 - top * picture.height);
  picture.close();
  return new Uint8Array(await (await canvas.convertToBlob({ type, quality: 0.92 })).arrayBuffer());
}

/** Null, and noted as missing, for a picture that can't be read or is far too large. */
export type EmbedPicture = (picture: Picture) => Promise<EmbeddedImage | null>;

export function pictureEmbedder(doc: PDFDocument, gaps = new Gaps()): EmbedPicture {
  const known = new Map<Uint8Array, Map<string, Promise<EmbeddedImage | null>>>();
  const embed = async ({ bytes, type, view }: Picture) => {
    if (type === 'png') {
      const header = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
      checkPixels(header.getUint32(16), header.getUint32(20));
    }
    const hasMargin = view?.cut.some((share) => share < 0);
    if (view && type === 'jpg' && !hasMargin) return doc.embedJpg(await redrawn(bytes, view, 'image/jpeg'));
    if (view || type === 'other') return embedPng(doc, await redrawn(bytes, view ?? WHOLE, 'image/png'));
    return type === 'jpg' ? embedPhoto(doc, bytes) : embedPng(doc, bytes);
  };
  return (picture) => {
    const views = known.get(picture.bytes) ?? new Map<string, Promise<EmbeddedImage | null>>();
    known.set(picture.bytes, views);
    const key = JSON.stringify(picture.view ?? WHOLE);
    const image =
      views.get(key) ??
      embed(picture).catch((error) => {
        gaps.note('Bild', error instanceof TooLarge ? 'zu groß' : undefined);
        return null;
      });
    views.set(key, image);
    return image;
  };
}
