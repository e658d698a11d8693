/** The six capitals and the plus before the name of a font of which a file holds only some letters. */

const SUBSET_TAG = /^[A-Z]{6}\+/;

export const hasSubsetTag = (fontName: string) => SUBSET_TAG.test(fontName);

export const withoutSubsetTag = (fontName: string) => fontName.replace(SUBSET_TAG, '');
