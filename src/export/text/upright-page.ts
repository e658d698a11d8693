/** Pages whose text runs upwards or downwards, as wide tables do, are turned until it runs from left to right. */

import type { Box } from '../../pdf/geometry/rect.ts';
import { type PageTurn, turnBox, turnItem } from '../../pdf/text/page-turn.ts';
import type { MarkableItem } from '../../pdf/text/raised-marks.ts';
import type { RulingLine, Rulings } from '../../pdf/text/tables/rulings.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';

/** By the direction in which most of the page is read. */
const TURNS: Record<string, PageTurn | undefined> = { '0,1': 90, '-1,0': 180, '0,-1': 270 };

interface Lines {
  horizontal: readonly RulingLine[];
  vertical: readonly RulingLine[];
}

/**
 * Lines are turned as boxes without thickness, since `turnBox` knows only boxes, and read back as
 * lines afterwards.
 */
function turnLines({ horizontal, vertical }: Lines, turn: PageTurn): Lines {
  const boxes = [
    ...horizontal.map(({ at, from, to }) => ({ x1: from, y1: at, x2: to, y2: at })),
    ...vertical.map(({ at, from, to }) => ({ x1: at, y1: from, x2: at, y2: to })),
  ].map((box) => turnBox(box, turn));
  // A half turn keeps level lines level, while a quarter turn swaps both kinds. With two
  // horizontal and three vertical lines turned by 90, boxes 0 and 1 become vertical and 2 to 4
  // horizontal. The index must be that in `boxes`, horizontal lines first.
  const isLevel = (_: Box, index: number) => index < horizontal.length === (turn === 180);
  return {
    horizontal: boxes.filter(isLevel).map(({ x1, x2, y1 }) => ({ at: y1, from: x1, to: x2 })),
    vertical: boxes
      .filter((box, index) => !isLevel(box, index))
      .map(({ x1, y1, y2 }) => ({ at: x1, from: y1, to: y2 })),
  };
}

/** `undefined` where nothing has to be turned. */
export function uprightPage<
  Page extends { items: readonly MarkableItem[]; rulings?: Rulings; strokes?: readonly Box[] },
>(page: Page, direction: TextLine['dir']): Page | undefined {
  // Only exact directions are found. Text that already runs from left to right gives "1,0", which
  // has no entry.
  const turn = TURNS[direction.join()];
  if (!turn) return undefined;
  const { rulings } = page;
  // The turned fields must come after the spread to replace those of the page. A quarter turn also
  // swaps the sides of the page, so 595 by 842 becomes 842 by 595.
  return {
    ...page,
    items: page.items.map((item) => turnItem(item, turn) as MarkableItem),
    strokes: page.strokes?.map((box) => turnBox(box, turn)),
    rulings: rulings && {
      ...turnLines(rulings, turn),
      charts: rulings.charts?.map((shapes) => shapes.map((box) => turnBox(box, turn))),
      width: turn === 180 ? rulings.width : rulings.height,
      height: turn === 180 ? rulings.height : rulings.width,
    },
  };
}
