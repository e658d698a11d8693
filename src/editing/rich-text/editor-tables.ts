/** Fonts, sizes and steps that the text editors and their toolbars offer. */

import type { FontFamily } from '../../pdf/fonts/standard-fonts.ts';

/** What the editing box shows for each family of new text. */
export const EDITOR_FONT_STACKS: Record<FontFamily, string> = {
  sans: 'Arial, Helvetica, "Liberation Sans", sans-serif',
  serif: '"Times New Roman", Times, "Liberation Serif", serif',
  mono: '"Courier New", Courier, "Liberation Mono", monospace',
};

/** Points. */
export const FONT_SIZE_CHOICES = [8, 9, 10, 10.5, 11, 12, 14, 16, 18, 20, 24, 28, 36, 48, 72];

/** Factors of the text size. */
export const LINE_SPACING_STEPS = [1, 1.15, 1.25, 1.5, 2];

/** Screen pixels: the floating toolbar stays while the pointer is this near. */
export const TOOLBAR_HOLD_DISTANCE = 56;

/** Points. */
export const SMALLEST_SIZE = 4;
export const LARGEST_SIZE = 400;

/** The family that a font name, or a list of them, stands for. */
export function familyOfFontName(name: string): FontFamily {
  const lower = name.toLowerCase();
  if (/mono|courier|consol/.test(lower)) return 'mono';
  return /times|georgia|garamond|serif/.test(lower) && !lower.includes('sans') ? 'serif' : 'sans';
}
