/** Colours and texts between runs and the styles of the editing box. */

import type { Rgb } from '../../pdf/geometry/colors.ts';

export function escapeHtml(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

export function cssRgb(color: readonly number[]): string {
  return `rgb(${color.map((channel) => Math.round(channel * 255)).join(',')})`;
}

/** The numbers of a CSS colour; more than three with an alpha value. */
export function cssNumbers(text: string): number[] {
  return (text.match(/[\d.]+/g) ?? []).map(Number);
}

/** Black for a text without numbers. */
export function parseCssRgb(text: string): Rgb {
  const [red = 0, green = 0, blue = 0] = cssNumbers(text);
  return [red / 255, green / 255, blue / 255];
}

export function sameColor(a: Rgb, b: Rgb): boolean {
  return a.every((channel, index) => Math.abs(channel - b[index]) < 0.01);
}
