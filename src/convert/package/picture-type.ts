/** Which pictures can be converted. Endings and declarations may lie, so the first bytes decide. */

import { decodeLatin1 } from '../../formats/bytes.ts';
import { imageType } from '../../pdf/drawing/images-to-pdf.ts';
import type { ImageType } from '../flow-document.ts';

/** GIF, BMP and WebP. */
const SHOWN_BY_BROWSERS = /^(GIF8|BM|RIFF.{4}WEBP)/s;

export function pictureType(bytes: Uint8Array): ImageType | null {
  return imageType(bytes) ?? (SHOWN_BY_BROWSERS.test(decodeLatin1(bytes.subarray(0, 12))) ? 'other' : null);
}
