/**
 * What a click or a drag selects, read from the pages themselves: while an edit swaps them, the window has no text that
 * could be selected.
 */

import type { Point } from '../../pdf/geometry/matrix.ts';
import { joinQuads } from '../../pdf/text/join-quads.ts';
import { measuredTextItems } from '../../pdf/text/measured-text-items.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { letterStops, textItemQuad, textSize } from '../../pdf/text/text-item-quad.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import type { SeenPlace } from './seen-place.ts';
import type { PageQuads } from './selection-quads.ts';

/** How far a text reaches below and above its baseline, as shares of its size. */
const [BELOW, ABOVE] = [0.3, 1];

interface Near {
  item: number;
  /** Where the point lies along the text, as a share of its width. */
  share: number;
  /** Times the text size. */
  beside: number;
  above: number;
}

const outside = (value: number, from: number, to: number) => Math.max(0, from - value, value - to);

function nearTo(item: PageTextItem, index: number, [px, py]: Point): Near[] {
  const { str, width, transform } = item;
  const [a, b, , , x, y] = transform;
  const scale = Math.hypot(a, b);
  if (!str.trim() || !width || !scale) return [];
  const size = textSize(item);
  const along = ((px - x) * a + (py - y) * b) / scale;
  const up = ((py - y) * a - (px - x) * b) / scale;
  const [beside, above] = [outside(along, 0, width) / size, outside(up / size, -BELOW, ABOVE)];
  return [{ item: index, share: along / width, beside, above }];
}

/** Its own line comes first, however far away in that the text is. */
const nearest = (items: readonly PageTextItem[], point: Point): Near | undefined =>
  items
    .flatMap((item, index) => nearTo(item, index, point))
    .toSorted((one, other) => one.above - other.above || one.beside - other.beside)[0];

/** The word around a letter, or all of the text after a third click. */
function chosenPart(text: string, letter: number, clicks: number): [start: number, end: number] {
  const word = clicks < 3 && new Intl.Segmenter('de', { granularity: 'word' }).segment(text).containing(letter);
  return word ? [word.index, word.index + word.segment.length] : [0, text.length];
}

/** As texts are counted in a selection: without the empty ones. */
async function textsOf(documentId: string, page: number): Promise<PageTextItem[]> {
  const proxy = getDocument(documentId)?.proxy;
  if (!proxy || page > proxy.numPages) return [];
  try {
    return (await measuredTextItems(await proxy.getPage(page))).filter(({ str }) => str);
  } catch (error) {
    // The next version of the document has taken its place meanwhile.
    if (getDocument(documentId)?.proxy === proxy) throw error;
    return textsOf(documentId, page);
  }
}

type Part = [item: number, start: number, end: number];

function quadsOfParts(page: number, items: readonly PageTextItem[], parts: readonly Part[]): PageQuads[] {
  const filled = parts.filter(([item, start, end]) => items[item].str.slice(start, end).trim());
  if (filled.length === 0) return [];
  const quads = joinQuads(filled.map(([item, start, end]) => textItemQuad(items[item], start, end)));
  const letters = filled.map(([item, start, end]) => ({ item, text: items[item].str, start, end }));
  return [{ page, quads, letters }];
}

/** Empty where no word was hit. */
export async function clickedText(documentId: string, { page, point }: SeenPlace, clicks: number) {
  const items = await textsOf(documentId, page);
  const hit = nearest(items, point);
  if (!hit || hit.above + hit.beside > 0) return [];
  const { str } = items[hit.item];
  const letter = letterStops(items[hit.item]).findLastIndex((stop) => stop <= hit.share);
  return quadsOfParts(page, items, [[hit.item, ...chosenPart(str, Math.min(letter, str.length - 1), clicks)]]);
}

function stopAt(item: PageTextItem, share: number): number {
  const off = letterStops(item).map((stop) => Math.abs(stop - share));
  return off.indexOf(Math.min(...off));
}

/** Empty where the drag began beside the text. With `isExact`, a little beside it is beside it. */
export async function draggedText(
  documentId: string,
  start: SeenPlace,
  end: SeenPlace,
  isExact: boolean,
): Promise<PageQuads[]> {
  const isForward = start.page <= end.page;
  const [first, last] = isForward ? [start, end] : [end, start];
  const found: PageQuads[] = [];
  for (let page = first.page; page <= last.page; page++) {
    const items = await textsOf(documentId, page);
    const places = [start, end].map((place) => (place.page === page ? nearest(items, place.point) : undefined));
    const [begun] = places;
    if (page === start.page && (!begun || begun.above > 1 || (isExact && begun.above + begun.beside > 0))) return [];
    const ends = places
      .flatMap((place) => (place ? [[place.item, stopAt(items[place.item], place.share)] as const] : []))
      .toSorted((one, other) => one[0] - other[0] || one[1] - other[1]);
    const from = page === first.page ? ends[0] : ([0, 0] as const);
    const to = page === last.page ? ends.at(-1) : ([items.length - 1, Number.POSITIVE_INFINITY] as const);
    if (!from || !to) continue;
    const parts = items.flatMap(({ str }, index): Part[] =>
      index < from[0] || index > to[0]
        ? []
        : [[index, index === from[0] ? from[1] : 0, index === to[0] ? Math.min(to[1], str.length) : str.length]],
    );
    found.push(...quadsOfParts(page, items, parts));
  }
  return found;
}
