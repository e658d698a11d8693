/** Lengths and areas on a drawing at a scale: the arithmetic, and how the results are written in German. */

import { parseGermanNumber } from '../../formats/german-number.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { pointsToMm } from '../../pdf/geometry/units.ts';
import { forPointer } from '../../ui/taps.ts';

const UNIT_IN_MM = { mm: 1, cm: 10, m: 1000, km: 1_000_000 };

export type ScaleUnit = keyof typeof UNIT_IN_MM;
export const SCALE_UNITS = Object.keys(UNIT_IN_MM) as ScaleUnit[];

export interface MeasureScale {
  /** Real length per length on paper: 100 for 1 : 100. */
  ratio: number;
  unit: ScaleUnit;
}

export const DEFAULT_SCALE: MeasureScale = { ratio: 100, unit: 'm' };
export const MEASURE_COLOR: Rgb = [0.72, 0.14, 0.24];

export const MEASURE_TOOLS = {
  distance: {
    label: 'Strecke',
    hint: forPointer(
      'Von Punkt zu Punkt ziehen. Esc beendet das Messen.',
      'Von Punkt zu Punkt ziehen. Zwei Finger verschieben die Seite.',
    ),
    subtype: 'Line',
  },
  perimeter: {
    label: 'Umfang',
    hint: forPointer(
      'Punkte setzen, Doppelklick oder Enter beendet, Rücktaste nimmt den letzten zurück.',
      'Punkte durch Tippen setzen, zweimal tippen beendet.',
    ),
    subtype: 'PolyLine',
  },
  area: {
    label: 'Fläche',
    hint: forPointer(
      'Die Ecken anklicken, Doppelklick oder Enter schließt die Fläche.',
      'Auf die Ecken tippen, zweimal tippen schließt die Fläche.',
    ),
    subtype: 'Polygon',
  },
} as const;

export type MeasureKind = keyof typeof MEASURE_TOOLS;

/** By the intent of an annotation. */
export const MEASURE_KINDS = new Map<string | undefined, MeasureKind>([
  ['LineDimension', 'distance'],
  ['PolyLineDimension', 'perimeter'],
  ['PolygonDimension', 'area'],
]);

export interface Measurement {
  kind: MeasureKind;
  points: readonly Point[];
  /** In the scale's unit; for an area in its square. */
  value: number;
  label: string;
}

/** The last point isn't joined to the first. */
export function pathLength(points: readonly Point[]): number {
  return points
    .slice(1)
    .reduce((sum, [x, y], index) => sum + Math.hypot(x - points[index][0], y - points[index][1]), 0);
}

function polygonArea(points: readonly Point[]): number {
  const twice = points.reduce((sum, [x, y], index) => {
    const [nextX, nextY] = points[(index + 1) % points.length];
    return sum + x * nextY - nextX * y;
  }, 0);
  return Math.abs(twice) / 2;
}

export function toUnitLength(points: number, { ratio, unit }: MeasureScale): number {
  return (pointsToMm(points) * ratio) / UNIT_IN_MM[unit];
}

/** `drawnLength` in points, `realLength` in the unit. */
export function calibratedScale(drawnLength: number, realLength: number, unit: ScaleUnit): MeasureScale {
  return { ratio: (realLength * UNIT_IN_MM[unit]) / pointsToMm(drawnLength), unit };
}

/** The scale by which `unitsPerPoint` of the unit are a point on paper. */
export const scaleOfPoint = (unitsPerPoint: number, unit: ScaleUnit): MeasureScale =>
  calibratedScale(1, unitsPerPoint, unit);

/** A share. Lines that are drawn by hand differ by as much. */
const SAME_SCALE = 0.02;

/** The ratios by which something was measured, each once, unless one of them is that of the scale. */
export function otherRatios(measured: readonly (MeasureScale | undefined)[], { ratio }: MeasureScale): number[] {
  const isNear = (a: number, b: number) => Math.abs(a / b - 1) < SAME_SCALE;
  const ratios = measured.flatMap((scale) => scale?.ratio ?? []);
  if (ratios.some((other) => isNear(other, ratio))) return [];
  return ratios.filter((other, index) => ratios.findIndex((earlier) => isNear(earlier, other)) === index);
}

const RESULT = new Intl.NumberFormat('de-DE', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
const RATIO = new Intl.NumberFormat('de-DE', { maximumFractionDigits: 2 });

/** `userUnit`: the points to one unit of the page. Very large plans name more than one. */
export function measure(kind: MeasureKind, points: readonly Point[], scale: MeasureScale, userUnit = 1): Measurement {
  const isArea = kind === 'area';
  const factor = toUnitLength(userUnit, scale);
  const value = isArea ? polygonArea(points) * factor ** 2 : pathLength(points) * factor;
  return { kind, points, value, label: `${RESULT.format(value)} ${scale.unit}${isArea ? '²' : ''}` };
}

export const formatScale = ({ ratio }: MeasureScale): string => `1 : ${RATIO.format(ratio)}`;

/** Without thousands points, for the field. */
export const formatRatio = (ratio: number): string => RATIO.format(ratio).replaceAll('.', '');

/** Undefined for what is no number above 0. */
export function parseLength(text: string): number | undefined {
  const number = parseGermanNumber(text);
  return number > 0 ? number : undefined;
}

/** Points group thousands here: "1.000". */
export const parseRatio = (text: string): number | undefined => parseLength(text.replaceAll('.', ''));
