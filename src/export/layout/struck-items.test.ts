/*
 * The first half splits one text item around its struck word and sorts strikes from underlines;
 * the second paints such a line out of a small white raster.
 */
import { expect, test } from 'vitest';
import { eraseLine, withStruckItems } from './struck-items.ts';

const LINE = { x1: 85, x2: 110, y1: 702.8, y2: 703.2 };

test('struck words become text of their own, and their line leaves the picture', () => {
  const str = 'Er ist nicht, da';
  const item = {
    ...{ str, width: 5 * str.length, height: 10, fontName: 'f', transform: [10, 0, 0, 10, 50, 700] },
    letterStops: Array.from({ length: str.length + 1 }, (_, index) => index / str.length),
  };
  // The second stroke lies below the baseline at 700, so it strikes nothing and is missing from
  // `lines`.
  const { items, lines } = withStruckItems([item], [LINE, { ...LINE, y1: 698, y2: 698.4 }]);
  expect(items.map((part) => [part.str, part.struck, part.transform[4], part.width])).toEqual([
    ['Er ist ', false, 50, 35],
    ['nicht', true, 85, 25],
    [', da', false, 110, 20],
  ]);
  expect(lines).toEqual([LINE]);

  const [width, height] = [200, 20];
  const data = new Uint8ClampedArray(4 * width * height).fill(255);
  const at = (x: number, y: number) => 4 * (y * width + x);
  data.fill(0, at(85, 7), at(110, 7));
  data.fill(0, at(150, 7), at(160, 7));
  // Rows 6 and 7 take the pixels of row 5, in columns 84 to 110 only, so x = 155 stays black.
  eraseLine(LINE, { data, width, height }, 710, 1);
  expect([data[at(86, 7)], data[at(109, 7)], data[at(155, 7)]]).toEqual([255, 255, 0]);
});
