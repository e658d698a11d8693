/*
 * Checks where tables in letters of equal width are cut when a single blank can part two columns
 * as well as two words. Each test draws its lines as strings, read() turns them into placed items
 * for flowPageOf, and the cells that come back are compared.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';

/** The table of a page in typewriter letters, written line by line, with an item up to each wide gap. */
function read(lines: readonly string[]) {
  // A letter's index in the string is its place on the grid, 5 units each, so moving a blank in a
  // sample moves a column. Single blanks stay inside an item.
  const items = lines.flatMap((line, index) =>
    lineOf(
      700 - 12 * index,
      ...Array.from(line.matchAll(/\S+(?: \S+)*/g), (match): LineText => [match[0], 50 + 5 * match.index]),
    ),
  );
  const [table] = flowPageOf({ items, boldFonts: new Set() }).flat();
  return 'kind' in table ? table.rows : undefined;
}

test('a cash book in typewriter letters keeps its dates apart from the texts, one blank behind them', () => {
  const rows = read([
    'Beleg Datum  Text                     Ausgabe',
    '31    01.03. Porto und Briefmarken   1.153,79',
    '32    03.03. Kaffee, Tee, Milch         77,34',
    '33    05.03. Parkgebühren                7,25',
    '34    07.03. Reparatur Werkstatt Kurz   87,22',
  ]);
  expect(rows?.[0]).toEqual(['Beleg', 'Datum', 'Text', 'Ausgabe']);
  // "Porto und" also has a blank below "Reparatur", but "Parkgebühren" covers that place, so no
  // seam runs through the texts.
  expect(rows?.[4]).toEqual(['34', '07.03.', 'Reparatur Werkstatt Kurz', '87,22']);
});

test('a list in typewriter letters keeps phone numbers whole, and rows that only have a name', () => {
  const phones = read([
    'Name              Straße         Ort                Telefon',
    'Müller Jan        Schulweg 65    22918 Bad Dürkheim 04326 44018',
    'Schmidt-Kraus Eva Hauptstraße 30 67944 Bad Dürkheim 09380 71085',
    'Özdemir Can       Schulweg 77    29316 Neustadt     04023 62191',
    'Weber Max         Hauptstraße 68 71904 Neustadt     06734 54075',
  ]);
  // This row has only single blanks and comes in as one item. The blank within the phone numbers
  // lines up in all rows too, but the name "Telefon" reaches over it, which keeps them whole.
  expect(phones?.[2]).toEqual(['Schmidt-Kraus Eva', 'Hauptstraße 30', '67944 Bad Dürkheim', '09380 71085']);
  const days = read([
    'Tag    Beginn  Ende Stunden',
    'Mi 03.  08:00 16:30    8,00',
    'Do 04.  08:15 16:30    7,75',
    'Fr 05.  09:15 15:45    6,00',
    'Sa 06.',
    'So 07.',
    'Mo 08.  08:00 16:45    8,25',
    'Di 09.',
  ]);
  // read() returns the first table only, so "Mo 08." would be missing if "Sa 06." ended it.
  expect(days?.map(([name]) => name)).toEqual([
    'Tag',
    'Mi 03.',
    'Do 04.',
    'Fr 05.',
    'Sa 06.',
    'So 07.',
    'Mo 08.',
    'Di 09.',
  ]);
});

test('the lines of a program keep their remarks whole, with the sign before them', () => {
  const rows = read([
    'st sp[16], 0    // store false to the stack',
    'v3 := ld v0[4]  // load the class word',
    'v4 := and v3, 4 // mask out the tag',
    'v5 := eq v4, 12 // test for an array',
    'xf v5, 1        // side exit without one',
  ]);
  // One blank stands on either side of "//" here; only the one before it may part cells.
  expect(rows?.[3]).toEqual(['v5 := eq v4, 12', '// test for an array']);
});
