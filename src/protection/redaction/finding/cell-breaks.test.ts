/*
 * Pages are made up from positions and widths alone, indexed and given to withCells, and the
 * result is compared sign by sign: a tab between cells, a form feed inside a word that wraps.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { indexTextItems } from '../../../pdf/text/text-index.ts';
import { withCells } from './cell-breaks.ts';

const at = (x: number, y: number, str: string, width: number, hasEOL = false) =>
  ({ str, width, transform: [10, 0, 0, 10, x, y], hasEOL }) as PageTextItem;

const border = (x: number) => ({ at: x, from: 0, to: 200 });

test('a cell ends with a tab, and a word that it is too narrow for with a sign of its own', () => {
  const items = [
    at(105, 100, 'anna.wolf@we', 60, true),
    at(105, 88, 'b.de', 20, true),
    at(105, 70, 'Ulm', 18, true),
    at(105, 58, 'Herr Schönfe', 60, true),
    at(105, 46, 'ld', 10),
    at(115, 46, ' ', 3),
    at(118, 46, 'x', 5),
    at(123, 46, ' ', 60),
    at(183, 46, '12', 10),
  ];
  // The address ends at 165, 5 points before the border at 170, so no letter fits. "Herr Schönfe"
  // ends there too but shares its line with another word.
  const cells = withCells(indexTextItems(items), [border(100), border(170)]);
  expect(cells).toBe('anna.wolf@we\fb.de\nUlm\nHerr Schönfe\nld x\t12');
  // Without that border the longest text nearby counts: "12" ends at 193 and leaves 28 points.
  expect(withCells(indexTextItems(items), [border(100)])).not.toContain('\f');
});

test('the same behind another cell, and where only the next column shows where this one ends', () => {
  const items = [
    at(105, 100, '0171 55', 50),
    at(155, 100, ' ', 20),
    at(175, 100, 'anna.wolf@we', 60, true),
    at(175, 88, 'b.de', 20, true),
    at(245, 100, 'DE12', 25, true),
    at(175, 40, 'j.wolf@web.de', 58, true),
    at(175, 28, 'Ulm', 18),
  ];
  const cells = withCells(indexTextItems(items), []);
  // The edge taken from "DE12" reaches down to 60, so nothing limits the address at 40.
  expect(cells).toBe('0171 55\tanna.wolf@we\fb.de\nDE12\nj.wolf@web.de\nUlm');
});

test('on a scan the blank behind a word is drawn, and no part of the gap between two cells', () => {
  const items = [at(100, 100, '0160 9988', 45), at(145, 100, ' ', 11), at(156, 100, '776', 15), at(171, 100, ' ', 30)];
  // Recognised, the first blank loses 45 / 9 = 5 of its 11 points and falls below the limit of 9.
  const read = (isRecognised: boolean) =>
    withCells(indexTextItems([...items, at(201, 100, '12', 10)]), [], { isRecognised });
  expect([false, true].map(read)).toEqual(['0160 9988\t776\t12', '0160 9988 776\t12']);
});
