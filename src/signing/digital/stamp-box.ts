/** Where the stamp of a signature goes after a click or a drag. */

import { normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import type { PlacePick } from '../../viewer/placing/placement-mode.ts';

const DEFAULT_STAMP_SIZE = [200, 64];
const MIN_STAMP_SIZE = [60, 24];

/** The page as the rendering engine tells it: its visible box, and how it is turned. */
interface ShownPage {
  view: readonly number[];
  rotate: number;
}

/** The dragged box if it is large enough as seen; else the usual one below and right of the press, kept on the page. */
export function stampBox({ rect, start, click }: Pick<PlacePick, 'rect' | 'start' | 'click'>, page: ShownPage): Rect {
  const inPageSpace = (size: number[]) => (page.rotate % 180 === 90 ? size.toReversed() : size);
  const [minWidth, minHeight] = inPageSpace(MIN_STAMP_SIZE);
  if (!click && rect[2] - rect[0] >= minWidth && rect[3] - rect[1] >= minHeight) return rect;
  const size = inPageSpace(DEFAULT_STAMP_SIZE);
  const reachesBack = [page.rotate >= 180, page.rotate === 0 || page.rotate === 270];
  const view = normalizeRect(page.view);
  const [x, y] = [0, 1].map((axis) => {
    const wanted = start[axis] - (reachesBack[axis] ? size[axis] : 0);
    return Math.max(view[axis], Math.min(wanted, view[axis + 2] - size[axis]));
  });
  return [x, y, x + size[0], y + size[1]];
}
