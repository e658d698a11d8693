/** Logos and texts that stand on every slide. */

import type { SlideItem } from '../flow-document.ts';

/** Of the slide. Larger pictures are backgrounds, and text stands on plain paper here. */
const LARGEST_LOGO = 0.4;

export function withoutBackgrounds(items: readonly SlideItem[], width: number, height: number): SlideItem[] {
  return items.filter(({ kind, box }) => kind !== 'image' || box.w * box.h < LARGEST_LOGO * width * height);
}
