/** Text items with the colour and font in which they are written into a Word file or onto a slide. */

import { rgbBytesToHex } from '../../pdf/geometry/colors.ts';
import type { MarkableItem } from '../../pdf/text/raised-marks.ts';
import type { ExportFont } from './fonts/export-fonts.ts';
import type { InkSample } from './ink-sample.ts';
import { itemSize, type SeenItem } from './seen-page.ts';

export interface SampledItem extends SeenItem {
  ink: InkSample;
}

export interface InkedItem extends MarkableItem {
  /** RRGGBB. */
  color: string;
  pale: boolean;
  /** A line runs through it. */
  struck?: boolean;
  font: ExportFont;
}

const NEAR_BLACK = 0x2f;
/** Measured colours whose parts differ by no more than this are one colour; else every word would be a run. */
const SAME_COLOR = 20;

export const sumOf = (items: readonly SampledItem[], value: (item: SampledItem) => number) =>
  items.reduce((sum, item) => sum + value(item), 0);

export function byFont(items: readonly SampledItem[]): SampledItem[][] {
  const groups = new Map<string, SampledItem[]>();
  for (const item of items) (groups.get(item.fontName) ?? groups.set(item.fontName, []).get(item.fontName)!).push(item);
  return [...groups.values()];
}

/** Recognised text is invisible, but where a watermark crosses it, it seems to have the watermark's ink. */
function visibleItems(items: readonly SampledItem[]): SampledItem[] {
  const hiddenUpTo = new Map<string, number>();
  for (const group of byFont(items)) {
    const hidden = group.filter(({ ink }) => !ink.color);
    if (hidden.length <= group.length / 2) continue;
    const largest = hidden.reduce((size, item) => Math.max(size, itemSize(item)), 0);
    hiddenUpTo.set(group[0].fontName, 1.5 * largest);
  }
  const isHiddenToo = (item: SampledItem) => item.ink.pale && itemSize(item) <= (hiddenUpTo.get(item.fontName) ?? 0);
  return items.filter((item) => item.ink.color && !isHiddenToo(item));
}

/** Items with much ink are measured best, so they set the page's colours. */
function pageColors(items: readonly SampledItem[], blacken: boolean): Map<SampledItem, string> {
  const palette: number[][] = [];
  const colors = new Map<SampledItem, string>();
  for (const item of items.toSorted((a, b) => b.ink.dark - a.ink.dark)) {
    const measured = item.ink.color!;
    let color = palette.find((known) => known.every((part, index) => Math.abs(part - measured[index]) <= SAME_COLOR));
    if (!color) {
      color = measured;
      palette.push(color);
    }
    const isBlack = blacken && color.every((part) => part <= NEAR_BLACK);
    colors.set(item, isBlack ? '000000' : rgbBytesToHex(color)!.slice(1).toUpperCase());
  }
  return colors;
}

interface InkOptions {
  /** By font id, for the items that can be seen. */
  fontsOf: (items: readonly SampledItem[]) => ReadonlyMap<string, ExportFont>;
  /** Nearly black is black, as in a document that is written on. */
  blacken: boolean;
}

/** Leaves out what can't be seen. */
export function inkItems(sampled: readonly SampledItem[], { fontsOf, blacken }: InkOptions): InkedItem[] {
  const items = visibleItems(sampled);
  const colors = pageColors(items, blacken);
  const fonts = fontsOf(items);
  const fontOf = ({ fontName, heavy }: SampledItem) => {
    const font = fonts.get(fontName)!;
    return heavy ? { ...font, bold: true } : font;
  };
  return items.map((item) => ({
    ...item,
    color: colors.get(item)!,
    pale: item.ink.pale,
    font: fontOf(item),
  }));
}
