/*
 * Lays out small pages by hand, as texts with positions plus drawn lines, and checks what
 * `withFormulasInLine` makes of them. The first table expects a formula folded into one line of
 * text, the second expects similar layouts to come out untouched. Both go through `typed`, which
 * builds the items and joins the resulting strings.
 */
import { expect, test } from 'vitest';
import { withFormulasInLine } from './formulas-in-line.ts';

/**
 * Baselines grow upwards, so 507 stands above a line at 502.5 and 493 below it.
 */
type Text = [text: string, left: number, baseline: number, size?: number, width?: number];
const line = (x1: number, x2: number, y: number) => ({ x1, x2, y1: y, y2: y + 0.4 });

/** In the order in which TeX and word processors write them; letters half as wide as high. */
function typed(texts: readonly Text[], lines: readonly ReturnType<typeof line>[]): string {
  // By default "1" in size 7 is 3.5 wide, so at 81.5 it ends at 85, inside a line from 81 to 85.5.
  const items = texts.map(([str, x, y, size = 10, width = (str.length * size) / 2]) => ({
    ...{ str, width, height: size, fontName: 'f', transform: [size, 0, 0, size, x, y] },
  }));
  // Joined without a separator, so each blank in the result comes from the strings themselves.
  return withFormulasInLine(items, [...lines])
    .map(({ str }) => str)
    .join('');
}

// The order of the texts matters, as a fraction's parts are sought among neighbours. In the first
// case "nach 2" has its baseline 2.5 below the line, a quarter of its size, so it counts as
// standing beside the fraction. Shorter lines are handled first, which makes the root one item
// before its fraction is built.
test.each<[string, string, Text[], ReturnType<typeof line>[]]>([
  [
    'a fraction in a sentence',
    'nach 2 1/2 Stunden',
    [
      ['nach 2', 50, 500],
      ['1', 81.5, 504, 7],
      ['2', 81.5, 497, 7],
      ['Stunden', 88, 500],
    ],
    [line(81, 85.5, 502.5)],
  ],
  [
    'a fraction of words behind a sign',
    'Quote = Gewinn/Umsatz',
    [
      ['Quote = ', 10, 500],
      ['Gewinn', 50, 507],
      ['Umsatz', 50, 493],
    ],
    [line(50, 80, 502.5)],
  ],
  [
    'a root in a fraction',
    'x=(−b±√(b²−4c))/(2a)',
    [
      ...([
        ['x=', 50, 500],
        ['−b±', 61, 507],
        ['√', 76, 515, 10, 8],
        ['b', 84, 507],
        ['2', 89, 510, 7],
      ] as Text[]),
      ...([
        ['−4c', 93, 507],
        ['2a', 79, 493],
      ] as Text[]),
    ],
    [line(84, 108, 515), line(61, 108, 502.5)],
  ],
  [
    'the limits of a sum',
    '∑_(i=1)^n i',
    [
      ['n', 52, 512, 7],
      ['∑', 50, 510, 10, 14],
      ['i=1', 51, 488, 7],
      ['i', 66, 500],
    ],
    [],
  ],
  [
    'a fraction in a table',
    '3/8 0,375',
    [
      ['3', 51, 504, 7],
      ['8', 51, 497, 7],
      ['0,375', 120, 500],
    ],
    [line(51, 55, 502.5)],
  ],
  [
    'amounts in a formula',
    'Quote = 800,00/920,00',
    [
      ['Quote =', 13, 500],
      ['800,00', 50, 507],
      ['920,00', 50, 493],
    ],
    [line(50, 80, 502.5)],
  ],
  [
    'a power behind brackets as high as their fraction',
    'K·(1+p/100)^n',
    [
      ['K·', 50, 500],
      ['(', 60, 511],
      ['1+', 65, 500],
      ['p', 80, 507],
      ['100', 75, 493],
      [')', 90, 511],
      ['n', 95, 509, 7],
    ],
    [line(75, 90, 502.5)],
  ],
])('%s is typed as %s', (_, expected, texts, lines) => {
  expect(typed(texts, lines)).toBe(expected);
});

// Each case fails a different check: "Summe" lies 12 below the line, too far to be beside it,
// while "Preis" is beside it but the amounts contain "€" and no formula sign adjoins them.
test.each<[string, Text[], ReturnType<typeof line>[]]>([
  [
    'a sum below its numbers',
    [
      ['Summe', 20, 488],
      ['12,00', 60, 505],
      ['24,00', 60, 488],
    ],
    [line(60, 85, 500)],
  ],
  [
    'a sum with its sign beside the line',
    [
      ['=', 40, 500],
      ['800,00', 50, 507],
      ['920,00', 50, 493],
    ],
    [line(50, 80, 502.5)],
  ],
  [
    'a name above a line to sign on',
    [
      ['J. Weiß', 55, 503],
      ['Vermieter', 50, 490],
    ],
    [line(50, 95, 500)],
  ],
  [
    'a cell with a line across it between two that reach over both rows',
    [
      ['Preis', 20, 500],
      ['12,50 €', 50, 507],
      ['15,00 €', 50, 493],
      ['je Person', 90, 500],
    ],
    [line(50, 85, 502.5)],
  ],
  [
    'an underlined word',
    [
      ['Der', 30, 500],
      ['neue', 50, 500],
      ['Plan', 50, 488],
    ],
    [line(50, 70, 499)],
  ],
])('%s is no fraction', (_, texts, lines) => {
  // An added blank would fail this too.
  expect(typed(texts, lines)).toBe(texts.map(([text]) => text).join(''));
});
