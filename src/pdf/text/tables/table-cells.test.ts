/*
 * Draws small pages as PDF path operators and checks the boxes and cells read from them. `shapes`
 * parses a content string and sorts its paths into boxes and segments; `rulings` turns these into
 * ruling lines and adds a page size, as the width limit of a cell depends on it. Many of the cell
 * cases share one table of two columns and three rows, and those that test a limit bring their own
 * drawing.
 */
import { describe, expect, it } from 'vitest';
import { parseContentOps } from '../../content/content-ops.ts';
import { findBoxesAndSegments, type Rulings, rulingsOf } from './rulings.ts';
import { cellAt, gridCells, nextCell, placeInCell } from './table-cells.ts';

const shapes = (content: string) => findBoxesAndSegments(parseContentOps(new TextEncoder().encode(`${content}\n`)));

/** Two columns of 100 and three rows of 20 with the lower left corner at (50, 600). */
const TABLE = '50 600 200 60 re S 150 600 m 150 660 l S 50 620 m 250 620 l 50 640 m 250 640 l S';
const rulings = (content: string): Rulings => ({ ...rulingsOf(shapes(content)), width: 595, height: 842 });

describe('findBoxesAndSegments', () => {
  const box = { x1: 10, y1: 20, x2: 40, y2: 60, stroked: true, filled: false };

  // Each case ends with the boxes and the number of segments expected. The turned rectangle maps
  // (0, 0) to (40, 20) and (20, 15) to (10, 60), so the box must come out with its corners in
  // ascending order.
  it.each([
    ['a rectangle', '10 20 30 40 re S', [box], 0],
    ['a closed path', '10 20 m 40 20 l 40 60 l 10 60 l s', [box], 0],
    ['a path that ends where it began', '10 20 m 40 20 l 40 60 l 10 60 l 10.2 20 l h S', [box], 0],
    ['an open path', '10 20 m 40 20 l 40 60 l 10 60 l S', [], 3],
    ['a turned and scaled rectangle', 'q 0 2 -2 0 40 20 cm 0 0 20 15 re S Q', [box], 0],
    ['a thin filled bar', '10 20 300 0.5 re f', [{ ...box, x2: 310, y2: 20.5, stroked: false, filled: true }], 1],
    ['a clip', '10 20 30 40 re W n', [{ ...box, stroked: false }], 0],
  ])('%s', (_, content, boxes, segments) => {
    const found = shapes(content);
    expect(found.boxes).toEqual(boxes);
    expect(found.segments).toHaveLength(segments);
  });
});

describe('cells', () => {
  const table = rulings(TABLE);

  it('finds the cell around a point and all cells column by column', () => {
    expect(cellAt(table, 100, 610)).toEqual({ x1: 50, y1: 600, x2: 150, y2: 620 });
    expect(cellAt(table, 300, 610)).toBeNull();
    expect(gridCells(table).map((cell) => [cell.x1, cell.y1])).toEqual(
      [50, 150].flatMap((x) => [600, 620, 640].map((y) => [x, y])),
    );
  });

  it('finds the cell in a box with round corners', () => {
    const box =
      '53 600 m 147 600 l 150 600 150 603 v 150 617 l 150 620 147 620 y 53 620 l 51 620 50 619 50 617 c 50 603 l 50 600 53 600 y h S';
    expect(cellAt(rulings(box), 100, 610)).toEqual({ x1: 50, y1: 600, x2: 150, y2: 620 });
  });

  it('takes neither a narrow gap nor a frame around the page for a cell', () => {
    expect(cellAt(rulings('50 600 7 20 re S'), 53, 610)).toBeNull();
    // 570 is more than 0.9 of the page's 595, and cellAt allows so wide a cell a height of 48, not
    // 60.
    expect(cellAt(rulings('10 600 570 60 re S'), 100, 610)).toBeNull();
  });

  it('takes a low row across the whole page for a cell of a form, but for none of a table', () => {
    const row = rulings('10 600 570 20 re S');
    expect(cellAt(row, 100, 610)).toEqual({ x1: 10, y1: 600, x2: 580, y2: 620 });
    // gridCells allows wide cells no height unless its caller passes one.
    expect(gridCells(row)).toEqual([]);
  });

  it('takes no cell between two tick boxes with lines far above and below', () => {
    const form = rulings('50 600 9 9 re S 150 600 9 9 re S 50 560 m 300 560 l 50 650 m 300 650 l S');
    // The nearest lines give 59 to 150 by 560 to 650, but the box sides run along 9 of these 90
    // points, and runsAlong wants more than 54.
    expect(cellAt(form, 100, 605)).toBeNull();
    expect(gridCells(form)).toHaveLength(2);
  });

  it('walks on to the next row at the end of a row, and stops after the last', () => {
    const corner = (x: number, y: number, direction: 'right' | 'up' | 'down' | 'left') => {
      const next = nextCell(table, cellAt(table, x, y)!, direction);
      return next && [next.x1, next.y1];
    };
    expect(corner(60, 650, 'right')).toEqual([150, 640]);
    expect(corner(160, 650, 'right')).toEqual([50, 620]);
    expect(corner(160, 610, 'right')).toBeNull();
    expect(corner(160, 610, 'up')).toEqual([150, 620]);
    expect(corner(60, 610, 'left')).toBeNull();
  });

  it('goes on from a cell as wide as the table to the first of several beneath it', () => {
    const form = rulings('50 600 300 40 re S 50 620 m 350 620 l 150 600 m 150 620 l 250 600 m 250 620 l S');
    // The middle of the wide cell, at 200, lies over the second one below, so nextCell steps down
    // at 52, just inside the left edge.
    expect(nextCell(form, cellAt(form, 200, 630)!, 'right')).toMatchObject({ x1: 50, x2: 150, y1: 600 });
  });

  it('takes a dense drawing for no table', () => {
    const lines = Array.from({ length: 6000 }, (_, i) => ({ at: i * 1.5, from: 0, to: 9000 }));
    // 5,999 middles each way make some 36 million crossings, so gridCells returns before it visits
    // any.
    expect(gridCells({ horizontal: lines, vertical: lines, width: 9000, height: 9000 })).toEqual([]);
  });

  it('centres text in a low cell and makes it smaller', () => {
    // (10 - 2) / 1.1 gives 7.27, which centres the text at 102.45 and is rounded to halves only
    // for the size returned, 7.5.
    const { x, y, size } = placeInCell({ x1: 0, y1: 100, x2: 100, y2: 110 }, 11);
    expect([x, size]).toEqual([4, 7.5]);
    expect(y).toBeCloseTo(102.45, 2);
  });
});
