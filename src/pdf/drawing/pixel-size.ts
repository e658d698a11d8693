/** How large PNG and JPEG pictures are, from their first bytes: nothing is decoded. */

import { imageType } from './images-to-pdf.ts';

/** Where the picture doesn't say. */
const USUAL_DENSITY = 96;

interface PixelSize {
  width: number;
  height: number;
  /** Pixels per inch. */
  density: number;
}

function pngSize(view: DataView): PixelSize {
  let density = USUAL_DENSITY;
  for (let at = 8; at + 21 <= view.byteLength; at += 12 + view.getUint32(at)) {
    const isDensity = view.getUint32(at + 4) === 0x70485973;
    if (isDensity && view.getUint8(at + 16) === 1) density = view.getUint32(at + 8) * 0.0254;
    if (isDensity || view.getUint32(at + 4) === 0x49444154) break;
  }
  return { width: view.getUint32(16), height: view.getUint32(20), density };
}

function jpegSize(view: DataView): PixelSize | undefined {
  let density = USUAL_DENSITY;
  for (let at = 2; at + 14 <= view.byteLength; at += 2 + view.getUint16(at + 2)) {
    const marker = view.getUint16(at);
    const unit = marker === 0xffe0 ? view.getUint8(at + 11) : 0;
    if (unit) density = view.getUint16(at + 12) * (unit === 2 ? 2.54 : 1);
    const isFrame = marker >= 0xffc0 && marker <= 0xffcf && ![0xffc4, 0xffc8, 0xffcc].includes(marker);
    if (isFrame) return { width: view.getUint16(at + 7), height: view.getUint16(at + 5), density };
  }
  return undefined;
}

/** Undefined for other formats and for files that break off before they say it. */
export function pixelSize(bytes: Uint8Array): PixelSize | undefined {
  const type = imageType(bytes);
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  if (type === 'png') return bytes.length < 24 ? undefined : pngSize(view);
  return type === 'jpg' ? jpegSize(view) : undefined;
}
