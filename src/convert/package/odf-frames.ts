/** Pictures in OpenDocument files. */

import type { FlowImage } from '../flow-document.ts';
import { clippedView } from './odf-clip.ts';
import { odfLength } from './odf-length.ts';
import { attribute, child, type OfficePackage, textOf } from './office-package.ts';

/** The picture in a frame; none where it holds something else. */
export function readFrame(frame: Element, opened: OfficePackage): FlowImage[] {
  const path = attribute(child(frame, 'draw:image'), 'xlink:href');
  const picture = opened.picture(path?.replace(/^\.\//, ''));
  if (!picture) return [];
  const alt = textOf(child(frame, 'svg:title')) ?? textOf(child(frame, 'svg:desc'));
  const width = odfLength(attribute(frame, 'svg:width'));
  const seen = clippedView(frame, picture.bytes, opened);
  return [{ kind: 'image', ...picture, ...seen, alt, ...(width > 0 && { width }) }];
}
