/** The six capitals and the plus before the name of a font of which a file holds only some letters. */

const SUBSET_TAG = /^[A-Z]{6}\+/;

export const hasSubsetTag = (fontName: string) => SUBSET_TAG.test(fontName);

export const withoutSubsetTag = (fontName: string) => fontName.replace(SUBSET_TAG, '');

/** The same for all parts of one font in a file: composite ones may also carry the name of their character map. */
export const plainFontName = (fontName: string) => withoutSubsetTag(fontName).replace(/-Identity-[HV]$/, '');
