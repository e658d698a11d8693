/** The lines of selected pages that were never drawn, read from the document itself. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { joinQuads } from '../../pdf/text/join-quads.ts';
import { pageTextItems } from '../../pdf/text/page-text-items.ts';
import { textItemQuad } from '../../pdf/text/text-item-quad.ts';
import type { PageQuads } from './selection-quads.ts';

/** The selection with the quads of all its pages. Those without text are left out. */
export async function withUndrawnPages(proxy: PDFDocumentProxy, parts: readonly PageQuads[]): Promise<PageQuads[]> {
  const read = parts.map(async (part) => {
    if (part.quads.length > 0) return part;
    const words = (await pageTextItems(await proxy.getPage(part.page))).filter(({ str }) => str.trim());
    return { page: part.page, quads: joinQuads(words.map((item) => textItemQuad(item, 0, item.str.length))) };
  });
  return (await Promise.all(read)).filter(({ quads }) => quads.length > 0);
}
