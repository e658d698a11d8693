/** Pictures in OpenDocument files. */

import type { FlowImage, Picture } from '../flow-document.ts';
import { clippedView } from './odf-clip.ts';
import { odfLength } from './odf-length.ts';
import { embeddedChart, embeddedFormula } from './odf-objects.ts';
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
  const width = odfLength(attribute(frame, 'svg:width'));
  const seen = clippedView(frame, picture.bytes, opened);
  return [{ kind: 'image', ...picture, ...seen, alt, ...(width > 0 && { width }) }];
}
