/** Where the program's own texts really stand on a page: as drawn, turned and wrapped. */

import { loadPageRuns, type PageRuns } from '../../pdf/content/page-runs.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { type OwnText, type OwnTextSpan, readOwnTexts } from './own-text.ts';

/** An own text with everything that its part of the page's content draws. */
export interface PlacedOwnText {
  text: OwnText;
  runs: TextRun[];
}

const pagesOfBytes = new WeakMap<Uint8Array, Map<number, Promise<PlacedOwnText[]>>>();

/** The own texts of a page (1-based), read once for each version of the document. */
export function loadOwnTexts(
  { bytes, password }: Pick<OpenDocument, 'bytes' | 'password'>,
  page: number,
): Promise<PlacedOwnText[]> {
  const pages = pagesOfBytes.get(bytes) ?? new Map<number, Promise<PlacedOwnText[]>>();
  pagesOfBytes.set(bytes, pages);
  const known = pages.get(page);
  if (known) return known;
  const reading = Promise.all([pdfDocumentCache(bytes, password), loadPageRuns(bytes, page - 1, password)]).then(
    ([document, pageRuns]) => placeOwnTexts(readOwnTexts(document, page - 1), pageRuns),
  );
  pages.set(page, reading);
  return reading;
}

export function placeOwnTexts(texts: readonly OwnTextSpan[], pageRuns: PageRuns): PlacedOwnText[] {
  return texts.map(({ start, end, ...text }) => ({ text, runs: runsInSpan(pageRuns, { start, end }) }));
}

/** What a byte range of the page's content shows. */
export function runsInSpan({ ops, runs }: PageRuns, { start, end }: { start: number; end: number }): TextRun[] {
  return runs.filter(({ index, glyphs }) => glyphs > 0 && ops[index].start >= start && ops[index].end <= end);
}

/** Distances of a point from a text's start, along its direction and up from it. */
function inTextFrame({ x, y, angle }: OwnText, [px, py]: Point): Point {
  const radians = (-angle * Math.PI) / 180;
  const turn = [Math.cos(radians), Math.sin(radians), -Math.sin(radians), Math.cos(radians), 0, 0] as const;
  return transformPoint(turn, [px - x, py - y]);
}

/** Points around a text in which a press still means it. */
const REACH = 2;

/** The own text at a point of the page; the one on top when several lie there. */
export function ownTextAtPoint(texts: readonly PlacedOwnText[], point: Point): OwnText | null {
  const hit = texts.findLast(({ text, runs }) => {
    const [along, up] = inTextFrame(text, point);
    // A lone sign from the device's fonts is a picture.
    const ofPicture: Point[] = [
      [0, 0],
      [text.style.size * text.text.length, 0],
    ];
    const ofRuns = runs.flatMap(({ origin, end }) => [inTextFrame(text, origin), inTextFrame(text, end)]);
    const ends = runs.length > 0 ? ofRuns : ofPicture;
    const size = Math.max(text.style.size, ...runs.map(({ userSize }) => userSize));
    return (
      along >= Math.min(...ends.map(([x]) => x)) - REACH &&
      along <= Math.max(...ends.map(([x]) => x)) + REACH &&
      up >= Math.min(...ends.map(([, y]) => y)) - 0.3 * size &&
      up <= Math.max(...ends.map(([, y]) => y)) + size
    );
  });
  return hit?.text ?? null;
}

/** Whether one of the runs draws this item of the rendering engine. */
export function isDrawnBy(runs: readonly TextRun[], item: PageTextItem): boolean {
  const [a, b, , , x, y] = item.transform;
  return runs.some(({ origin, end, dir, userSize }) => {
    const [dx, dy] = [x - origin[0], y - origin[1]];
    const length = Math.hypot(end[0] - origin[0], end[1] - origin[1]);
    const along = dx * dir[0] + dy * dir[1];
    const isParallel = a * dir[0] + b * dir[1] > 0.99 * Math.hypot(a, b);
    return isParallel && Math.abs(dy * dir[0] - dx * dir[1]) < 0.1 * userSize && along > -0.5 && along < length;
  });
}
