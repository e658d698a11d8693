/** The text of pages as one string each: what search, export and compare look through. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type PageTextItem, readTextContent } from '../../pdf/text/page-text-items.ts';

const textsOf = new WeakMap<PDFDocumentProxy, Promise<string>[]>();

/** The items' strings one after another, with a newline where a line ends. */
export function joinTextItems(items: readonly Pick<PageTextItem, 'str' | 'hasEOL'>[]): string {
  return items.map(({ str, hasEOL }) => (hasEOL ? `${str}\n` : str)).join('');
}

async function readPageText(proxy: PDFDocumentProxy, page: number): Promise<string> {
  return joinTextItems((await readTextContent(await proxy.getPage(page))).items);
}

/** `page` is 1-based. Read once per engine document; fails for a page that can't be read. */
export function getPageText(proxy: PDFDocumentProxy, page: number): Promise<string> {
  let texts = textsOf.get(proxy);
  if (!texts) {
    texts = [];
    textsOf.set(proxy, texts);
  }
  texts[page] ??= readPageText(proxy, page);
  return texts[page];
}

/** The texts of all pages in order. `onPage` gets the number of each page once it is read. */
export async function getAllPageTexts(proxy: PDFDocumentProxy, onPage?: (page: number) => void): Promise<string[]> {
  const texts: string[] = [];
  for (let page = 1; page <= proxy.numPages; page++) {
    texts.push(await getPageText(proxy, page));
    onPage?.(page);
  }
  return texts;
}
