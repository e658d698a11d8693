/** Looks for places to write on away from the window: the millions of pixels of a scan would hold it for a second. */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { PageTurn } from '../../pdf/text/page-turn.ts';
import type { DrawnScan } from '../detection/scans/scanned-page.ts';
import { findSlotsInPicture } from './slots-in-picture.ts';

export interface ScanRequest {
  scan: DrawnScan;
  /** The words that the page has been recognised to hold. */
  items: readonly PageTextItem[];
  turn: PageTurn;
}

self.onmessage = ({ data: { scan, items, turn } }: MessageEvent<ScanRequest>) => {
  self.postMessage(findSlotsInPicture(scan, items, turn));
};
