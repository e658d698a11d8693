/** What was cut off a picture in an OpenDocument file: lengths on the picture as large as it says itself that it is. */

import { imageType } from '../../pdf/drawing/images-to-pdf.ts';
import type { PictureView } from '../flow-document.ts';
import { odfLength } from './odf-length.ts';
import { allBelow, attribute, below, type OfficePackage } from './office-package.ts';

const POINTS_PER_INCH = 72;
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

function sizeOf(bytes: Uint8Array): PixelSize | undefined {
  const type = imageType(bytes);
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  if (type === 'png') return pngSize(view);
  return type === 'jpg' ? jpegSize(view) : undefined;
}

/** Nothing for a picture that shows as it is. */
export function clippedView(frame: Element, bytes: Uint8Array, opened: OfficePackage): { view?: PictureView } {
  const name = attribute(frame, 'draw:style-name');
  const style = ['content.xml', 'styles.xml']
    .flatMap((path) => allBelow(opened.part(path), 'style:style'))
    .find((one) => attribute(one, 'style:name') === name);
  const clip = attribute(below(style, 'style:graphic-properties'), 'fo:clip') ?? '';
  const [top, right, bottom, left] = (/^rect\((.*)\)$/.exec(clip)?.[1] ?? '').split(/[\s,]+/).map(odfLength);
  if (![top, right, bottom, left].every(Number.isFinite) || !(top || right || bottom || left)) return {};
  const size = sizeOf(bytes);
  if (!size?.width || !size.height || !size.density) return {};
  const points = POINTS_PER_INCH / size.density;
  const [width, height] = [size.width * points, size.height * points];
  return { view: { cut: [left / width, top / height, right / width, bottom / height], turns: 0 } };
}
