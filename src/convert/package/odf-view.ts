/** What of a picture in an OpenDocument file shows, and how it was turned. */

import { pixelSize } from '../../pdf/drawing/pixel-size.ts';
import type { PictureView } from '../flow-document.ts';
import { odfLength } from './odf-length.ts';
import { allBelow, attribute, below, type OfficePackage } from './office-package.ts';

const POINTS_PER_INCH = 72;

/** Counterclockwise. */
export const radiansOf = (transform = ''): number => Number(/rotate\s*\(([^)]*)\)/.exec(transform)?.[1] ?? 0) || 0;

/** Lengths on the picture as large as it says itself that it is. */
function cutOf(frame: Element, bytes: Uint8Array, opened: OfficePackage): PictureView['cut'] {
  const name = attribute(frame, 'draw:style-name');
  const style = ['content.xml', 'styles.xml']
    .flatMap((path) => allBelow(opened.part(path), 'style:style'))
    .find((one) => attribute(one, 'style:name') === name);
  const clip = attribute(below(style, 'style:graphic-properties'), 'fo:clip') ?? '';
  const [top, right, bottom, left] = (/^rect\((.*)\)$/.exec(clip)?.[1] ?? '').split(/[\s,]+/).map(odfLength);
  if (![top, right, bottom, left].every(Number.isFinite) || !(top || right || bottom || left)) return [0, 0, 0, 0];
  const size = pixelSize(bytes);
  if (!size?.width || !size.height || !size.density) return [0, 0, 0, 0];
  const points = POINTS_PER_INCH / size.density;
  const [width, height] = [size.width * points, size.height * points];
  return [left / width, top / height, right / width, bottom / height];
}

/** Nothing for a picture that shows as it is. */
export function frameView(frame: Element, bytes: Uint8Array, opened: OfficePackage): { view?: PictureView } {
  const cut = cutOf(frame, bytes, opened);
  const quarters = Math.round(-radiansOf(attribute(frame, 'draw:transform')) / (Math.PI / 2));
  const turns = ((quarters % 4) + 4) % 4;
  return turns || cut.some((one) => one !== 0) ? { view: { cut, turns } } : {};
}
