/** The slots of an open document's pages, found once for each version and shared by all who ask. */

import { loadPageRuns } from '../../pdf/content/page-runs.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { breathe } from '../../pdf/pause.ts';
import { type PageTextItem, pageTextItems } from '../../pdf/text/page-text-items.ts';
import { type PageTurn, pageTurn, turnItem } from '../../pdf/text/page-turn.ts';
import { type Rulings, readRulings, readShapes } from '../../pdf/text/tables/rulings.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { readFormPage } from '../detection/form-page.ts';
import { type WordBox, wordBoxes } from '../detection/word-boxes.ts';
import { findSlots } from './find-slots.ts';
import type { Slot } from './slot.ts';

export interface PageSlots {
  rules: Rulings;
  /** In reading order. */
  slots: Slot[];
  /** As the page is read. */
  words: WordBox[];
  /** How the page is turned when it is shown. */
  turn: PageTurn;
  /** The cells of a scan may lie askew, so that a row runs up or down. */
  isScan?: true;
}

export type ShownDocument = Pick<OpenDocument, 'bytes' | 'proxy' | 'password'>;

const slotsOfBytes = new WeakMap<Uint8Array, Map<number, Promise<PageSlots>>>();

/** Pages count from 1. A page that fails keeps failing for these bytes: treat it as one without slots. */
export function loadPageSlots(document: ShownDocument, pageNumber: number): Promise<PageSlots> {
  const pages = slotsOfBytes.get(document.bytes) ?? new Map<number, Promise<PageSlots>>();
  slotsOfBytes.set(document.bytes, pages);
  const known = pages.get(pageNumber) ?? readPageSlots(document, pageNumber);
  pages.set(pageNumber, known);
  return known;
}

/** Without the texts that are left out, the places are as if those had never been written. */
export async function readPageSlots(
  { bytes, proxy, password }: ShownDocument,
  pageNumber: number,
  isLeftOut: (item: PageTextItem) => boolean = () => false,
): Promise<PageSlots> {
  const [pdf, pageRuns, allItems] = await Promise.all([
    pdfDocumentCache(bytes, password),
    loadPageRuns(bytes, pageNumber - 1, password),
    proxy.getPage(pageNumber).then(pageTextItems),
  ]);
  const items = allItems.filter((item) => !isLeftOut(item));
  const page = pdf.getPage(pageNumber - 1);
  const turn = pageTurn(page.getRotation().angle);
  // A drawing takes long at each of these steps.
  await breathe();
  const shapes = readShapes(pdf, page, pageRuns.ops);
  await breathe();
  const rules = readRulings(pdf, page, pageRuns.ops, shapes);
  await breathe();
  const formPage = readFormPage(pdf, pageNumber - 1, items, pageRuns, shapes);
  await breathe();
  return {
    rules,
    slots: findSlots(pdf, pageNumber - 1, items, pageRuns, formPage),
    words: wordBoxes(items.map((item) => turnItem(item, turn))),
    turn,
  };
}
