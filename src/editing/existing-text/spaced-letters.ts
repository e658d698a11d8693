/** Headings whose letters stand far apart: the rendering engine may take the gaps between them for blanks. */

import { median } from '../../formats/arithmetic.ts';
import { type Glyph, glyphOrigin, isBlankGlyph } from '../../pdf/content/page-glyphs.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';

/** Signs of a formula and numbers in a row stand apart on purpose. */
const SPACED = /(?<!\S)\p{L}(?:\s\p{L}){2,}(?!\S)/u;
/** How much wider than the gaps between letters one between words is, in text sizes. */
const WORD_GAP = 0.15;
/** Letters further apart stand in boxes or columns of their own. */
const WIDEST_GAP = 0.5;

/** The lines with whole words in place of single letters. `readGlyphs` gives the letters of the page. */
export function withWholeWords(
  lines: readonly TextLine[],
  readGlyphs: () => readonly Glyph[],
  items: readonly PageTextItem[] = [],
): TextLine[] {
  return lines.map((line) => {
    if (SPACED.test(line.text)) return joinLetters(line, readGlyphs());
    const gap = Math.min(...line.items.map((index) => (items[index]?.str.trim() ? (items[index].letterGap ?? 0) : 1)));
    return gap > 0 && gap < 1 ? { ...line, letterGap: gap * line.size } : line;
  });
}

function joinLetters(line: TextLine, glyphs: readonly Glyph[]): TextLine {
  const { origin, dir, size, text, width } = line;
  const [ux, uy] = dir;
  const placed = glyphs
    .map((glyph) => {
      const [dx, dy] = glyphOrigin(glyph).map((value, axis) => value - origin[axis]);
      return { glyph, x: ux * dx + uy * dy, y: ux * dy - uy * dx };
    })
    .filter(({ glyph, x, y }) => Math.abs(y) < 0.2 * size && x + glyph.width / 2 > 0 && x + glyph.width / 2 < width)
    .sort((a, b) => a.x - b.x);
  const shown = placed.filter(({ glyph }) => !isBlankGlyph(glyph));
  const letters = [...text.matchAll(/\S/gu)];
  if (shown.length !== letters.length) return line;
  const gaps = shown.slice(1).map(({ x }, index) => x - shown[index].x - shown[index].glyph.width);
  const isLone = (index: number) =>
    [-1, 1].every((side) => !text[letters[index].index + (side < 0 ? -1 : letters[index][0].length)]?.trim());
  const usual = median(gaps.filter((_, index) => isLone(index) && isLone(index + 1))) ?? 0;
  if (usual > WIDEST_GAP * size) return line;
  const hasBlank = (index: number) =>
    placed.slice(placed.indexOf(shown[index]) + 1, placed.indexOf(shown[index + 1])).length > 0;
  const joined = letters.map(([letter], index) => {
    const isParted = index > 0 && !text[letters[index].index - 1].trim();
    if (!isParted) return letter;
    const areWords = !isLone(index) && !isLone(index - 1);
    return areWords || hasBlank(index - 1) || gaps[index - 1] > usual + WORD_GAP * size ? ` ${letter}` : letter;
  });
  return { ...line, text: joined.join(''), letterGap: usual };
}
