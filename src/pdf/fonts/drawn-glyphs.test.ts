/*
 * Feeds `styleOfStems` outlines made from a few measures instead of a font's. Only one letter is
 * on offer in each test, so the verdict must come from that letter's stem and foot.
 */
import { expect, test } from 'vitest';
import { styleOfStems } from './drawn-glyphs.ts';

/** An "H" without its bar and its second stem, 700 high, its foot as wide as given, leaning by so much. */
function letter(stem: number, foot: number, lean: number) {
  const at = (x: number, y: number): [number, number] => [x + lean * y, y];
  return [
    [
      at(-foot / 2, 0),
      at(foot / 2, 0),
      at(foot / 2, 25),
      at(stem / 2, 25),
      at(stem / 2, 700),
      at(-stem / 2, 700),
      at(-stem / 2, 25),
      at(-foot / 2, 25),
    ],
  ];
}

test.each([
  ['a light one', [80, 80, 0], { bold: false, italic: false, serif: false }],
  ['a bold one', [140, 140, 0], { bold: true, italic: false, serif: false }],
  ['one with serifs', [80, 240, 0], { bold: false, italic: false, serif: true }],
  ['a slanted one', [80, 80, 0.2], { bold: false, italic: true, serif: false }],
] as const)('the stem tells the style of %s', (_, [stem, foot, lean], style) => {
  // A bold "H" of this height has a stem above 0.163 × 700 = 114.1, which 140 passes and 80
  // doesn't.
  expect(styleOfStems((text) => (text === 'H' ? letter(stem, foot, lean) : undefined))).toMatchObject(style);
});

test('an arm that joins the stem makes a letter neither slanted nor bold', () => {
  const [stem] = letter(80, 80, 0);
  const arm: [number, number][] = [
    [40, 180],
    [300, 180],
    [300, 700],
    [40, 700],
  ];
  // The arm starts at 180, between the measured heights 126 and 224. The widths there are 80 and
  // 340, and the smaller one decides.
  const style = styleOfStems((text) => (text === 'k' ? [[...stem.slice(0, 4), ...arm, ...stem.slice(5)]] : undefined));
  expect(style).toMatchObject({ bold: false, italic: false });
});
