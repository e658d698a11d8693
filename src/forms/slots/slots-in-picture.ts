/** The places to write on in the picture of a scanned form. */

import type { Box } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { oppositeTurn, type PageTurn, turnBox } from '../../pdf/text/page-turn.ts';
import { type DrawnScan, readScan, type ScannedPage } from '../detection/scans/scanned-page.ts';
import { dominantTextSize, UNREAD, type WordBox, wordBoxes } from '../detection/word-boxes.ts';
import { entrySize } from './cell-slots.ts';
import { findSlotsOn } from './find-slots.ts';
import { largestSizeIn, type Slot, textSize } from './slot.ts';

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

export function findSlotsInPicture(scan: DrawnScan, items: readonly PageTextItem[], turn: PageTurn): Slot[] {
  const { page, toPage } = readScan(scan, items);
  const print = sizePrint(page.print ?? []);
  const size = entrySize(dominantTextSize([...wordBoxes(page.items), ...print]));
  const slots = findSlotsOn({ ...page, print }).map((slot) =>
    slot.size ? { ...slot, size: Math.min(size, slot.baseline === undefined ? largestSizeIn(slot) : size) } : slot,
  );
  return placeOnPage(slots, toPage, turn);
}
