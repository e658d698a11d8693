/**
 * The places to write on a scanned form. They are found in its picture, which takes up to a second: only what is typed
 * asks for them, and no picture is looked through twice.
 */

import { sha256Hex } from '../../crypto/digest.ts';
import { listPageImages } from '../../pdf/content/image-placements.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import type { Box } from '../../pdf/geometry/rect.ts';
import { measuredTextItems } from '../../pdf/text/measured-text-items.ts';
import { type PageTextItem, pageTextItems } from '../../pdf/text/page-text-items.ts';
import { oppositeTurn, type PageTurn, pageTurn, turnBox, turnItem } from '../../pdf/text/page-turn.ts';
import type { Rulings } from '../../pdf/text/tables/rulings.ts';
import { scansOn } from '../../protection/redaction/finding/pictured-text.ts';
import { readScannedPage, type ScannedPage } from '../detection/scans/scanned-page.ts';
import { centreIn, dominantTextSize, isRealWord, UNREAD, type WordBox, wordBoxes } from '../detection/word-boxes.ts';
import { entrySize } from './cell-slots.ts';
import { findSlotsOn } from './find-slots.ts';
import type { PageSlots, ShownDocument } from './page-slots.ts';
import { largestSizeIn, type Slot, textSize } from './slot.ts';

interface PicturedSlots {
  slots: Slot[];
  turn: PageTurn;
  /** The texts that the page had when its picture was looked through. What joins them are entries. */
  known: ReadonlySet<string>;
}

const keyOf = ({ str, transform: [, , , , x, y] }: PageTextItem) => `${str} ${x.toFixed(1)} ${y.toFixed(1)}`;

/** In points: by as much letters seem higher in a scan than they were printed. */
const BLUR = 0.5;
/** Of a letter's size: how high capitals are. */
const CAPITALS = 0.72;
/** In points: words this near on one line are of one size. */
const NEAR_WORD = 40;

/** Of unread words only the height is known, and "am" is lower than "Am". */
function sizePrint(print: readonly WordBox[]): WordBox[] {
  const isPicture = ({ y2, baseline, size }: WordBox) => size <= y2 - baseline;
  const words = print.filter((word) => !isPicture(word));
  return print.map((word) => {
    if (isPicture(word)) return word;
    const near = words.filter(
      ({ x1, x2, baseline }) =>
        Math.abs(baseline - word.baseline) < 1.5 && x1 < word.x2 + NEAR_WORD && x2 > word.x1 - NEAR_WORD,
    );
    return { ...word, size: Math.max(...near.map(({ size }) => size)) - BLUR / CAPITALS };
  });
}

/** In points. On a slanted line a text stands right where it begins. */
const TEXT_START = 60;

/** Puts what was found on the straight picture where it lies on the page. */
function placeOnPage(slots: readonly Slot[], toPage: ScannedPage['toPage'], turn: PageTurn): Slot[] {
  const asRead = ({ x1, y1, x2, y2 }: Box): Box => {
    const [left, bottom, right, top] = toPage([x1, y1, x2, y2]);
    return turnBox({ x1: left, y1: bottom, x2: right, y2: top }, turn);
  };
  /** The boxes for the letters of one entry keep one height. */
  const rowOf = ({ letterPlaces, y1 }: Slot): Box | undefined => {
    const row = slots.filter(
      (other) => letterPlaces && other.letterPlaces?.at(-1) === letterPlaces.at(-1) && Math.abs(other.y1 - y1) <= 1,
    );
    return row[0] && { ...row[0], x2: row[row.length - 1].x2 };
  };
  return slots.map((slot) => {
    const { x1, x2, y1, baseline, size, letterPlaces, label } = slot;
    const start = asRead(rowOf(slot) ?? { ...slot, x2: Math.min(x2, x1 + TEXT_START) });
    const whole = asRead(slot);
    const scale = (whole.x2 - whole.x1) / (x2 - x1);
    const box = { x1: whole.x1, x2: whole.x2, y1: start.y1, y2: start.y2 };
    return {
      ...slot,
      ...turnBox(box, oppositeTurn(turn)),
      ...(turn && { turn }),
      label: label?.includes(UNREAD) ? undefined : label,
      size: size && textSize(size * scale),
      baseline: baseline && box.y1 + (baseline - y1) * scale,
      letterPlaces: letterPlaces?.map((x) => whole.x1 + (x - x1) * scale),
    };
  });
}

async function findInPicture({ proxy }: ShownDocument, pageNumber: number): Promise<PicturedSlots> {
  const shown = await proxy.getPage(pageNumber);
  const items = await measuredTextItems(shown);
  const { page, toPage } = await readScannedPage(proxy, pageNumber, items);
  const turn = pageTurn(shown.rotate);
  const print = sizePrint(page.print ?? []);
  const size = entrySize(dominantTextSize([...wordBoxes(page.items), ...print]));
  const slots = findSlotsOn({ ...page, print }).map((slot) =>
    slot.size ? { ...slot, size: Math.min(size, slot.baseline === undefined ? largestSizeIn(slot) : size) } : slot,
  );
  return { slots: placeOnPage(slots, toPage, turn), turn, known: new Set(items.map(keyOf)) };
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
