/** Bullets that stand apart from their texts, as most word processors and browsers set them: who deletes the text means them too. */

import type { OldLine } from './line-letters.ts';
import type { OldParagraph } from './old-paragraph.ts';
import { boxInFrame } from './text-page.ts';

/** No numbers, which may count the rows of a table, no dashes and no boxes to tick. Letters of symbol fonts are bullets. */
const BULLET = /^[•‣◦▪●○∙⁃▶►▷▸➢➤❖◆◇\uf020-\uf0ff]$/;

/** Adds them to what is taken off the page with the paragraph. */
export function withBullets(paragraph: OldParagraph): OldParagraph {
  const { page, lines, followers } = paragraph;
  const isBefore = ({ left, size }: OldLine, end: number) => end < left && end > left - 3 * size;
  const signs = page.glyphs.filter(({ text = '', isAlong }) => isAlong && BULLET.test(text));
  const dots = page.scene.shapes
    .filter(({ isCurved, filled, isBlank }) => isCurved && filled && !isBlank)
    .map((shape) => ({ shape, box: boxInFrame(page, shape.points) }));
  return {
    ...paragraph,
    lines: lines.map((line) => {
      const own = signs.filter(
        ({ x, y, width }) => Math.abs(y - line.y) < 0.2 * line.size && isBefore(line, x + width),
      );
      return { ...line, glyphs: [...line.glyphs, ...own] };
    }),
    followers: [
      ...followers,
      ...lines.flatMap((line) => {
        const { y, size, letters } = line;
        const isDot = ({ x1, x2, y1, y2 }: (typeof dots)[0]['box']) =>
          isBefore(line, x2) && Math.max(x2 - x1, y2 - y1) < 0.5 * size && y1 > y && y2 < y + 0.7 * size;
        return dots
          .filter(({ box }) => isDot(box))
          .map(({ shape }) => ({
            kind: 'background' as const,
            shape,
            letters: new Set(letters),
            margins: [0, 0, 0, 0] as [number, number, number, number],
          }));
      }),
    ],
  };
}
