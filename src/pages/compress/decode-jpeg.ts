/** Unpacks a JPEG as PDF readers do, and small where that is enough. */

import { concatBytes } from '../../formats/bytes.ts';
import type { PixelSize } from './compress-document.ts';

const [EXIF, PROFILE, START_OF_SCAN] = [0xe1, 0xe2, 0xda];
/** The segments that say how large the picture is. */
const FRAMES = new Set([0xc0, 0xc1, 0xc2]);

interface BareJpeg {
  bytes: Uint8Array<ArrayBuffer>;
  size?: PixelSize;
}

/** PDF readers ignore the camera's turn and the profile inside a JPEG; the browser's decoder would apply both. */
export function bareJpeg(bytes: Uint8Array): BareJpeg {
  const parts = [bytes.subarray(0, 2)];
  let size: PixelSize | undefined;
  let at = 2;
  while (at + 4 <= bytes.length && bytes[at] === 0xff && bytes[at + 1] !== START_OF_SCAN) {
    const marker = bytes[at + 1];
    // A segment may have fill bytes before it.
    const end = marker === 0xff ? at + 1 : at + 2 + (bytes[at + 2] << 8) + bytes[at + 3];
    if (marker !== EXIF && marker !== PROFILE) parts.push(bytes.subarray(at, end));
    if (FRAMES.has(marker)) {
      const [highest, height, widest, width] = bytes.subarray(at + 5, at + 9);
      size = { width: (widest << 8) + width, height: (highest << 8) + height };
    }
    at = end;
  }
  return { bytes: concatBytes(...parts, bytes.subarray(at)), size };
}

/** Decoders leave out what a smaller picture doesn't need, which takes a fifth of the time. They know steps of an eighth. */
const STEPS = 8;

/** Somewhat larger than the target; nothing where the browser can't or the picture is hardly made smaller. */
export async function decodeSmaller({ bytes, size }: BareJpeg, target: PixelSize): Promise<VideoFrame | undefined> {
  if (!size || !('ImageDecoder' in self)) return undefined;
  const steps = Math.ceil(STEPS * Math.max(target.width / size.width, target.height / size.height));
  if (steps >= STEPS) return undefined;
  const decoder = new ImageDecoder({
    data: bytes,
    type: 'image/jpeg',
    colorSpaceConversion: 'none',
    desiredWidth: Math.ceil((size.width * steps) / STEPS),
    desiredHeight: Math.ceil((size.height * steps) / STEPS),
  });
  try {
    return (await decoder.decode()).image;
  } finally {
    decoder.close();
  }
}
