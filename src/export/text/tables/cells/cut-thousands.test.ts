/*
 * Lays out small tables as positioned text, sends them through the whole page flow and compares
 * the cells that come out. Rows are given as lines of texts, with an empty string where a line
 * leaves a column blank.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../../flow-page.ts';
import { lineOf } from '../text-line-fixture.ts';

const tablesOf = (items: PageTextItem[]) =>
  flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));

/** Rows of a name and numbers that end at the same places; the lines of one cell are nearer than rows. */
function tableOf(rows: string[][][], rights: number[]): PageTextItem[] {
  let y = 700;
  return rows.flatMap((lines) => {
    // Lines of a row are 12 apart, rows 16. A number starts 5 per character left of its column's
    // edge: "598" ending at 255 starts at 240.
    const items = lines.flatMap((texts, line) =>
      lineOf(
        y - 12 * line,
        ...texts.flatMap((text, column): [string, number][] =>
          text ? [[text, column === 0 ? 50 : rights[column - 1] - 5 * text.length]] : [],
        ),
      ),
    );
    y -= 12 * lines.length + 4;
    return items;
  });
}

test('numbers that a narrow column broke at the blank between their thousands are whole', () => {
  // "006" begins with a zero, so it must be a rest; that settles "598" beside it and "993" below
  // it in the same column.
  const rows = [
    [['Jahr', 'Kohle', 'Gas', 'Öl', 'Summe']],
    [
      ['Aufkommen', '138', '4', '64', '2 501'],
      ['', '', '598', '006', ''],
    ],
    [['Einfuhr', '75', '118', '56', '31 775']],
    [
      ['Gewinnung im', '983', '1', '51', '160'],
      ['letzten Jahr', '', '147', '993', ''],
    ],
    [['Ausfuhr', '210', '24', '17', '233']],
  ];
  expect(tablesOf(tableOf(rows, [220, 255, 290, 340]))).toEqual([
    [
      ['Jahr', 'Kohle', 'Gas', 'Öl', 'Summe'],
      ['Aufkommen', '138', '4 598', '64 006', '2 501'],
      ['Einfuhr', '75', '118', '56', '31 775'],
      ['Gewinnung im letzten Jahr', '983', '1 147', '51 993', '160'],
      ['Ausfuhr', '210', '24', '17', '233'],
    ],
  ]);
});

test('two numbers below each other in every cell of a column stay two', () => {
  // "2 500" shows that blanks part thousands here, yet no column has a whole number to compare
  // with: the years above don't count.
  const rows = [
    [['Kreis', '2010', '2011', 'Summe']],
    ...[
      ['Bonn', '12', '33', '2 500', '104', '230'],
      ['Köln', '8', '17', '1 100', '377', '418'],
      ['Ulm', '25', '61', '300', '920', '115'],
    ].map(([name, a, b, sum, c, d]) => [
      [name, a, b, sum],
      ['', c, d, ''],
    ]),
  ];
  expect(tablesOf(tableOf(rows, [220, 255, 300])).flat(2)).toEqual(expect.arrayContaining(['12', '104', '61', '115']));
});
