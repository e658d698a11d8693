/** Free fonts with the widths and nearly the shapes of those that office programs write in, for letters among theirs. */

import { withoutSubsetTag } from './subset-tag.ts';

interface Lookalike {
  stoodInFor: RegExp;
  name: string;
  /** The heights of small letters, regular and bold, in thousandths of the size. */
  xHeights: readonly [number, number];
}

const LOOKALIKES: readonly Lookalike[] = [
  { stoodInFor: /^(calibri|carlito|lato(?![a-z]))/i, name: 'Carlito', xHeights: [478, 485] },
  { stoodInFor: /^(cambria|caladea)/i, name: 'Caladea', xHeights: [467, 484] },
];

/** The font's file, relative to the fonts folder. */
export function lookalikeFile(baseFont: string, { bold, italic }: { bold: boolean; italic: boolean }) {
  const name = LOOKALIKES.find(({ stoodInFor }) => stoodInFor.test(withoutSubsetTag(baseFont)))?.name;
  const style = `${bold ? 'Bold' : ''}${italic ? 'Italic' : ''}` || 'Regular';
  return name && `${name.toLowerCase()}/${name}-${style}.ttf`;
}

/** `undefined` for all other fonts. */
export function lookalikeXHeight(fontName: string): number | undefined {
  return LOOKALIKES.find(({ name }) => fontName.startsWith(name))?.xHeights[/bold/i.test(fontName) ? 1 : 0];
}
