/**
 * Free fonts for letters among those of others: with the widths and nearly the shapes of those that office programs
 * write in, and closer to many more than Helvetica and Times are.
 */

import { withoutSubsetTag } from './subset-tag.ts';

/** In thousandths of the size. */
export interface LetterHeights {
  small: number;
  capital: number;
}

interface Lookalike {
  twins: RegExp;
  /** Open round letters, or sturdy serifs. */
  relatives: RegExp;
  name: string;
  regular: LetterHeights;
  bold: LetterHeights;
}

const LOOKALIKES: readonly Lookalike[] = [
  {
    twins: /^(calibri|carlito|lato(?![a-z]))/i,
    relatives:
      /^(verdana|tahoma|segoeui|aptos|trebuchet|corbel|candara|lucidasans|frutiger|myriad|gillsans|ubuntu|(?:open|noto|droid|dejavu|bitstreamvera|source|fira|pt)sans)(?!.*mono)/i,
    name: 'Carlito',
    regular: { small: 478, capital: 642 },
    bold: { small: 485, capital: 648 },
  },
  {
    twins: /^(cambria|caladea)/i,
    relatives:
      /^(georgia|century|c059|bookman|charter|constantia|merriweather|lucidabright|(?:noto|droid|dejavu|bitstreamvera|source|pt)serif)/i,
    name: 'Caladea',
    regular: { small: 467, capital: 667 },
    bold: { small: 484, capital: 667 },
  },
];

/** The font's file, relative to the fonts folder. */
export function lookalikeFile(baseFont: string, { bold, italic }: { bold: boolean; italic: boolean }) {
  const typeface = withoutSubsetTag(baseFont).replaceAll(' ', '');
  const name = LOOKALIKES.find(({ twins, relatives }) => twins.test(typeface) || relatives.test(typeface))?.name;
  const style = `${bold ? 'Bold' : ''}${italic ? 'Italic' : ''}` || 'Regular';
  return name && `${name.toLowerCase()}/${name}-${style}.ttf`;
}

/** `undefined` for all other fonts. */
export function lookalikeHeights(fontName: string): LetterHeights | undefined {
  return LOOKALIKES.find(({ name }) => fontName.startsWith(name))?.[/bold/i.test(fontName) ? 'bold' : 'regular'];
}
