/** Finds web and e-mail addresses in the text of the pages, and links those that no link covers yet. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { groupBy } from '../../formats/group-by.ts';
import { boundingRect, type Rect } from '../../pdf/geometry/rect.ts';
import { type PageTextItem, pageTextItems } from '../../pdf/text/page-text-items.ts';
import { indexTextItems, rangeQuads } from '../../pdf/text/text-index.ts';
import { pointsOf } from '../appearances/annotation-entries.ts';
import { collectFromPages, type PageWalk } from '../collect-from-pages.ts';
import { addLink, listLinks } from './links.ts';
import { normalizeUrl } from './normalize-url.ts';

interface WebAddressHit {
  uri: string;
  /** As it stands on the page, but in one line. */
  text: string;
  rect: Rect;
  /** Eight numbers for each piece of the text. */
  quads: number[];
}

export interface PageAddress {
  /** Counts from 0. */
  page: number;
  address: WebAddressHit;
}

/** The start of a host that can't end where its line does: "www.uni-", "github." */
const DIVIDED_HOST = '(?:(?:[\\p{L}\\d]+[.-])*[\\p{L}\\d]+-\\n(?=[a-z\\d])|[\\p{L}\\d-]+\\.\\n(?=[a-z]))?';
const WEB_ADDRESS = `\\b(?:[hH][tT]{2}[pP][sS]?:\\/\\/(?:www\\.)?|[wW]{3}\\.)${DIVIDED_HOST}[^\\s<>()"'„“]+[^\\s<>()"'„“.,;:!?]`;
const MAIL_ADDRESS = '(?<!\\p{L})\\b[\\w.+-]+@[\\p{L}\\d_-]+(?:\\.[\\p{L}\\d_-]+)*\\.[a-zA-Z]{2,}\\b';
const ADDRESS_PATTERN = new RegExp(`${WEB_ADDRESS}|${MAIL_ADDRESS}`, 'gu');

export function findWebAddresses(items: readonly PageTextItem[]): WebAddressHit[] {
  const pageText = indexTextItems(items);
  return [...pageText.text.matchAll(ADDRESS_PATTERN)].flatMap(({ 0: match, index }) => {
    const text = match.replace('\n', '');
    const quads = rangeQuads(pageText, index, index + match.length, 0.5).flat();
    return quads.length > 0 ? [{ uri: normalizeUrl(text), text, rect: boundingRect(pointsOf(quads)), quads }] : [];
  });
}

export function addressesOfDocument(proxy: PDFDocumentProxy, walk?: PageWalk): Promise<PageAddress[]> {
  const addressesOfPage = async (pageNumber: number) => {
    const items = await pageTextItems(await proxy.getPage(pageNumber));
    return findWebAddresses(items).map((address) => ({ page: pageNumber - 1, address }));
  };
  return collectFromPages(proxy.numPages, addressesOfPage, walk);
}

const overlap = (a: Rect, b: Rect) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3];

export function unlinkedAddresses(doc: PDFDocument, addresses: readonly PageAddress[]): PageAddress[] {
  const existing = groupBy(listLinks(doc), ({ page }) => page);
  return addresses.filter(({ page, address }) => !existing.get(page)?.some(({ rect }) => overlap(rect, address.rect)));
}

/** Gives the number of links added. */
export function addAutoLinks(doc: PDFDocument, addresses: readonly PageAddress[]): number {
  const unlinked = unlinkedAddresses(doc, addresses);
  for (const { page, address } of unlinked) {
    addLink(doc, page, address.rect, { kind: 'uri', uri: address.uri }, address.quads);
  }
  return unlinked.length;
}
