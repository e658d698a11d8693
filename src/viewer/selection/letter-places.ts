/**
 * Between which letters of the page a pointer stands. The text that it selects is set in a stand-in font, whose letters lie
 * beside those of the page by some points: a word dragged over exactly would lose its last letter, or take the next one.
 */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { type PageView, pageViewAround, viewerAround } from '../registry.ts';
import { hasLetterPlaces, markedItems, textPlace } from './selected-items.ts';
import { clientToPdf } from './selection-quads.ts';

/** By the page's text layer. Null while they are being measured, empty where that failed. */
const measured = new WeakMap<Element, readonly PageTextItem[] | null>();

export const measuredLetters = (layer: Element) => measured.get(layer);

/** Takes about as long as drawing the page. */
export async function measureLetters(page: PageView | undefined): Promise<void> {
  const layer = page?.div.querySelector('.textLayer');
  if (!page?.pdfPage || !layer || measured.has(layer)) return;
  measured.set(layer, null);
  const { measuredTextItems } = await import('../../pdf/text/measured-text-items.ts');
  measured.set(layer, await measuredTextItems(page.pdfPage).catch(() => []));
}

type Place = [text: Text, offset: number];

/** In the window. */
type Point = Pick<DOMPointReadOnly, 'x' | 'y'>;

/** The place that the pointer means instead of the one in the selectable text; that one where the letters aren't known. */
function placeByLetters([text, offset]: Place, pointer: Point): Place {
  const layer = text.parentElement?.closest('.textLayer');
  const page = layer && pageViewAround(viewerAround(layer), layer);
  const found = page && textPlace(text, offset);
  const [part] = (found && markedItems([found.letter], measured.get(layer) ?? [])) ?? [];
  if (!page || !part || !hasLetterPlaces(part)) return [text, offset];
  const { transform, width, letterStops = [] } = part.item;
  const [a, b, , , x, y] = transform;
  const [px, py] = clientToPdf(page, pointer.x, pointer.y);
  const along = ((px - x) * a + (py - y) * b) / Math.hypot(a, b) / width;
  // Beside the text, the end of its line is meant.
  if (along < 0 || along > 1) return [text, offset];
  const off = letterStops.map((stop) => Math.abs(stop - along));
  return found!.at(off.indexOf(Math.min(...off)));
}

/** After a drag from one point of the window to another. */
export function selectByLetters(start: Point, end: Point): void {
  const selection = getSelection()!;
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
  if (selection.isCollapsed || !(anchorNode instanceof Text) || !(focusNode instanceof Text)) return;
  const from = placeByLetters([anchorNode, anchorOffset], start);
  const to = placeByLetters([focusNode, focusOffset], end);
  if (from[0] !== to[0] || from[1] !== to[1]) selection.setBaseAndExtent(...from, ...to);
}
