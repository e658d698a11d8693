/*
 * Sends one page of positioned text through flowPageOf and checks that an address comes out whole,
 * ahead of the facts that stood between its lines.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { lineOf } from './text-line-fixture.ts';

// By height the two alternate: facts at 702, 688 and 674, address lines at 698, 684 and 670. The
// facts at 660 and 646 lie below the address and still belong to the same list.
test('the facts of an invoice stay one list where they stand between the lines of the address', () => {
  const items = [
    ...lineOf(702, ['Rechnungsnummer', 300], ['RE-118', 460]),
    ...lineOf(698, ['Stadt Köln', 50]),
    ...lineOf(688, ['Rechnungsdatum', 300], ['02.03.2026', 460]),
    ...lineOf(684, ['Ringweg 17', 50]),
    ...lineOf(674, ['Leistungsdatum', 300], ['27.02.2026', 460]),
    ...lineOf(670, ['50667 Köln', 50]),
    ...lineOf(660, ['Bestellnummer', 300], ['A-7', 460]),
    ...lineOf(646, ['Kundennummer', 300], ['204711', 460]),
  ];
  const parts = flowPageOf({ items, boldFonts: new Set() }).flat();
  expect(parts.map((part) => ('kind' in part ? part.rows : part.pieces.map(({ text }) => text)))).toEqual([
    ['Stadt Köln'],
    ['Ringweg 17'],
    ['50667 Köln'],
    [
      ['Rechnungsnummer', 'RE-118'],
      ['Rechnungsdatum', '02.03.2026'],
      ['Leistungsdatum', '27.02.2026'],
      ['Bestellnummer', 'A-7'],
      ['Kundennummer', '204711'],
    ],
  ]);
});
