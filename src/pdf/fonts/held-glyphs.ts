/** What the readers of font files answer, whatever the format. */

export interface HeldGlyphs {
  /** For simple fonts; `name` is the glyph name that the PDF's encoding gives the code. */
  drawsCode(code: number, name: string | undefined): boolean;
  /** For composite fonts: by CID in a compact font, by glyph number in a TrueType font. */
  drawsGlyph(id: number): boolean;
  /** Glyph names by code, where the file brings an encoding. */
  encoding?: ReadonlyMap<number, string>;
}
