/** The text outside the marked areas, laid over the page's picture so that it can still be found and copied. */

import type { PDFDocument, PDFFont, PDFRef } from '@cantoo/pdf-lib';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import { type Quad, quadRect } from '../../pdf/geometry/quad.ts';
import { growRect, type Rect, rectsOverlap } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { letterStops, textItemQuad } from '../../pdf/text/text-item-quad.ts';
import { InvisibleFonts } from '../../pdf/typesetting/invisible-fonts.ts';
import { isSlanted } from './slanted-text.ts';

/** By how much an area may reach into a letter's box without taking the letter: in points, and as a share of its size. */
const HAIR = { least: 0.5, share: 0.03 };
/** What such a letter's box has to lose on every side, as a share of it. */
const SLANTED_EDGE = 0.35;
/** The same for hidden text, as a share of its size. */
const HIDDEN_EDGE = 0.15;
/**
 * From the baseline to the top of a capital, as shares of the box's height. In tight lines a mark reaches over the
 * tails and the dots of its neighbours, which can still be read.
 */
const BODY = [0.21, 0.83] as const;

/** `touched` letters leave the text too, though they may still show: the line above a mark often reaches into it. */
type Fate = 'kept' | 'touched' | 'covered';

export interface SortedItem {
  item: PageTextItem;
  /** One for each UTF-16 unit of the item's string. */
  fates: Fate[];
}

function bodyOf(quad: Quad): Rect {
  const [aboveX, aboveY, , , belowX, belowY] = quad;
  const [bottom, top] = BODY;
  const lowered = [aboveX - belowX, aboveY - belowY].map((up) => (1 - top) * up);
  const raised = [aboveX - belowX, aboveY - belowY].map((up) => bottom * up);
  return quadRect(quad.map((at, index) => (index < 4 ? at - lowered[index % 2] : at + raised[index % 2])));
}

/** What a mark has to reach to take the letter from the text. */
function heartOf(quad: Quad, { wordReach, transform: [, , c, d] }: PageTextItem): Rect {
  // The box around a slanted letter reaches far into its neighbours.
  const box = quadRect(quad);
  if (isSlanted(quad)) return growRect(box, -SLANTED_EDGE * Math.min(box[2] - box[0], box[3] - box[1]));
  // Marks on hidden text reach further up and down, into lines that stay.
  const size = Math.hypot(c, d);
  return growRect(bodyOf(quad), -(wordReach ? HIDDEN_EDGE * size : Math.max(HAIR.least, HAIR.share * size)));
}

function fateOf(quad: Quad, item: PageTextItem, areas: readonly Rect[]): Fate {
  const [left, bottom, right, top] = quadRect(quad);
  const [x, y] = [(left + right) / 2, (bottom + top) / 2];
  if (areas.some(([x1, y1, x2, y2]) => x >= x1 && x <= x2 && y >= y1 && y <= y2)) return 'covered';
  const heart = heartOf(quad, item);
  return areas.some((area) => rectsOverlap(heart, area)) ? 'touched' : 'kept';
}

/** Letters that a clip hides have no width. What isn't seen in the page's picture isn't kept as its text either. */
const isCutOff = (letter: string, from: number, to: number) => to <= from && !/[\s\p{M}]/u.test(letter);

export function sortLetters(items: readonly PageTextItem[], areas: readonly Rect[]): SortedItem[] {
  return items.map((plain) => {
    const item = { ...plain, letterStops: letterStops(plain) };
    const whole = growRect(quadRect(textItemQuad(item, 0, item.str.length)), 1);
    const near = areas.filter((area) => rectsOverlap(whole, area));
    const fates: Fate[] = [];
    for (const letter of item.str) {
      const start = fates.length;
      const end = start + letter.length;
      const fate = near.length > 0 ? fateOf(textItemQuad(item, start, end), item, near) : 'kept';
      const isGone = fate === 'kept' && isCutOff(letter, item.letterStops[start], item.letterStops[end]);
      for (let unit = 0; unit < letter.length; unit++) fates.push(isGone ? 'touched' : fate);
    }
    return { item, fates };
  });
}

/** From where to where letters follow each other that stay. */
function keptRuns(fates: readonly Fate[]): [start: number, end: number][] {
  const runs: [number, number][] = [];
  for (let start = fates.indexOf('kept'), end = 0; start >= 0; start = fates.indexOf('kept', end)) {
    end = start;
    while (fates[end] === 'kept') end++;
    runs.push([start, end]);
  }
  return runs;
}

/**
 * On a scan that lies askew each recognised word stands on a line of its own, and stays there: a mark on it, now or later,
 * lies where the word is printed.
 */
function linesOf({ str, wordReach, letterRises }: PageTextItem, run: [start: number, end: number]) {
  if (!wordReach || !letterRises?.some((rise) => rise !== letterRises[0])) return [{ run, rise: 0 }];
  return Array.from(str.slice(...run).matchAll(/\s*\S+\s*/g), ({ 0: word, index }) => {
    const start = run[0] + index;
    return { run: [start, start + word.length] as const, rise: letterRises[start + word.search(/\S/)] };
  });
}

export class InvisibleText {
  private readonly fonts: InvisibleFonts;

  constructor(doc: PDFDocument, font: PDFFont) {
    this.fonts = new InvisibleFonts(doc, font);
  }

  /** No lines when no text remains. */
  operators(sorted: readonly SortedItem[]): { lines: string[]; fonts: Record<string, PDFRef> } {
    const fonts: Record<string, PDFRef> = { F0: this.fonts.ref('F0') };
    const lines: string[] = [];
    for (const { item, fates } of sorted) {
      const [a, b, c, d, x, y] = item.transform;
      const size = Math.hypot(c, d) || 1;
      const [dx, dy] = [a, b].map((part) => part / (Math.hypot(a, b) || 1));
      const stops = letterStops(item);
      const runs = item.width ? keptRuns(fates) : [];
      for (const { run, rise } of runs.flatMap((run) => linesOf(item, run))) {
        const [start, end] = run;
        const text = item.str.slice(start, end);
        if (!text.trim()) continue;
        const { name, codes, width } = this.fonts.encode(text);
        fonts[name] = this.fonts.ref(name);
        const stretch = (100 * item.width * (stops[end] - stops[start])) / (width * size || 1);
        const along = item.width * (item.dir === 'rtl' ? 1 - stops[end] : stops[start]);
        const place = [x + dx * along - dy * rise, y + dy * along + dx * rise];
        const matrix = [dx, dy, -dy, dx, ...place].map(formatPdfNumber).join(' ');
        lines.push(`/${name} ${formatPdfNumber(size)} Tf ${formatPdfNumber(stretch)} Tz ${matrix} Tm <${codes}> Tj`);
      }
    }
    return { lines: lines.length > 0 ? ['BT', '3 Tr', ...lines, 'ET'] : [], fonts };
  }
}
