/** A page's text as one string, and the way back from a range of it to the places on the page. */

import type { Quad } from '../geometry/quad.ts';
import type { PageTextItem } from './page-text-items.ts';
import { coveringQuad } from './text-item-quad.ts';

export interface TextSpan {
  /** Offsets in the page's text; `end` is exclusive. */
  start: number;
  end: number;
  item: PageTextItem;
}

export interface PageText {
  /** The items' strings one after another, with a newline where a line ends. */
  text: string;
  spans: TextSpan[];
}

export function indexTextItems(items: readonly PageTextItem[]): PageText {
  const spans: TextSpan[] = [];
  let text = '';
  for (const item of items) {
    if (item.str === undefined) continue;
    const start = text.length;
    text += item.str;
    if (item.str && item.transform && item.width !== undefined) spans.push({ start, end: text.length, item });
    if (item.hasEOL) text += '\n';
  }
  return { text, spans };
}

/** One quad for each item that the range touches. */
export function rangeQuads({ spans }: PageText, start: number, end: number, padding = 0): Quad[] {
  return spans
    .filter((span) => Math.max(start, span.start) < Math.min(end, span.end))
    .map((span) => {
      const from = Math.max(start, span.start) - span.start;
      const to = Math.min(end, span.end) - span.start;
      return coveringQuad(span.item, from, to, padding);
    });
}
