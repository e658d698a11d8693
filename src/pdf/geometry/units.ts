/** Lengths: PDF counts in points, people in millimetres. */

export const POINTS_PER_INCH = 72;
const MM_PER_INCH = 25.4;
export const POINTS_PER_MM = POINTS_PER_INCH / MM_PER_INCH;

export const mmToPoints = (mm: number): number => (mm * POINTS_PER_INCH) / MM_PER_INCH;
export const pointsToMm = (points: number): number => (points * MM_PER_INCH) / POINTS_PER_INCH;
