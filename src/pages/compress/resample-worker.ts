/** Computes a picture anew at a smaller size, as a JPEG. Each worker has one picture at a time. */

import type { PixelSize, ResampledImage, ResampleRequest, ResampleSource } from './compress-document.ts';
import { bareJpeg, decodeSmaller } from './decode-jpeg.ts';
import { grayJpeg } from './gray-jpeg.ts';

/**
 * With one component the step is 0, so a gray 80 is read three times and becomes 80, 80, 80, 255.
 * Samples missing at the end come out as 0, which is black.
 */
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

/** Fails for a JPEG of another size than its dictionary says: readers show those in ways of their own. */
async function decode(source: ResampleSource, size: PixelSize, target: PixelSize): Promise<ImageBitmap | VideoFrame> {
  const options = { colorSpaceConversion: 'none' } as const;
  if (source.kind === 'raw') return createImageBitmap(expandPixels(source.pixels, source.components, size), options);
  const jpeg = bareJpeg(source.bytes);
  // A JPEG whose size wasn't found fails here too.
  if (jpeg.size?.width !== size.width || jpeg.size.height !== size.height) throw new Error('Another size');
  // Decoding at a smaller size is only a shortcut: if it fails or gives nothing, the browser
  // decodes the whole picture.
  const smaller = await decodeSmaller(jpeg, target).catch(() => undefined);
  return smaller ?? createImageBitmap(new Blob([jpeg.bytes], { type: 'image/jpeg' }), options);
}

async function resample(request: ResampleRequest): Promise<ResampledImage | undefined> {
  const { source, sourceSize, area, targetSize, quality, isGray } = request;
  // A very narrow picture can be rounded down to 0 pixels, and an empty canvas can't be encoded.
  const [width, height] = [Math.max(1, targetSize.width), Math.max(1, targetSize.height)];
  // An area is given in source pixels, so the picture must then be decoded at full size: in one of
  // half the size, `left: 100` would point to what was at 200.
  const picture = await decode(source, sourceSize, area ? sourceSize : { width, height }).catch(() => undefined);
  if (!picture) return undefined;
  try {
    const canvas = new OffscreenCanvas(width, height);
    // A graphics card refuses large scans, and then draws nothing.
    const context = canvas.getContext('2d', { willReadFrequently: true });
    if (!context) return undefined;
    context.imageSmoothingQuality = 'high';
    // JPEG has no transparency, and whatever stayed unpainted would turn black.
    context.fillStyle = '#ffffff';
    context.fillRect(0, 0, width, height);
    if (area) context.drawImage(picture, area.left, area.top, area.width, area.height, 0, 0, width, height);
    else context.drawImage(picture, 0, 0, width, height);
    const file = await canvas.convertToBlob({ type: 'image/jpeg', quality });
    const bytes = new Uint8Array(await file.arrayBuffer());
    // When no gray file comes out, the coloured one is returned. `components` has to match the
    // bytes that go with it.
    const gray = isGray && grayJpeg(bytes);
    return gray ? { bytes: gray, width, height, components: 1 } : { bytes, width, height, components: 3 };
  } finally {
    // Frees the decoded pixels at once, also after a failure, since the worker may live on for the
    // next picture.
    picture.close();
  }
}

// Each request gets exactly one answer, undefined after a failure, so nobody waits in vain.
// Answers carry no number, so a worker must have answered before it is asked again.
self.onmessage = async ({ data }: MessageEvent<ResampleRequest>) => {
  self.postMessage(await resample(data).catch(() => undefined));
};
