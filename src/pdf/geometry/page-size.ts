/** A page's measures as people say them: "A4 hoch (210 × 297 mm)". */

import { pointsToMm } from './units.ts';

/** Width and height in points. */
export const A4_SIZE: [width: number, height: number] = [595.28, 841.89];

const TOLERANCE_MM = 2;

/** Millimetres, short side first. */
const PAPER_NAMES: readonly { name: string; short: number; long: number }[] = [
  { name: 'A3', short: 297, long: 420 },
  { name: 'A4', short: 210, long: 297 },
  { name: 'A5', short: 148, long: 210 },
  { name: 'Letter', short: 216, long: 279 },
  { name: 'Legal', short: 216, long: 356 },
];

/** Takes the page's width and height in points. */
export function describePageSize(width: number, height: number): string {
  const w = Math.round(pointsToMm(width));
  const h = Math.round(pointsToMm(height));
  const measures = `${w} × ${h} mm`;
  const near = (a: number, b: number) => Math.abs(a - b) <= TOLERANCE_MM;
  const paper = PAPER_NAMES.find(({ short, long }) => near(short, Math.min(w, h)) && near(long, Math.max(w, h)));
  return paper ? `${paper.name} ${w > h ? 'quer' : 'hoch'} (${measures})` : measures;
}
