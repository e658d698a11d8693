/** How large PDF/A lets values become, whether they stand in objects or in content. */

/** Negative ones may go one further. */
export const LARGEST_INTEGER = 2 ** 31 - 1;
/** Readers take smaller ones for nothing. */
export const SMALLEST_REAL = 1.175e-38;
/** In bytes. */
export const MAX_NAME = 127;
export const MAX_TEXT = 32_767;
/** States of drawing within each other. */
export const MAX_SAVED = 28;

/** The first part allows more. */
export const longestText = (part: number) => (part === 1 ? 65_535 : MAX_TEXT);
