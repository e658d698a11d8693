/** The text of pages as one string each: what search, export and compare look through. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type PageTextItem, readTextContent } from '../../pdf/text/page-text-items.ts';
import { type NewEntry, type TypedText, typedTexts } from '../../pdf/text/typed-text.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { TYPED } from './find-hits.ts';
import { readWithoutWaiting } from './spare-reader.ts';

interface PageText {
  text: string;
  typed: TypedText[];
  isBare: boolean;
  isScan?: Promise<boolean>;
}

const textsOf = new WeakMap<PDFDocumentProxy, Promise<PageText>[]>();

/** The items' strings one after another, with a newline where a line ends. */
export function joinTextItems(items: readonly Pick<PageTextItem, 'str' | 'hasEOL'>[]): string {
  return items.map(({ str, hasEOL }) => (hasEOL ? `${str}\n` : str)).join('');
}

function readPageText(proxy: PDFDocumentProxy, page: number): Promise<PageText> {
  return readWithoutWaiting(proxy, async (document) => {
    const read = await document.getPage(page);
    const [{ items, isBare }, typed] = await Promise.all([readTextContent(read), typedTexts(read).catch(() => [])]);
    return { text: joinTextItems(items).replaceAll(TYPED, ' '), typed, isBare };
  });
}

/** The engine keeps apart what the person has typed since the file was opened. */
function withTyped({ annotationStorage }: PDFDocumentProxy, { text, typed }: PageText): string {
  const entries = typed.map(({ id, shown }) => shown(annotationStorage.getRawValue(id) as NewEntry | undefined).trim());
  return [text, ...entries.filter(Boolean)].join(TYPED);
}

function textsOfDocument(proxy: PDFDocumentProxy): Promise<PageText>[] {
  let texts = textsOf.get(proxy);
  if (!texts) {
    texts = [];
    textsOf.set(proxy, texts);
  }
  return texts;
}

/**
 * The page's text, and behind it what was typed into its fields and text boxes, `TYPED` before each. `page` is 1-based.
 * Read once per engine document; fails for a page that can't be read.
 */
export async function getPageText(proxy: PDFDocumentProxy, page: number): Promise<string> {
  const texts = textsOfDocument(proxy);
  texts[page] ??= readPageText(proxy, page);
  return withTyped(proxy, await texts[page]);
}

async function isScan(proxy: PDFDocumentProxy, page: number, text: string): Promise<boolean> {
  const record = documentStore.getState().docs.find((doc) => doc.proxy === proxy);
  if (!record) return false;
  const { isNotedScan } = await import('../../pdf/content/noted-scans.ts');
  return isNotedScan(record, page, text);
}

/** Whether the page holds nothing to find, or only what was added to a scan, such as its page number. */
export async function isTextless(proxy: PDFDocumentProxy, page: number): Promise<boolean> {
  const shown = await getPageText(proxy, page);
  const read = await textsOfDocument(proxy)[page];
  if (!/[\p{L}\p{N}]/u.test(shown)) return true;
  if (shown !== read.text) return false;
  read.isScan ??= read.isBare ? Promise.resolve(true) : isScan(proxy, page, shown);
  return read.isScan;
}

/**
 * Pages asked for ahead: few enough to let the view's own requests through, enough to have read a short scan before the
 * engine draws the page of its first match, which holds up everything else for seconds.
 */
const AHEAD = 8;

/** For who goes through the pages in order: null for a page that can't be read. */
export function nextPageText(proxy: PDFDocumentProxy, page: number): Promise<string | null> {
  const last = Math.min(page + AHEAD, proxy.numPages);
  // Its own turn reports when a page can't be read.
  for (let next = page + 1; next <= last; next++) getPageText(proxy, next).catch(() => {});
  return getPageText(proxy, page).catch(() => null);
}

/** Of a document that is closed again. */
export interface KeptTexts {
  /** One per page; null for a page that can't be read. */
  texts: (string | null)[];
  /** The numbers of the pages that hold nothing to find. */
  textless: Set<number>;
}

/** Takes over the texts of a document with the same bytes. */
export function takePageTexts(proxy: PDFDocumentProxy, known: KeptTexts): void {
  const texts = textsOfDocument(proxy);
  for (const [index, text] of known.texts.entries()) {
    const isBare = known.textless.has(index + 1);
    if (text !== null) texts[index + 1] ??= Promise.resolve({ text, typed: [], isBare });
  }
}
