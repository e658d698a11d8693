/** Lists whose bullets or numbers stand apart from their texts: each item is a paragraph of its own. */

import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import { LIST_MARKER_PATTERN } from '../../pdf/text/paragraphs.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';

const LONGEST_MARKER = 5;

/** Marks the lines that begin an item. `ops` draw the page. */
export function withItemStarts(lines: readonly TextLine[], ops: readonly ContentOp[]): TextLine[] {
  const markers = lines.filter(({ text }) => text.length <= LONGEST_MARKER && LIST_MARKER_PATTERN.test(`${text} `));
  const drawn = readPageScene(ops)
    .shapes.filter(({ filled, isBlank }) => filled && !isBlank)
    .map(({ points }) => boundingBox(points));
  return lines.map((line) => {
    const { origin, dir, size } = line;
    if (dir[0] < 0.999) return line;
    const [left, baseline] = origin;
    const isBefore = (end: number) => end < left && end > left - 3 * size;
    const isMarker = (marker: TextLine) =>
      isBefore(marker.origin[0] + marker.width) && Math.abs(marker.origin[1] - baseline) < 0.2 * size;
    const isBullet = ({ x1, x2, y1, y2 }: Box) =>
      isBefore(x2) &&
      Math.max(x2 - x1, y2 - y1) < 0.8 * size &&
      Math.min(x2 - x1, y2 - y1) > 0.1 * size &&
      y1 > baseline - 0.1 * size &&
      y2 < baseline + size;
    return markers.some(isMarker) || drawn.some(isBullet) ? { ...line, startsItem: true } : line;
  });
}
