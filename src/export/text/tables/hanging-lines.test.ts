import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { lineOf } from './text-line-fixture.ts';

const RULINGS = { horizontal: [], vertical: [], width: 595, height: 842 };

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
