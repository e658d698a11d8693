/**
 * Where the selected letters really stand. The text that the pointer selects is set in a stand-in font, so its letters lie
 * beside those of the page by some points: enough for a first or last letter to stay readable.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { Quad } from '../../../pdf/geometry/quad.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { coveringQuad } from '../../../pdf/text/text-item-quad.ts';
import type { PageQuads, SelectedText } from '../../../viewer/selection/selection-quads.ts';
import { sparingNeighbours } from '../tight-lines.ts';
import { placedTextItems } from './placed-items.ts';

/** For letters that lean out of their box, as a share of the text size. */
const MARGIN = 0.06;
/** Each text item has one such element in the text layer, in the same order; the empty ones have none. */
const ITEM_ELEMENTS = 'span[dir]';

/** Whether `next` goes on in the same line, no further from the end than the text is high. */
function continues([x1, y1, , , x3, y3, endX, endY]: Quad, next: Quad): boolean {
  const [upX, upY] = [x1 - x3, y1 - y3];
  const height = Math.hypot(upX, upY);
  const isSameSize = Math.hypot(next[0] - next[4] - upX, next[1] - next[5] - upY) < 0.02 * height;
  const [gapX, gapY] = [next[4] - endX, next[5] - endY];
  const isAhead = (next[6] - endX) * upY - (next[7] - endY) * upX > 0;
  return (
    isSameSize && isAhead && Math.hypot(gapX, gapY) < height && Math.abs(gapX * upX + gapY * upY) < 0.02 * height ** 2
  );
}

function joinQuads(quads: readonly Quad[]): Quad[] {
  const lines: Quad[] = [];
  for (const quad of quads) {
    const line = lines.at(-1);
    if (line && continues(line, quad)) for (const index of [2, 3, 6, 7]) line[index] = quad[index];
    else lines.push([...quad]);
  }
  return lines;
}

/** Undefined when the text layer doesn't fit the items. */
function quadsOf(texts: readonly SelectedText[], items: readonly PageTextItem[]): Quad[] | undefined {
  const elements = [...(texts[0]?.node.parentElement?.closest('.textLayer')?.querySelectorAll(ITEM_ELEMENTS) ?? [])];
  const itemOf = new Map(items.filter(({ str }) => str).map((item, index) => [elements[index], item]));
  const quads: Quad[] = [];
  for (const { node, from, to } of texts) {
    const element = node.parentElement?.closest(ITEM_ELEMENTS);
    const item = element && itemOf.get(element);
    if (!item || item.str !== element.textContent) return undefined;
    const before = new Range();
    before.setStart(element, 0);
    before.setEnd(node, from);
    const start = before.toString().length;
    const end = start + to - from;
    if (item.str.slice(start, end).trim()) quads.push(coveringQuad(item, start, end, MARGIN));
  }
  return quads.length > 0 ? sparingNeighbours(joinQuads(quads), items) : undefined;
}

/** The selection with the quads of the page's own letters, where these can be told. */
export function onRealLetters(proxy: PDFDocumentProxy, parts: readonly PageQuads[]): Promise<PageQuads[]> {
  return Promise.all(
    parts.map(async ({ page, quads, texts = [] }) => ({
      page,
      quads: quadsOf(texts, await placedTextItems(await proxy.getPage(page))) ?? quads,
    })),
  );
}
