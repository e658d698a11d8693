/** From photo files to the pages of a PDF. Photos wait as JPEG: their pixels take up to 23 MB each. */

import { imagesToPdf } from '../../pdf/drawing/images-to-pdf.ts';
import { breathe, delay } from '../../pdf/pause.ts';
import { encodePixels, type Pixels } from '../../pdf/raster/pixels.ts';
import { detectPageCorners } from './find-sheet.ts';
import { type Corners, defaultCorners, fitSize, outputSizeForQuad } from './scan-geometry.ts';
import { cleanUpScan, type ScanLook, warpPerspective } from './scan-image.ts';

/** Pixels of the longer side. */
const SCAN_PHOTO_MAX = 2400;
const SCAN_OUTPUT_MAX = 2000;
/** Milliseconds for the window to show which page is next. */
const PAUSE = 20;

export interface Photo {
  /** Upright and scaled down. */
  jpeg: Blob;
  width: number;
  height: number;
  corners: Corners;
}

async function decodePhoto(file: Blob): Promise<Pixels> {
  const bitmap = await createImageBitmap(file, { imageOrientation: 'from-image' });
  try {
    const [width, height] = fitSize(bitmap.width, bitmap.height, SCAN_PHOTO_MAX);
    const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
    // What is transparent would count as black.
    context.fillStyle = '#ffffff';
    context.fillRect(0, 0, width, height);
    context.imageSmoothingQuality = 'high';
    context.drawImage(bitmap, 0, 0, width, height);
    return context.getImageData(0, 0, width, height);
  } finally {
    bitmap.close();
  }
}

export async function readPhoto(file: Blob): Promise<Photo> {
  try {
    const image = await decodePhoto(file);
    const { width, height } = image;
    const jpeg = new Blob([await encodePixels(image, 'image/jpeg', 0.9)], { type: 'image/jpeg' });
    return { jpeg, width, height, corners: detectPageCorners(image) ?? defaultCorners(width, height) };
  } catch (cause) {
    throw new Error('Das Foto ließ sich nicht lesen.', { cause });
  }
}

async function encodeScanPage(page: Pixels, look: ScanLook): Promise<Uint8Array> {
  try {
    return await (look === 'bw' ? encodePixels(page, 'image/png') : encodePixels(page, 'image/jpeg', 0.85));
  } catch (cause) {
    throw new Error('Die Seite ließ sich nicht speichern.', { cause });
  }
}

/** One A4 page per photo. `onPage` gets the index of the photo that comes next. */
export async function photosToPdf(
  photos: readonly Photo[],
  look: ScanLook,
  onPage?: (index: number) => void,
): Promise<Uint8Array> {
  const pages: { bytes: Uint8Array }[] = [];
  for (const [index, { jpeg, corners }] of photos.entries()) {
    onPage?.(index);
    if (!document.hidden) await delay(PAUSE);
    const straight = warpPerspective(await decodePhoto(jpeg), corners, ...outputSizeForQuad(corners, SCAN_OUTPUT_MAX));
    await breathe();
    pages.push({ bytes: await encodeScanPage(cleanUpScan(straight, look), look) });
  }
  return imagesToPdf(pages, 'a4');
}
