import { expect, test } from 'vitest';
import { describePageSize } from './page-size.ts';
import { mmToPoints as mm } from './units.ts';

test.each([
  [595.28, 841.89, 'A4 hoch (210 × 297 mm)'],
  [841.89, 595.28, 'A4 quer (297 × 210 mm)'],
  [612, 792, 'Letter hoch (216 × 279 mm)'],
  [mm(211), mm(296), 'A4 hoch (211 × 296 mm)'],
  [mm(200), mm(300), '200 × 300 mm'],
  [500, 500, '176 × 176 mm'],
])('%f × %f points is %s', (width, height, text) => {
  expect(describePageSize(width, height)).toBe(text);
});
