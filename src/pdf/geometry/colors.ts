/** Colours as PDF writes them: three parts from 0 to 1. Texts are "#" and six hexadecimal digits. */

export type Rgb = [red: number, green: number, blue: number];

/** "#3155E7", with or without "#". Anything else is black: a part that is no number would break the page. */
export function hexToRgb(text: string): Rgb {
  const digits = /^#?([0-9a-f]{6})$/i.exec(text.trim())?.[1];
  if (!digits) return [0, 0, 0];
  const part = (index: number) => Number.parseInt(digits.slice(index * 2, index * 2 + 2), 16) / 255;
  return [part(0), part(1), part(2)];
}

const toHexByte = (value: number) =>
  Math.min(255, Math.max(0, Math.round(value) || 0))
    .toString(16)
    .padStart(2, '0');

export function rgbToHex(color: readonly number[]): string {
  return `#${[0, 1, 2].map((index) => toHexByte(color[index] * 255)).join('')}`;
}

/** Parts from 0 to 255, as the rendering engine reports them; null when there are fewer than three. */
export function rgbBytesToHex(color: ArrayLike<number> | null | undefined): string | null {
  if (!color || color.length < 3) return null;
  return `#${[0, 1, 2].map((index) => toHexByte(color[index])).join('')}`;
}

/** A colour entry of an annotation or field: one part is grey, three are RGB; none, or CMYK, is null. */
export function colorArrayToRgb(color: readonly number[] | null | undefined): Rgb | null {
  if (color?.length === 1) return [color[0], color[0], color[0]];
  if (color?.length === 3) return [color[0], color[1], color[2]];
  return null;
}
