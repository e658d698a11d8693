/*
 * Checks that a cell whose text wraps onto slightly indented lines comes out as one cell. Both
 * tests place texts at exact positions and run them through flowPageOf without drawn lines, so
 * position and wording alone show where a row begins; then they compare the rows of the resulting
 * table.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { lineOf } from './text-line-fixture.ts';

const RULINGS = { horizontal: [], vertical: [], width: 595, height: 842 };

// Further lines start 6 points to the right of their column, at 86 below 80 and at 268 below 262.
// Row 3 runs over four baselines, from 664 to 628, and on the last of them only its comment goes
// on.
test('texts whose further lines are indented stay in the cells of their table', () => {
  const items = [
    ...lineOf(700, ['No', 50], ['Foodstuff', 80], ['Limit', 230], ['Comment', 262]),
    ...lineOf(688, ['1', 50], ['Leaf vegetables', 80], ['0.5', 240], ['None', 262]),
    ...lineOf(676, ['2', 50], ['Milk', 80], ['0.2', 240], ['Measured in the raw milk', 262]),
    ...lineOf(664, ['3', 50], ['Processed cereal-based', 80], ['2.2', 240], ['Until the results of the', 262]),
    ...lineOf(652, ['products for infants and', 86], ['study are known, all of the', 268]),
    ...lineOf(640, ['young children', 86], ['member states may apply', 268]),
    ...lineOf(628, ['their national rules', 268]),
    ...lineOf(616, ['4', 50], ['Honey', 80], ['0.1', 240], ['See the list of all', 262]),
    ...lineOf(604, ['species below', 268]),
  ];
  const parts = flowPageOf({ items, rulings: RULINGS, boldFonts: new Set() }).flat();
  // A part that is no table maps to false, so a list with one table also rules out text left
  // beside it.
  expect(parts.map((part) => 'kind' in part && part.rows)).toEqual([
    [
      ['No', 'Foodstuff', 'Limit', 'Comment'],
      ['1', 'Leaf vegetables', '0.5', 'None'],
      ['2', 'Milk', '0.2', 'Measured in the raw milk'],
      [
        '3',
        'Processed cereal-based products for infants and young children',
        '2.2',
        'Until the results of the study are known, all of the member states may apply their national rules',
      ],
      ['4', 'Honey', '0.1', 'See the list of all species below'],
    ],
  ]);
});

// Capitals open many wrapped lines here, as "Dachboden" at 56 below "Treppenhaus bis zum" at 50,
// so the indent has to decide. The heading "Pflicht" stands at 160, level with the wrapped lines
// and not with the cells at 154.
test('indented lines begin no row, whatever letter they begin with', () => {
  const items = [
    ...lineOf(700, ['Raum', 50], ['Pflicht', 160], ['Tage', 285], ['Hinweis', 309]),
    ...lineOf(
      688,
      ['Küche im Erdgeschoss', 50],
      ['Herd und Kühlschrank', 154],
      ['7', 300],
      ['Reiniger steht unter', 309],
    ),
    ...lineOf(676, ['reinigen, auch innen', 160], ['Spüle', 315]),
    ...lineOf(664, ['Bad', 50], ['Boden wischen', 154], ['2', 300], ['Keine Chlorreiniger,', 309]),
    ...lineOf(652, ['sie greifen die', 315]),
    ...lineOf(640, ['Fugen an', 315]),
    ...lineOf(628, ['Treppenhaus bis zum', 50], ['Kehren', 154], ['14', 295], ['Im Wechsel mit den', 309]),
    ...lineOf(616, ['Dachboden', 56], ['Nachbarn im ersten', 315]),
    ...lineOf(604, ['Stock', 315]),
    ...lineOf(592, ['Keller und', 50], ['Sieb der Maschine', 154], ['30', 295], ['Plan hängt an der Tür', 309]),
    ...lineOf(580, ['Waschküche', 56], ['leeren und trocken', 160]),
    ...lineOf(568, ['wischen', 160]),
    ...lineOf(556, ['Garten', 50], ['Rasen mähen, Laub', 154], ['10', 295], ['Nicht am Sonntag', 309]),
    ...lineOf(544, ['und Äste auf den', 160]),
    ...lineOf(532, ['Kompost bringen', 160]),
  ];
  const parts = flowPageOf({ items, rulings: RULINGS, boldFonts: new Set() }).flat();
  // The first cells are enough: a wrapped line taken for a row would add an entry.
  expect(parts.map((part) => 'kind' in part && part.rows.map(([name]) => name))).toEqual([
    ['Raum', 'Küche im Erdgeschoss', 'Bad', 'Treppenhaus bis zum Dachboden', 'Keller und Waschküche', 'Garten'],
  ]);
});
