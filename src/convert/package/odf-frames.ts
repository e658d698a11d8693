/** Pictures in OpenDocument files, and the lengths that place them. */

import { mmToPoints } from '../../pdf/geometry/units.ts';
import type { FlowImage } from '../flow-document.ts';
import { attribute, child, type OfficePackage, textOf } from './office-package.ts';

const POINTS_PER_UNIT: Record<string, number> = {
  cm: mmToPoints(10),
  mm: mmToPoints(1),
  in: 72,
  px: 0.75,
  pt: 1,
  '': 1,
};

/** In points; not a number for anything else than a length. */
export function odfLength(text: string | undefined): number {
  const [, value, unit] = /^(-?[\d.]+)([a-z]*)$/.exec(text?.trim() ?? '') ?? [];
  return Number(value) * (POINTS_PER_UNIT[unit] ?? Number.NaN);
}

/** The picture in a frame; none where it holds something else. */
export function readFrame(frame: Element, opened: OfficePackage): FlowImage[] {
  const path = attribute(child(frame, 'draw:image'), 'xlink:href');
  const picture = opened.picture(path?.replace(/^\.\//, ''));
  if (!picture) return [];
  const alt = textOf(child(frame, 'svg:title')) ?? textOf(child(frame, 'svg:desc'));
  const width = odfLength(attribute(frame, 'svg:width'));
  return [{ kind: 'image', ...picture, alt, ...(width > 0 && { width }) }];
}
