/** A stamp lies across words and amounts, and would be read as a part of them. Where text is read, it gets a free place. */

import type { PDFDict, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { rectOf, setEntries } from '../../annotations/appearances/annotation-entries.ts';
import { ANNOT_FLAGS, annotFlags, pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../../pdf/geometry/rect.ts';
import { hasName } from '../../pdf/objects/dict-entries.ts';
import { type PageTextItem, readTextContent } from '../../pdf/text/page-text-items.ts';

/** Between a stamp and the lines above and below it, in points: nearer ones would take it for their entry. */
const GAP = 24;
/** Frames may touch a line that their words don't reach. */
const FRAME = 3;
/** Below the baseline and above it, as shares of the text size. */
const [DEPTH, HEIGHT] = [0.25, 0.8];

const isShown = (annot: PDFDict) => !(annotFlags(annot) & (ANNOT_FLAGS.hidden | ANNOT_FLAGS.noView));

function cornersOfItem({ transform: [a, b, c, d, x, y], width }: PageTextItem): Point[] {
  const length = Math.hypot(a, b) || 1;
  const end: Point = [x + (a / length) * width, y + (b / length) * width];
  return [[x, y] as Point, end].flatMap(([px, py]) =>
    [-DEPTH, HEIGHT].map((rise): Point => [px + rise * c, py + rise * d]),
  );
}

/** How far to move what reaches from `low` to `high` so that it is free; undefined without room for it. */
function shiftToRoom([, low, , high]: Rect, taken: readonly Rect[], [, bottom, , top]: Rect): number | undefined {
  const shifts: number[] = [];
  let floor = bottom;
  for (const [, from, , to] of [...taken].sort((a, b) => a[1] - b[1]).concat([[0, top, 0, top]])) {
    const [lowest, highest] = [floor + GAP, from - GAP - (high - low)];
    if (lowest <= highest) shifts.push(Math.min(Math.max(low, lowest), highest) - low);
    floor = Math.max(floor, to);
  }
  return shifts.sort((a, b) => Math.abs(a) - Math.abs(b))[0];
}

function moveAside(page: PDFPage, items: readonly PageTextItem[]): void {
  const angle = (pageRotation(page) * Math.PI) / 180;
  const [cos, sin] = [Math.round(Math.cos(angle)), Math.round(Math.sin(angle))];
  /** As the page is seen: to the right and up. */
  const seen = (points: readonly (readonly number[])[]) =>
    boundingRect(points.map(([x, y]) => [x * cos + y * sin, y * cos - x * sin]));
  const written = items.filter(({ str }) => /[\p{L}\p{N}]/u.test(str)).map((item) => seen(cornersOfItem(item)));
  const isDrawn = (annot: PDFDict) => !['Link', 'Popup'].some((name) => hasName(annot, 'Subtype', name));
  const annots = pageAnnots(page).filter((annot) => isShown(annot) && isDrawn(annot));
  const placeOf = (annot: PDFDict) => seen(cornersOf(rectOf(annot)));
  for (const stamp of annots.filter((annot) => hasName(annot, 'Subtype', 'Stamp'))) {
    const rect = rectOf(stamp);
    const place = placeOf(stamp);
    const [left, low, right, high] = place;
    const isOver = written.some(
      ([x1, y1, x2, y2]) => x2 > left + FRAME && x1 < right - FRAME && y2 > low + FRAME && y1 < high - FRAME,
    );
    if (!isOver) continue;
    const others = annots.filter((annot) => annot !== stamp).map(placeOf);
    const shift = shiftToRoom(place, [...written, ...others], seen(cornersOf(cropRect(page))));
    if (shift === undefined) continue;
    const [dx, dy] = [-sin * shift, cos * shift];
    setEntries(stamp, { Rect: [rect[0] + dx, rect[1] + dy, rect[2] + dx, rect[3] + dy] });
  }
}

/** Changes `doc`, whose pages `proxy` shows. */
export async function moveStampsAside(
  doc: PDFDocument,
  proxy: PDFDocumentProxy,
  pageNumbers: readonly number[],
): Promise<void> {
  for (const pageNumber of new Set(pageNumbers)) {
    const page = doc.getPage(pageNumber - 1);
    if (!pageAnnots(page).some((annot) => hasName(annot, 'Subtype', 'Stamp'))) continue;
    moveAside(page, (await readTextContent(await proxy.getPage(pageNumber))).items);
  }
}
