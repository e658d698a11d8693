/** What was cut off a picture in an OpenDocument file: lengths on the picture as large as it says itself that it is. */

import { pixelSize } from '../../pdf/drawing/pixel-size.ts';
import type { PictureView } from '../flow-document.ts';
import { odfLength } from './odf-length.ts';
import { allBelow, attribute, below, type OfficePackage } from './office-package.ts';

const POINTS_PER_INCH = 72;
/** Nothing for a picture that shows as it is. */
export function clippedView(frame: Element, bytes: Uint8Array, opened: OfficePackage): { view?: PictureView } {
  const name = attribute(frame, 'draw:style-name');
  const style = ['content.xml', 'styles.xml']
    .flatMap((path) => allBelow(opened.part(path), 'style:style'))
    .find((one) => attribute(one, 'style:name') === name);
  const clip = attribute(below(style, 'style:graphic-properties'), 'fo:clip') ?? '';
  const [top, right, bottom, left] = (/^rect\((.*)\)$/.exec(clip)?.[1] ?? '').split(/[\s,]+/).map(odfLength);
  if (![top, right, bottom, left].every(Number.isFinite) || !(top || right || bottom || left)) return {};
  const size = pixelSize(bytes);
  if (!size?.width || !size.height || !size.density) return {};
  const points = POINTS_PER_INCH / size.density;
  const [width, height] = [size.width * points, size.height * points];
  return { view: { cut: [left / width, top / height, right / width, bottom / height], turns: 0 } };
}
