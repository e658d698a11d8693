/**
 * Patches of the engine's worker for composite fonts of which the PDF doesn't say what their letters are. Their codes are
 * mostly the numbers of glyphs, so that "Straße" reads as "6WUD¡H" and nobody finds it.
 */

import { find, pattern } from './engine-patterns.mjs';

/** What the functions that follow write for a glyph that nobody can name: a code that no reader takes for text. */
const UNKNOWN = '\\u0001';

/**
 * Gives such a font the letters of `letterOf(glyph)`. Where there are none at all, its codes may still be characters, unless
 * glyphs are drawn where Unicode has none.
 */
const NAMING = `
function nameGlyphs(properties, letterOf, isDrawn) {
  const { cMap, cidToGidMap, toUnicode } = properties;
  if (properties.hasIncludedToUnicodeMap || properties.isInternalFont || !(toUnicode instanceof IdentityToUnicodeMap)) return;
  const texts = new CharCodeMap();
  const unnamed = [];
  cMap.forEach((code, cid) => {
    if (typeof cid !== 'number') return;
    const glyph = cidToGidMap?.size ? cidToGidMap.get(cid) : cid;
    const letter = glyph > 0 && letterOf(glyph);
    if (letter) texts.set(code, letter);
    else if (glyph > 0 && isDrawn(glyph)) unnamed.push(code);
  });
  const isNumbered = cMap instanceof IdentityCMap && !cidToGidMap?.size && unnamed.some((code) => code > 3 && code < 32);
  if (texts.size === 0 && !isNumbered) return;
  for (const code of unnamed) texts.set(code, '${UNKNOWN}');
  properties.toUnicode = new ToUnicodeMap(texts);
}
function letterOfName(name, names) {
  const letters = String(name ?? '').split('.')[0].split('_').map((part) => getUnicodeForGlyph(part, names));
  return letters.every((letter) => letter > 0) ? String.fromCodePoint(...letters) : undefined;
}
function lettersInTable({ platformId, mappings }) {
  const letters = new Map();
  // Some programs write a table that repeats the numbers of the glyphs.
  if (mappings.every(({ charCode, glyphId }) => charCode === glyphId)) return letters;
  const macintosh = new TextDecoder('macintosh');
  for (const { charCode, glyphId } of mappings) {
    if (charCode < 32 || letters.has(glyphId)) continue;
    letters.set(glyphId, platformId === 1 ? macintosh.decode(Uint8Array.of(charCode)) : String.fromCodePoint(charCode));
  }
  return letters;
}`;

/** The font file itself tells the letters of its glyphs, in a table of codes or by their names. */
export function withNamedGlyphs(worker) {
  const [, glyphNames] = find(worker, pattern('=ID();for(let ID=0;ID<256;ID++){let ID;ID=this.differences.has('));
  const [reading] = find(worker, /function readCmapTable\(.*?\}(?=\([\w$]+\.cmap,[\w$]+,this\.isSymbolicFont)/s);
  const [, tables, file, properties, count] = find(
    worker,
    pattern('}(ID.cmap,ID,this.isSymbolicFont,ID.hasEncoding,ID),'),
  );
  const [mapped] = find(worker, pattern('ID.size||ID.set(0,0);'));
  const [inNames] = find(
    worker,
    pattern('else for(ID=0;ID<ID.charStrings.count;ID++){ID=ID.charCodeOf(ID);ID.set(ID,ID)}return ID}'),
  );
  return `${worker
    .replace(reading, () => 'readCmapTable')
    .replace(
      mapped,
      () => `if (${properties}.composite) {
        const letters = lettersInTable(readCmapTable(${tables}.cmap, ${file}, false, true, ${count}));
        const names = ${glyphNames}();
        nameGlyphs(${properties}, (glyph) => letters.get(glyph) ?? letterOfName(${properties}.glyphNames?.[glyph], names), hasGlyph);
      }
      ${mapped}`,
    )
    .replace(inNames, () =>
      inNames.replace(
        'return',
        () => `const names = ${glyphNames}();
        const glyphs = this.cff.charset.charset;
        const isNamed = !this.cff.isCIDFont;
        nameGlyphs(
          this.properties,
          (glyph) => isNamed && letterOfName(glyphs[glyph], names),
          (glyph) => (isNamed ? this.hasGlyphId(glyph) : glyphs.includes(glyph)),
        );
        return`,
      ),
    )}${NAMING}${reading}`;
}
