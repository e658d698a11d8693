/** Makes text in the family that stands in as wide as it was in the PDF: a line that breaks moves everything below it. */

import type { ExportFont } from './export-fonts.ts';

export type MeasureText = (text: string, font: ExportFont, size: number) => number;

/** Word can stretch letters and has tabs that draw lines; slides have neither. */
export type LayoutTarget = 'word' | 'slides';

export interface TextFit {
  /** In points. */
  size: number;
  /** Between letters, in points. */
  spacing?: number;
  /** The width of the letters in percent. */
  scale?: number;
}

export interface FittedText {
  text: string;
  /** Its width in the PDF, and in the family that stands in. */
  want: number;
  measured: number;
  /** Its line has room, so it is rounded to the wider side: else the next word might move up. */
  roomy?: boolean;
}

/** Pushed closer than this, letters would touch. */
const TIGHTEST = 0.94;
/** Pulled further apart than this, they no longer read as words. */
const LOOSEST = 1.06;
const WIDEST_SCALE = 1.16;
const NARROWEST_SCALE = 0.3;
/** How much wider the letters of one text font can be than those of another. */
const WIDEST_FONT = 1.25;
const LARGEST_GROWTH = 1.1;
/** In points. */
const SPACING_STEPS = { word: 0.05, slides: 0.03 };

export function fitText(piece: FittedText, size: number, target: LayoutTarget): TextFit {
  const { text, want, measured, roomy } = piece;
  const ratio = want / measured;
  if (!want || !measured || (ratio > 0.998 && ratio < 1.004)) return { size };
  const round = roomy ? Math.ceil : Math.floor;
  const spacingFor = (width: number): Partial<TextFit> => {
    const step = SPACING_STEPS[target];
    const spacing = Math.min((want - width) / text.length, text.trim() ? 0.2 * size : Number.POSITIVE_INFINITY);
    const rounded = Number((round(Number((spacing / step).toFixed(6))) * step).toFixed(2));
    return rounded ? { spacing: rounded } : {};
  };
  if (!text.trim() || (ratio >= TIGHTEST && ratio <= LOOSEST)) return { size, ...spacingFor(measured) };
  if (target === 'word') {
    const scale = round(100 * Math.min(WIDEST_SCALE, Math.max(NARROWEST_SCALE, ratio)) - (roomy ? 1e-6 : -1e-6));
    return { size, scale, ...(ratio > WIDEST_SCALE && spacingFor(WIDEST_SCALE * measured)) };
  }
  // A wide font mostly has large letters too. Headlines that are spaced out keep their size.
  const isWideFont = ratio > 1 && ratio < WIDEST_FONT;
  const fitting = isWideFont ? size * Math.min(LARGEST_GROWTH, ratio) : Math.min(size, (size * ratio) / TIGHTEST);
  // Whole steps, so that the lines of a paragraph mostly get the same size.
  const fitted = Math.max(0.5, NARROWEST_SCALE * size, Math.floor(2 * fitting) / 2);
  return { size: fitted, ...spacingFor((measured * fitted) / size) };
}
