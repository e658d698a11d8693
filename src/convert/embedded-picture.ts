/** Pictures that stand in the text of a web page or Markdown file itself. */

import { fromBase64 } from '../formats/bytes.ts';
import type { ImageType } from './flow-document.ts';
import { pictureType } from './package/picture-type.ts';

const DATA_ADDRESS = /^data:image\/(png|jpe?g|gif|bmp|webp);base64,/i;

export function isEmbeddedPicture(address: string): boolean {
  return DATA_ADDRESS.test(address);
}

/** Null when the text is no picture after all. */
export function readEmbeddedPicture(address: string): { bytes: Uint8Array; type: ImageType } | null {
  const start = DATA_ADDRESS.exec(address);
  if (!start) return null;
  try {
    const bytes = fromBase64(address.slice(start[0].length));
    const type = pictureType(bytes);
    return type && { bytes, type };
  } catch {
    return null;
  }
}
