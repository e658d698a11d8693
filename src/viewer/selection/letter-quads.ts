/**
 * A selection by the page's own letters, as everything that is written into a document needs it: beside them by some
 * points, a stroke through one letter goes through the next. Pages that were never drawn are read from the document.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { Quad } from '../../pdf/geometry/quad.ts';
import { joinQuads } from '../../pdf/text/join-quads.ts';
import { measuredTextItems } from '../../pdf/text/measured-text-items.ts';
import { type PageTextItem, pageTextItems } from '../../pdf/text/page-text-items.ts';
import { textItemQuad } from '../../pdf/text/text-item-quad.ts';
import { hasLetterPlaces, type ItemPart, markedItems, type SelectedLetters, selectedItems } from './selected-items.ts';
import type { CaretInfo } from './selection-caret.ts';
import type { PageQuads } from './selection-quads.ts';

const quadsOf = (parts: readonly ItemPart[]) =>
  joinQuads(parts.map(({ item, start, end }) => textItemQuad(item, start, end)));

/** None when the letters can't be told. */
export function quadsOnLetters(letters: readonly SelectedLetters[], items: readonly PageTextItem[]): Quad[] {
  const parts = selectedItems(letters, items);
  return parts?.every(hasLetterPlaces) ? quadsOf(parts) : [];
}

async function measure(proxy: PDFDocumentProxy, { page, quads, letters }: PageQuads): Promise<Quad[]> {
  const pdfPage = await proxy.getPage(page);
  if (quads.length > 0) return letters ? quadsOnLetters(letters, await measuredTextItems(pdfPage)) : [];
  const words = (await pageTextItems(pdfPage)).filter(({ str }) => str.trim());
  return quadsOf(words.map((item) => ({ item, start: 0, end: item.str.length })));
}

/** Pages whose letters can't be told keep their quads; those without text are left out. */
export async function onLetters(proxy: PDFDocumentProxy, parts: readonly PageQuads[]): Promise<PageQuads[]> {
  const found: PageQuads[] = [];
  // One after the other: what many pages draw takes more memory than there is.
  for (const part of parts) {
    const { page, quads } = part;
    const reading = measure(proxy, part);
    const exact = await (quads.length > 0 ? reading.catch(() => []) : reading);
    const best = exact.length > 0 ? exact : quads;
    if (best.length > 0) found.push({ page, quads: best });
  }
  return found;
}

/** The point between the page's own letters that a caret means. */
export async function caretOnLetters(
  proxy: PDFDocumentProxy,
  { page, point, letter }: CaretInfo,
): Promise<CaretInfo['point']> {
  const items = letter ? await measuredTextItems(await proxy.getPage(page)).catch(() => []) : [];
  const [part] = (letter && markedItems([letter], items)) ?? [];
  if (!part || !hasLetterPlaces(part)) return point;
  const { item, start } = part;
  const { str, width, letterStops = [], letterEnds = [] } = item;
  const [a, b, , , x, y] = item.transform;
  const along =
    ((/\S/.test(str[start - 1] ?? '') ? letterEnds[start - 1] : letterStops[start]) * width) / Math.hypot(a, b);
  return [x + along * a, y + along * b];
}
