/**
 * Recognised text of a sheet that lay askew in the scanner: its letters stand upright, but its lines climb or fall, and
 * the last cells of a row would count to the row above or below.
 */

import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { oppositeTurn, type PageTurn, turnItem } from '../../../pdf/text/page-turn.ts';

/** As recognition turns it; steeper text is meant to climb. */
const STEEPEST = Math.tan((10 * Math.PI) / 180);
/** So little shifts no text by as much as half a line. */
const FLATTEST = 0.001;
/** Fewer say little about the sheet. */
const FEWEST_STEPS = 4;

interface Step {
  across: number;
  up: number;
}

const isHidden = ({ wordReach }: PageTextItem) => !!wordReach;
const isLevel = ({ transform: [a, b] }: PageTextItem) => a > 0 && Math.abs(b) < 0.001 * a;

/** From the first word to the last one, and to the text that follows in the same line. Within a word, letters stand level. */
function stepsOf(items: readonly PageTextItem[]): Step[] {
  return items.flatMap((item, index) => {
    const { letterStops: stops, letterRises: rises, width, transform, height } = item;
    const up = rises?.at(-1) ?? 0;
    const inside = { across: (stops?.[rises?.indexOf(up) ?? 0] ?? 0) * width, up };
    const next = items[index + 1]?.transform ?? transform;
    const after = { across: next[4] - transform[4], up: next[5] - transform[5] };
    const isSameLine = after.across > width && Math.abs(after.up) < STEEPEST * after.across;
    return (isSameLine ? [inside, after] : [inside]).filter(({ across }) => across > 2 * height);
  });
}

/** How far the lines climb per point; the median, in which long steps count for more. */
function climbOf(steps: readonly Step[]): number {
  const sorted = steps.toSorted((one, other) => one.up / one.across - other.up / other.across);
  let rest = steps.reduce((sum, { across }) => sum + across, 0) / 2;
  const middle = sorted.find(({ across }) => {
    rest -= across;
    return rest <= 0;
  });
  return middle ? middle.up / middle.across : 0;
}

/** How far the rows of the page climb per point; 0 on pages whose text is drawn. Needs measured items. */
export function climbOfRows(items: readonly PageTextItem[]): number {
  const recognised = items.filter((item) => isHidden(item) && isLevel(item));
  if (recognised.length < items.length / 2) return 0;
  const steps = stepsOf(recognised);
  const climb = climbOf(steps);
  return steps.length < FEWEST_STEPS || Math.abs(climb) < FLATTEST || Math.abs(climb) > STEEPEST ? 0 : climb;
}

const straightened = <Item extends PageTextItem>(items: readonly Item[], climb: number): Item[] =>
  items.map((item) => {
    const [a, b, c, d, x, y] = item.transform;
    return { ...item, transform: [a, b, c, d, x, y - climb * x] };
  });

export function inStraightRows<Item extends PageTextItem>(items: Item[], climb = climbOfRows(items)): Item[] {
  if (climb !== 0) return straightened(items, climb);
  if (!items.some((item) => isHidden(item) && !isLevel(item))) return items;
  // The sheet lay on its head or side, and askew as well.
  const turned = (all: readonly Item[], turn: PageTurn) => all.map((item) => turnItem(item, turn) as Item);
  for (const turn of [90, 180, 270] as const) {
    const upright = turned(items, turn);
    const climbOfTurned = climbOfRows(upright);
    if (climbOfTurned !== 0) return turned(straightened(upright, climbOfTurned), oppositeTurn(turn));
  }
  return items;
}
