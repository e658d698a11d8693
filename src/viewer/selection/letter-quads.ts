/**
 * A selection measured by the page's own letters. The text that the pointer selects is set in a stand-in font, so its
 * letters lie beside those of the page by some points: enough for a stroke through one letter to go through the next.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { Quad } from '../../pdf/geometry/quad.ts';
import { joinQuads } from '../../pdf/text/join-quads.ts';
import { measuredTextItems } from '../../pdf/text/measured-text-items.ts';
import { textItemQuad } from '../../pdf/text/text-item-quad.ts';
import { type ItemPart, selectedItems } from './selected-items.ts';
import type { PageQuads } from './selection-quads.ts';

/** Not of vertical or mirrored text, whose boxes lie otherwise. */
const isMeasured = ({ item: { letterStops, dir, transform } }: ItemPart) =>
  letterStops && dir !== 'ttb' && transform[0] * transform[3] > transform[1] * transform[2];

async function quadsOnLetters(proxy: PDFDocumentProxy, { page, texts }: PageQuads): Promise<Quad[]> {
  if (!texts?.length) return [];
  const parts = selectedItems(texts, await measuredTextItems(await proxy.getPage(page)));
  return parts?.every(isMeasured) ? joinQuads(parts.map(({ item, start, end }) => textItemQuad(item, start, end))) : [];
}

/** Pages whose letters can't be told keep their quads. The result holds no nodes, as these go with their page. */
export const onLetters = (proxy: PDFDocumentProxy, parts: readonly PageQuads[]): Promise<PageQuads[]> =>
  Promise.all(
    parts.map(async (part) => {
      const quads = await quadsOnLetters(proxy, part).catch(() => []);
      return { page: part.page, quads: quads.length > 0 ? quads : part.quads };
    }),
  );
