/*
 * Sheets of text items are built whose rows climb by a known slope, and the tests count the
 * distinct baselines left after straightening. One baseline per row means the slope was found and
 * taken out.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { oppositeTurn, turnItem } from '../../../pdf/text/page-turn.ts';
import { inStraightRows } from './straight-rows.ts';

const CLIMB = 0.02;

/** Five rows of a cash book, 18 points apart; each cell stands a little above the one before it. */
const cashBook = (isRecognised: boolean) =>
  [700, 682, 664, 646, 628].flatMap((left) =>
    [50, 150, 330, 500].map((x): PageTextItem => {
      const transform = [8, 0, 0, 8, x, left + CLIMB * x];
      // `wordReach` marks an item as recognised; without it, the climb counts as 0 and nothing
      // moves. Equal rises give no step within a cell, so the slope comes from cell to cell: 2
      // points up over 100 across.
      const hidden = isRecognised && { letterStops: [0, 0.5, 1], letterRises: [0, 0], wordReach: [undefined, 1] };
      return { str: '12', transform, width: 40, height: 8, fontName: 'f', ...hidden };
    }),
  );

const baselines = (items: readonly PageTextItem[]) => new Set(items.map(({ transform }) => transform[5].toFixed(3)));

test('the cells of a sheet that was scanned askew stand in rows; drawn text stays where it is', () => {
  expect(baselines(inStraightRows(cashBook(true)))).toEqual(
    new Set(['700.000', '682.000', '664.000', '646.000', '628.000']),
  );
  expect(baselines(inStraightRows(cashBook(false))).size).toBe(20);
});

test.each([90, 180, 270] as const)('so do those of a sheet that also lay turned by %s degrees', (turn) => {
  const turned = cashBook(true).map((item) => turnItem(item, turn));
  // The result still lies turned, and `baselines` reads only y, so it is turned upright first.
  const upright = inStraightRows(turned).map((item) => turnItem(item, oppositeTurn(turn)));
  expect(baselines(upright).size).toBe(5);
});

test('the climb within a line is measured between its words, as the letters of one stand level', () => {
  const items = [700, 682, 664, 646, 628].flatMap((left) =>
    [50, 330].map((x): PageTextItem => {
      const letterStops = [0, 0.25, 0.5, 0.75, 1];
      // The last rise, 2, begins at stop 0.5, which is 100 of 200 points across: a slope of 0.02.
      const rises = { letterStops, letterRises: [0, 0, 100 * CLIMB, 100 * CLIMB], wordReach: [undefined, 1] };
      const transform = [8, 0, 0, 8, x, left + CLIMB * x];
      return { str: '1 23', transform, width: 200, height: 8, fontName: 'f', ...rises };
    }),
  );
  // As recognition gives them: first one column, then the next.
  const byColumn = [50, 330].flatMap((x) => items.filter(({ transform }) => transform[4] === x));
  expect(baselines(inStraightRows(byColumn)).size).toBe(5);
});
