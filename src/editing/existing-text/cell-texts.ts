/** The rendering engine reports what stands close to a table's border on both sides as one text. */

import { type Glyph, glyphOrigin, isBlankGlyph } from '../../pdf/content/page-glyphs.ts';
import type { Barriers } from '../../pdf/text/rulings.ts';
import { crossesVerticalRuling, type TextLine } from '../../pdf/text/text-lines.ts';

/** The lines, cut where a border runs between two of their letters. `readGlyphs` gives those of the page. */
export function splitAtBorders(
  lines: readonly TextLine[],
  barriers: Barriers | undefined,
  readGlyphs: () => readonly Glyph[],
): TextLine[] {
  if (!barriers) return [...lines];
  let glyphs: readonly Glyph[] | undefined;
  return lines.flatMap((line) => {
    const [x, y] = line.origin;
    const isCrossed = line.dir[0] > 0.999 && crossesVerticalRuling(barriers, x, x + line.width, y, line.size);
    if (!isCrossed) return line;
    glyphs ??= readGlyphs();
    return splitLine(line, barriers, glyphs);
  });
}

function splitLine(line: TextLine, barriers: Barriers, glyphs: readonly Glyph[]): TextLine[] {
  const [left, y] = line.origin;
  const letters = glyphs
    .filter((glyph) => !isBlankGlyph(glyph) && Math.abs(glyphOrigin(glyph)[1] - y) < 0.2 * line.size)
    .map((glyph) => ({ x: glyphOrigin(glyph)[0], end: glyphOrigin(glyph)[0] + glyph.width }))
    .filter(({ x, end }) => (x + end) / 2 > left && (x + end) / 2 < left + line.width)
    .sort((a, b) => a.x - b.x);
  const shown = [...line.text.matchAll(/\S/gu)].map(({ index }) => index);
  if (letters.length !== shown.length) return [line];
  const starts = letters.flatMap(({ x }, index) => {
    if (index === 0) return 0;
    const { end } = letters[index - 1];
    // A border may touch its text.
    const isBorder = x - end > 0.1 * line.size && crossesVerticalRuling(barriers, end - 0.6, x + 0.6, y, line.size);
    return isBorder ? index : [];
  });
  return starts.map((start, part) => {
    const next = starts[part + 1] ?? letters.length;
    const { x } = letters[start];
    const text = line.text.slice(shown[start], shown[next]).trimEnd();
    return { ...line, text, origin: [x, y], width: letters[next - 1].end - x };
  });
}
