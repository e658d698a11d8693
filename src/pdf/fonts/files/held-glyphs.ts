/** What the readers of font files answer, whatever the format. */

import type { Outline } from './program-outlines.ts';

export interface HeldGlyphs {
  /** For simple fonts; `name` is the glyph name that the PDF's encoding gives the code. */
  drawsCode(code: number, name: string | undefined): boolean;
  /** For composite fonts: by CID in a compact font, by glyph number in a TrueType font. */
  drawsGlyph(id: number): boolean;
  /** In thousandths of the size; `undefined` for a glyph that is put together from others. */
  outlineOfCode?(code: number, name: string | undefined): Outline | undefined;
  outlineOfGlyph?(id: number): Outline | undefined;
  /** TrueType files: the number of the glyph that readers show for the code, 0 for none. */
  glyphOfCode?(code: number, name: string | undefined): number;
  /** In thousandths of the size; `undefined` for a glyph that isn't there, NaN where only drawing it would tell. */
  widthOfName?(name: string): number | undefined;
  widthOfGlyph?(id: number): number | undefined;
  /** By how much readers disagree about stated widths: some take the number that these are relative to as a whole one. */
  widthDoubt?: number;
  /** What the file says of itself; compact and Type 1 files leave that to their names. */
  style?: { bold: boolean; italic: boolean };
  /** Of compact and Type 1 files: the names of all glyphs, or their CIDs. */
  glyphs?: readonly (string | number)[];
  /** Glyph names by code, where the file brings an encoding. */
  encoding?: ReadonlyMap<number, string>;
}
