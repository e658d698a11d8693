/**
 * Where the selected letters really stand. The text that the pointer selects is set in a stand-in font, so its letters lie
 * beside those of the page by some points: enough for a first or last letter to stay readable.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { Quad } from '../../../pdf/geometry/quad.ts';
import { joinQuads } from '../../../pdf/text/join-quads.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { coveringQuad } from '../../../pdf/text/text-item-quad.ts';
import { isPageInView } from '../../../viewer/registry.ts';
import { type SelectedLetters, selectedItems } from '../../../viewer/selection/selected-items.ts';
import type { PageQuads } from '../../../viewer/selection/selection-quads.ts';
import { fittingLetters } from '../fitting-letters.ts';
import { fitToPrint } from '../printed-words.ts';
import { placedTextItems } from './placed-items.ts';

/** For letters that lean out of their box, as a share of the text size. */
const MARGIN = 0.06;

/** Undefined when the letters can't be told. */
function quadsOf(selected: readonly SelectedLetters[], items: readonly PageTextItem[]): Quad[] | undefined {
  const parts = selectedItems(selected, items);
  if (!parts?.length) return undefined;
  const quads = parts.map(({ item, start, end }) => coveringQuad(item, start, end, MARGIN));
  return fittingLetters(joinQuads(quads), items);
}

function wholePage(items: readonly PageTextItem[]): Quad[] {
  const words = items.filter(({ str }) => str.trim());
  return fittingLetters(joinQuads(words.map((item) => coveringQuad(item, 0, item.str.length, MARGIN))), items);
}

/** `isSure` is false where the text of a scan lies so far beside its print that the marks may miss it. */
export interface MarkedLetters extends PageQuads {
  isSure: boolean;
}

/**
 * The selection with the quads of the page's own letters, where these can be told. Fails when a page that was never drawn
 * can't be read.
 */
export async function onRealLetters(
  { proxy, doc }: { proxy: PDFDocumentProxy; doc: PDFDocument },
  parts: readonly PageQuads[],
): Promise<MarkedLetters[]> {
  const marked: MarkedLetters[] = [];
  // One after the other, because the pictures of many scanned pages need more memory than there is.
  for (const { page, quads, letters: selected = [] } of parts) {
    const reading = proxy.getPage(page).then(placedTextItems);
    const items = quads.length === 0 ? await reading : await reading.catch(() => []);
    const letters = quads.length === 0 ? wholePage(items) : (quadsOf(selected, items) ?? quads);
    const [fitted] = await fitToPrint({ proxy, doc }, page, [letters], items);
    if (!isPageInView(proxy, page)) (await proxy.getPage(page)).cleanup();
    if (fitted.quads.length > 0) marked.push({ page, ...fitted });
  }
  return marked;
}
