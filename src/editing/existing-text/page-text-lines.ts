/** A page's text as its editors need it, read once for each version of the document. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { loadPageSlots } from '../../forms/slots/page-slots.ts';
import { joinBrokenLines } from '../../pdf/text/broken-lines.ts';
import { type PageTextItem, pageTextContent } from '../../pdf/text/page-text-items.ts';
import type { Rulings } from '../../pdf/text/rulings.ts';
import { groupTextLines, type TextLine } from '../../pdf/text/text-lines.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { isDrawnByOwnText, loadOwnTexts, type PlacedOwnText } from '../own-text/own-text-hits.ts';

export interface PageTextLines {
  /** Without the program's own texts. */
  lines: TextLine[];
  /** What the lines' item numbers count. Those of own texts are blank. */
  items: PageTextItem[];
  /** The number of the item behind each text element of the page's text layer. */
  elements: number[];
  /** CSS family by font name of the items. */
  families: Map<string, string>;
  /** Borders between which a paragraph stays; none when they weren't found. */
  barriers?: Rulings;
  ownTexts: PlacedOwnText[];
}

const pagesOfDocument = new WeakMap<PDFDocumentProxy, Map<number, Promise<PageTextLines>>>();

export function loadPageTextLines(document: OpenDocument, page: number): Promise<PageTextLines> {
  const pages = pagesOfDocument.get(document.proxy) ?? new Map<number, Promise<PageTextLines>>();
  pagesOfDocument.set(document.proxy, pages);
  const known = pages.get(page) ?? readPageTextLines(document, page);
  pages.set(page, known);
  return known;
}

async function readPageTextLines(document: OpenDocument, page: number): Promise<PageTextLines> {
  const [content, barriers, ownTexts] = await Promise.all([
    document.proxy.getPage(page).then(pageTextContent),
    loadPageSlots(document, page).then(
      ({ rules }) => rules,
      () => undefined,
    ),
    loadOwnTexts(document, page).catch(() => []),
  ]);
  const items = content.items.map((item) => (isDrawnByOwnText(ownTexts, item) ? { ...item, str: '' } : item));
  const elements = content.items.flatMap(({ str }, index) => (str ? [index] : []));
  const families = new Map(Object.entries(content.styles).map(([font, { fontFamily }]) => [font, fontFamily]));
  return {
    lines: joinBrokenLines(groupTextLines(items, barriers), barriers),
    items,
    elements,
    families,
    barriers,
    ownTexts,
  };
}
