/** The rendering engine reports what stands close to a table's border on both sides as one text. */

import { type Glyph, glyphOrigin, isBlankGlyph } from '../../pdf/content/page-glyphs.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { LIST_MARKER_PATTERN } from '../../pdf/text/paragraphs.ts';
import type { Barriers } from '../../pdf/text/tables/rulings.ts';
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
    // A border may touch its text.
    return splitLine(line, glyphs, ({ end }, { x }) =>
      crossesVerticalRuling(barriers, end - 0.6, x + 0.6, line.origin[1], line.size),
    );
  });
}

/**
 * The lines, cut where a clip ends between two letters: spreadsheets cut off a text that is too long for its cell, and
 * the next cell's text follows at once. `clips` limits what the operations of those numbers show.
 */
export function splitAtClips(
  lines: readonly TextLine[],
  clips: ReadonlyMap<number, Rect>,
  readGlyphs: () => readonly Glyph[],
): TextLine[] {
  const endOfClip = ({ index }: ShownLetter['run']) => clips.get(index)?.[2] ?? Infinity;
  /** Some programs clip single letters to their own shape, which says nothing of cells. */
  const isSnug = ({ x, end, run }: ShownLetter, size: number) => {
    const [x1, y1, x2, y2] = clips.get(run.index) ?? [-Infinity, 0, 0, Infinity];
    return x1 > x - 0.1 * size && x2 > end - 0.1 * size && y2 - y1 < 1.35 * size;
  };
  const areas = [...new Map([...clips.values()].map((clip) => [clip.join(' '), clip])).values()];
  return lines.flatMap((line) => {
    const [left, y] = line.origin;
    const endsWithin = ([x1, y1, x2, y2]: Rect) =>
      x1 < left + line.width && x2 > left && x2 < left + line.width && y1 < y && y2 > y;
    if (line.dir[0] < 0.999 || !areas.some(endsWithin)) return line;
    return splitLine(
      line,
      readGlyphs(),
      (before, next) =>
        endOfClip(before.run) < next.x + 0.6 && endOfClip(next.run) > next.x + 0.6 && !isSnug(before, line.size),
      -Infinity,
    );
  });
}

/** Shares of the text size. No font's blank is as wide. */
const COLUMN_GAP = 0.62;
const NEARBY = 8;

/** The lines, cut where the next column of a table without borders begins: other rows have a gap there too. */
export function splitAtColumns(
  lines: readonly TextLine[],
  items: readonly PageTextItem[],
  readGlyphs: () => readonly Glyph[],
): TextLine[] {
  const startOf = (index: number) => items[index].transform[4];
  /** Where text begins behind a gap that stands out in its line, or at the line's start. */
  const starts = lines.map(({ items: parts, size, dir }) => {
    if (dir[0] < 0.999) return [];
    const gaps = parts.slice(1).map((part, index) => startOf(part) - startOf(parts[index]) - items[parts[index]].width);
    return gaps.flatMap((gap, index) => {
      const others = gaps.filter((_, other) => other !== index);
      return gap > COLUMN_GAP * size && others.every((other) => other < 0.6 * gap || other > COLUMN_GAP * size)
        ? startOf(parts[index + 1])
        : [];
    });
  });
  return lines.flatMap((line, at) => {
    const isColumn = (start: number) =>
      lines.filter((other, index) => {
        const distance = Math.abs(other.origin[1] - line.origin[1]);
        if (distance < 0.8 * line.size || distance > NEARBY * line.size) return false;
        return [other.origin[0], ...starts[index]].some((x) => Math.abs(x - start) < 0.4);
      }).length > 1;
    const columns = starts[at].filter(isColumn);
    if (columns.length === 0) return line;
    return splitLine(line, readGlyphs(), ({ end }, { x }) =>
      columns.some((start) => start > end && Math.abs(start - x) < 1),
    );
  });
}

/**
 * The lines, cut behind a list's bullet or number where the next line begins at the same place as the item's text: the
 * two are one paragraph, and the number stands before it.
 */
export function splitAtMarkers(lines: readonly TextLine[], readGlyphs: () => readonly Glyph[]): TextLine[] {
  return lines.flatMap((line) => {
    const { origin, dir, size, text, width } = line;
    if (dir[0] < 0.999 || !LIST_MARKER_PATTERN.test(text)) return line;
    const isNext = (other: TextLine) => {
      const [right, down] = [other.origin[0] - origin[0], origin[1] - other.origin[1]];
      const isBelow = down > 0.8 * size && down < 1.75 * size && Math.abs(other.size - size) < 0.12 * size;
      return (
        isBelow && right > 0.5 * size && right < Math.min(4 * size, width) && !LIST_MARKER_PATTERN.test(other.text)
      );
    };
    const next = lines.find(isNext);
    if (!next) return line;
    const parts = splitLine(line, readGlyphs(), (_, { x }) => Math.abs(x - next.origin[0]) < 0.1 * size);
    return parts.length === 2 && LIST_MARKER_PATTERN.test(`${parts[0].text} `) ? parts : line;
  });
}

interface ShownLetter {
  text: string;
  x: number;
  end: number;
  run: Glyph['run'];
}

/** `least`: how much room there is at a cut, in text sizes. */
function splitLine(
  line: TextLine,
  glyphs: readonly Glyph[],
  isCut: (before: ShownLetter, next: ShownLetter) => boolean,
  least = 0.1,
): TextLine[] {
  const [left, y] = line.origin;
  const letters = glyphs
    .filter((glyph) => !isBlankGlyph(glyph) && Math.abs(glyphOrigin(glyph)[1] - y) < 0.2 * line.size)
    .map((glyph) => ({
      text: glyph.text ?? '',
      x: glyphOrigin(glyph)[0],
      end: glyphOrigin(glyph)[0] + glyph.width,
      run: glyph.run,
    }))
    .filter(({ x, end }) => (x + end) / 2 > left && (x + end) / 2 < left + line.width)
    .sort((a, b) => a.x - b.x);
  const shown = [...line.text.matchAll(/\S/gu)].map(({ index }) => index);
  // A ligature is one glyph for several letters.
  const places: number[] = [];
  let count = 0;
  for (const { text } of letters) {
    places.push(shown[count]);
    count += Math.max(1, [...text.replace(/[\ufb00-\ufb06]/g, (sign) => sign.normalize('NFKC'))].length);
  }
  if (count !== shown.length && letters.length !== shown.length) return [line];
  const offsets = count === shown.length ? places : shown;
  const starts = letters.flatMap((letter, index) => {
    if (index === 0) return 0;
    const before = letters[index - 1];
    return letter.x - before.end > least * line.size && isCut(before, letter) ? index : [];
  });
  return starts.map((start, part) => {
    const next = starts[part + 1] ?? letters.length;
    const { x } = letters[start];
    const text = line.text.slice(offsets[start], offsets[next]).trimEnd();
    return { ...line, text, origin: [x, y], width: letters[next - 1].end - x };
  });
}
