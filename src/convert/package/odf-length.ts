/** The lengths in OpenDocument files. */

import { mmToPoints } from '../../pdf/geometry/units.ts';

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
