/** Computes a picture anew at a smaller size, as a JPEG. Each worker has one picture at a time. */

import type { PixelSize, ResampledImage, ResampleRequest, ResampleSource } from './compress-document.ts';
import { grayJpeg } from './gray-jpeg.ts';

const [EXIF, PROFILE, START_OF_SCAN] = [0xe1, 0xe2, 0xda];

/** PDF readers ignore the camera's turn and the profile inside a JPEG; the browser's decoder would apply both. */
function bareJpeg(bytes: Uint8Array): Blob {
  const parts = [bytes.subarray(0, 2)];
  let at = 2;
  while (at + 4 <= bytes.length && bytes[at] === 0xff && bytes[at + 1] !== START_OF_SCAN) {
    const marker = bytes[at + 1];
    // A segment may have fill bytes before it.
    const end = marker === 0xff ? at + 1 : at + 2 + (bytes[at + 2] << 8) + bytes[at + 3];
    if (marker !== EXIF && marker !== PROFILE) parts.push(bytes.subarray(at, end));
    at = end;
  }
  return new Blob([...parts, bytes.subarray(at)] as Uint8Array<ArrayBuffer>[], { type: 'image/jpeg' });
}

function expandPixels(pixels: Uint8Array, components: 1 | 3, { width, height }: PixelSize): ImageData {
  const image = new ImageData(width, height);
  const { data } = image;
  const step = components === 3 ? 1 : 0;
  for (let to = 0, from = 0; to < data.length; to += 4, from += components) {
    data[to] = pixels[from];
    data[to + 1] = pixels[from + step];
    data[to + 2] = pixels[from + 2 * step];
    data[to + 3] = 255;
  }
  return image;
}

async function decode(source: ResampleSource, size: PixelSize): Promise<ImageBitmap> {
  const picture =
    source.kind === 'jpeg' ? bareJpeg(source.bytes) : expandPixels(source.pixels, source.components, size);
  return createImageBitmap(picture, { colorSpaceConversion: 'none' });
}

async function resample(request: ResampleRequest): Promise<ResampledImage | undefined> {
  const { source, sourceSize, targetSize, quality, isGray } = request;
  const picture = await decode(source, sourceSize).catch(() => undefined);
  if (!picture) return undefined;
  const [width, height] = [Math.max(1, targetSize.width), Math.max(1, targetSize.height)];
  try {
    const canvas = new OffscreenCanvas(width, height);
    // A graphics card refuses large scans, and then draws nothing.
    const context = canvas.getContext('2d', { willReadFrequently: true });
    // Readers show a JPEG of another size than its dictionary says in ways of their own.
    if (!context || picture.width !== sourceSize.width || picture.height !== sourceSize.height) return undefined;
    context.imageSmoothingQuality = 'high';
    context.fillStyle = '#ffffff';
    context.fillRect(0, 0, width, height);
    context.drawImage(picture, 0, 0, width, height);
    const file = await canvas.convertToBlob({ type: 'image/jpeg', quality });
    const bytes = new Uint8Array(await file.arrayBuffer());
    const gray = isGray && grayJpeg(bytes);
    return gray ? { bytes: gray, width, height, components: 1 } : { bytes, width, height, components: 3 };
  } finally {
    picture.close();
  }
}

self.onmessage = async ({ data }: MessageEvent<ResampleRequest>) => {
  self.postMessage(await resample(data).catch(() => undefined));
};
