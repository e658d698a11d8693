/** Pictures in OpenDocument files. */

import type { FlowImage, Picture } from '../flow-document.ts';
import { odfLength } from './odf-length.ts';
import { embeddedChart, embeddedFormula } from './odf-objects.ts';
import { frameView } from './odf-view.ts';
import { attribute, child, children, type OfficePackage, textOf } from './office-package.ts';

/** Neither shown nor printed. */
export const isHiddenShape = (shape: Element): boolean => attribute(shape, 'drawooo:display') === 'none';

/** Null where the frame holds something else. */
export function framePicture(frame: Element, opened: OfficePackage): Picture | null {
  const paths = children(frame, 'draw:image').map((image) => attribute(image, 'xlink:href')?.replace(/^\.\//, ''));
  return opened.picture(...paths.filter((path) => path !== undefined));
}

/** The picture in a frame; none where it holds a chart or a formula, of which it is only a copy. */
export function readFrame(frame: Element, opened: OfficePackage): FlowImage[] {
  if (isHiddenShape(frame)) return [];
  const isCopy = embeddedFormula(frame, opened) ?? embeddedChart(frame, opened);
  const picture = isCopy ? null : framePicture(frame, opened);
  if (!picture) return [];
  const alt = textOf(child(frame, 'svg:title')) ?? textOf(child(frame, 'svg:desc'));
  const seen = frameView(frame, picture.bytes, opened);
  const width = odfLength(attribute(frame, (seen.view?.turns ?? 0) % 2 ? 'svg:height' : 'svg:width'));
  return [{ kind: 'image', ...picture, ...seen, alt, ...(width > 0 && { width }) }];
}
