/*
 * Runs short content strings through the parser and the interpreter, then compares the resulting
 * runs by place, colour and graphics states. A shared helper stands in for the page's fonts and
 * resources, so the expected numbers can be worked out by hand. Colours are checked both as rgb
 * values and as the operators that set them again.
 */
import { describe, expect, test } from 'vitest';
import { encodeLatin1 } from '../../formats/bytes.ts';
import type { FontInfo } from '../fonts/font-info.ts';
import { parseContentOps } from './content-ops.ts';
import type { ColorMeaning } from './page-look.ts';
import { colorToRgb, fillOperator, interpretTextRuns } from './text-runs.ts';

/**
 * A name that isn't listed, such as F1, gives null, and each byte then counts as 500 wide: (AB) at
 * size 10 moves 2 × 5 = 10.
 */
const fonts: Record<string, Pick<FontInfo, 'twoByte' | 'width'>> = {
  Two: { twoByte: true, width: (code) => (code === 32 ? 250 : 1000) },
  One: { twoByte: false, width: () => 500 },
};
const meanings: Record<string, ColorMeaning> = { Black: 'tint', Lab: 'other' };

const runsOf = (content: string) =>
  interpretTextRuns(parseContentOps(encodeLatin1(content)), (name) => (fonts[name] as FontInfo) ?? null, undefined, {
    colorMeaning: (space) => meanings[space],
    isPortableState: (name) => name !== 'Mask',
    fillAlpha: () => undefined,
    isBlended: () => false,
  });

describe('places of runs', () => {
  // With spacing and scale, A and B each move (5 + 1) × 0.5 = 3 and the space (5 + 1 + 3) × 0.5 =
  // 4.5, together 10.5. The two-byte code 0020 gets no word spacing: 2.5 + 10 = 12.5. Turned text
  // has its rise of 2 to the left, hence x = 48.
  test.each([
    ['a plain line', 'BT /F1 10 Tf 100 700 Td (AB) Tj ET', [100, 700], [110, 700], 10],
    ['an adjusted one', 'BT /F1 10 Tf 100 700 Td [(A) -500 (B)] TJ ET', [100, 700], [115, 700], 10],
    ['a scaled page', '.5 0 0 .5 0 0 cm BT /F1 10 Tf 100 700 Td (AB) Tj ET', [50, 350], [55, 350], 5],
    ['spacing and scale', 'BT /One 10 Tf 1 Tc 3 Tw 50 Tz 0 0 Td (A B) Tj ET', [0, 0], [10.5, 0], 10],
    ['two-byte codes, no word spacing', 'BT /Two 10 Tf 3 Tw 0 0 Td <00200041> Tj ET', [0, 0], [12.5, 0], 10],
    ['the next line', "BT /F1 10 Tf 14 TL 100 700 Td (AB) ' ET", [100, 686], [110, 686], 10],
    ['the next line with spacing', 'BT /F1 10 Tf 14 TL 100 700 Td 2 1 (AB) " ET', [100, 686], [112, 686], 10],
    ['turned text', 'BT /F1 10 Tf 0 1 -1 0 50 50 Tm 2 Ts (AB) Tj ET', [48, 50], [48, 60], 10],
    ['a Q without its q', 'BT /F1 10 Tf Q 5 5 Td (A) Tj ET', [5, 5], [10, 5], 10],
  ])('%s', (_, content, origin, end, size) => {
    const [run] = runsOf(content);
    expect(run.origin).toEqual(origin.map((value) => expect.closeTo(value)));
    expect(run.end).toEqual(end.map((value) => expect.closeTo(value)));
    expect(run.userSize).toBeCloseTo(size);
  });

  test('the second of two runs starts where the first ends', () => {
    // Q restores the spacing of 1 but leaves the text position alone, as that isn't part of the
    // saved state.
    const [first, second] = runsOf('q BT /F1 10 Tf 1 Tc (AB) Tj q 5 Tc Q (C) Tj ET Q');
    expect(second.origin).toEqual(first.end);
    expect(second).toMatchObject({ charSpacing: 1, glyphs: 1, index: 8 });
  });
});

describe('colours of runs', () => {
  test.each([
    ['rgb', '1 0 0 rg', [1, 0, 0], '1 0 0 rg'],
    ['cmyk', '0 0 0 1 k', [0, 0, 0], '0 0 0 1 k'],
    ['a profile’s space', '/CS0 cs .2 .4 .6 sc', [0.2, 0.4, 0.6], '/CS0 cs 0.2 0.4 0.6 sc'],
    ['full tint of an ink', '/Black cs 1 scn', [0, 0, 0], '/Black cs 1 scn'],
    ['an ink’s first tint', '/Black cs', [0, 0, 0], '/Black cs'],
    ['a space only a renderer knows', '/Lab cs 90 5 5 scn', [0, 0, 0], '/Lab cs 90 5 5 scn'],
    ['a pattern', '/Pattern cs /P1 scn', [0, 0, 0], '/Pattern cs /P1 scn'],
    ['what q had saved', '1 0 0 rg q 0 g Q', [1, 0, 0], '1 0 0 rg'],
  ])('%s', (_, content, rgb, operator) => {
    const [run] = runsOf(`${content} BT (A) Tj ET`);
    expect(colorToRgb(run.fill)).toEqual(rgb);
    expect(fillOperator(run)).toBe(operator);
  });
});

test('keeps the graphics states in force, but for masks', () => {
  // A name set again moves to the end, so A, B, A becomes B, A.
  const runs = runsOf('/A gs q /Mask gs /B gs /A gs BT (x) Tj ET Q BT (y) Tj ET');
  expect(runs.map(({ states }) => states)).toEqual([['B', 'A'], ['A']]);
});
