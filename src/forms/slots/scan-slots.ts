/**
 * The places to write on a scanned form. They are found in its picture, which takes a second or more: only a press on the
 * page and what is typed ask for them, and no picture is looked through twice.
 */

import { sha256Hex } from '../../crypto/digest.ts';
import { isDrawnBy, loadOwnTexts } from '../../editing/own-text/own-text-hits.ts';
import { askWorker } from '../../formats/ask-worker.ts';
import { listPageImages } from '../../pdf/content/image-placements.ts';
import { scansOn } from '../../pdf/content/pictured-text.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { measuredTextItems } from '../../pdf/text/measured-text-items.ts';
import { type PageTextItem, pageTextItems } from '../../pdf/text/page-text-items.ts';
import { type PageTurn, pageTurn, turnBox, turnItem } from '../../pdf/text/page-turn.ts';
import type { Rulings } from '../../pdf/text/tables/rulings.ts';
import { drawScan } from '../detection/scans/draw-scan.ts';
import { centreIn, isRealWord, wordBoxes } from '../detection/word-boxes.ts';
import type { PageSlots, ShownDocument } from './page-slots.ts';
import type { ScanRequest } from './scan-slots-worker.ts';
import type { Slot } from './slot.ts';

interface PicturedSlots {
  slots: Slot[];
  turn: PageTurn;
  /** The page's texts beside the entries, when its picture was looked through. What joins them are entries. */
  known: ReadonlySet<string>;
}

const keyOf = ({ str, transform: [, , , , x, y] }: PageTextItem) => `${str} ${x.toFixed(1)} ${y.toFixed(1)}`;

/** Of a form that was filled before, the picture is looked through as if nothing had been written on it. */
async function findInPicture(document: ShownDocument, pageNumber: number): Promise<PicturedSlots> {
  const { proxy } = document;
  const shown = await proxy.getPage(pageNumber);
  const entries = (await loadOwnTexts(document, pageNumber)).flatMap(({ runs }) => runs);
  const items = (await measuredTextItems(shown)).filter((item) => !isDrawnBy(entries, item));
  const scan = await drawScan(proxy, pageNumber, { withoutText: entries.length > 0 });
  const turn = pageTurn(shown.rotate);
  const request: ScanRequest = { scan, items, turn };
  const slots = await askWorker<Slot[]>(
    new Worker(new URL('./scan-slots-worker.ts', import.meta.url), { type: 'module' }),
    request,
    { failure: 'Die Stellen zum Ausfüllen ließen sich nicht suchen.', transfer: [scan.pixels.data.buffer] },
  );
  return { slots, turn, known: new Set(items.map(keyOf)) };
}

/** By picture: each entry makes a new version of the document, with the same picture on its page. */
const found = new Map<string, Promise<PicturedSlots>>();
const MOST_PICTURES = 100;

async function pictureKey({ bytes, password }: ShownDocument, pageNumber: number): Promise<string> {
  const document = await pdfDocumentCache(bytes, password);
  const page = document.getPage(pageNumber - 1);
  const pictures = await Promise.all(scansOn(page).map((picture) => sha256Hex(picture.getContents())));
  const frames = listPageImages(document, pageNumber - 1).map(({ corners }) => corners);
  return JSON.stringify([pictures, frames, page.getCropBox(), page.getRotation().angle]);
}

/** The edges of the cells. */
function edgesOf(slots: readonly Slot[]): Pick<Rulings, 'horizontal' | 'vertical'> {
  const cells = slots.filter(({ kind }) => kind === 'cell');
  return {
    horizontal: cells.flatMap(({ x1, x2, y1, y2 }) => [y1, y2].map((at) => ({ at, from: x1, to: x2 }))),
    vertical: cells.flatMap(({ x1, x2, y1, y2 }) => [x1, x2].map((at) => ({ at, from: y1, to: y2 }))),
  };
}

/** In points. */
const ENTRY_START = 8;

/** As if the texts that are left out had never been written. Pages count from 1. */
export async function loadScanSlots(
  document: ShownDocument,
  pageNumber: number,
  isLeftOut: (item: PageTextItem) => boolean = () => false,
): Promise<PageSlots> {
  const key = await pictureKey(document, pageNumber);
  const finding = found.get(key) ?? findInPicture(document, pageNumber);
  found.set(key, finding);
  finding.catch(() => found.delete(key));
  if (found.size > MOST_PICTURES) found.delete(found.keys().next().value!);
  const { slots, turn, known } = await finding;
  const page = await document.proxy.getPage(pageNumber);
  const items = (await pageTextItems(page)).filter((item) => !isLeftOut(item));
  const boxesOf = (some: readonly PageTextItem[]) => wordBoxes(some.map((item) => turnItem(item, turn)));
  const entries = boxesOf(items.filter((item) => !known.has(keyOf(item)))).filter(isRealWord);
  // Long entries reach beyond their place.
  const starts = entries.map((entry) => ({ ...entry, x2: Math.min(entry.x2, entry.x1 + ENTRY_START) }));
  const isEntered = (slot: Slot) => starts.some((start) => centreIn(turnBox(slot, turn), start));
  const { width, height } = page.getViewport({ scale: 1 });
  return {
    slots: slots.map((slot) => (isEntered(slot) ? { ...slot, filled: true } : slot)),
    words: boxesOf(items),
    rules: { ...edgesOf(slots), width, height },
    turn,
    isScan: true,
  };
}
