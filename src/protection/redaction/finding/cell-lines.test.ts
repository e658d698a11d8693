/*
 * Items are laid out as a table, as single letters or as two columns of prose, and readCells puts
 * them in a new order. That order is indexed as text again and mostly searched for terms and
 * patterns, because a name or address counts as read once the search finds it across its line end.
 * The stored order of the items matters as much as their place: columns that are already stored in
 * sequence give nothing.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { indexTextItems } from '../../../pdf/text/text-index.ts';
import { withCells } from './cell-breaks.ts';
import { readCells } from './cell-lines.ts';
import { findSensitiveMatches } from './sensitive-matches.ts';

/** Words of 5 points a letter, each an item as in recognised text, on a sheet that lies askew. */
const words = (x: number, y: number, text: string) =>
  text.split(' ').map((str, at, all) => {
    // "Karl" in "Otto Karl" begins at 150 + 20 + 3 = 173; a gap of 3 is below half the text size,
    // so both stay in one cell.
    const from = x + 5 * all.slice(0, at).join('').length + 3 * at;
    return { str, width: 5 * str.length, transform: [10, 0, 0, 10, from, y - from / 60] } as PageTextItem;
  });

/** Three columns, each 100 points wide. */
const TABLE = [
  ['Nachname', 'Vorname', 'E-Mail'],
  ['Schönfelder-', 'Anna', 'a.schoenfelder@web'],
  ['Krause', '', '.de'],
  ['Am Berg', 'Otto Karl', 'oberbayern@example'],
  ['', 'Maria', '.org'],
].map((row, line) => row.map((text, column) => words(50 + 100 * column, 700 - 12 * line, text)));

const acrossColumns = TABLE.flatMap((row) => row.flat()).filter(({ str }) => str);
const cellByCell = [0, 1, 2].flatMap((column) => TABLE.flatMap((row) => row[column])).filter(({ str }) => str);
/**
 * Turned by a quarter, the items give the same distances along and across the text as before; what
 * differs is their turn, 1 instead of 0.
 */
const onSide = acrossColumns.map((item) => {
  const [, , , , x, y] = item.transform;
  return { ...item, transform: [0, 10, -10, 0, -y, x] };
});

test.each([
  ['as it lies', acrossColumns],
  ['on its side', onSide],
])('what wraps in a cell is found where the text runs across the columns, %s', (_, items) => {
  const { byColumn, besideEachOther } = readCells(items);
  const columns = indexTextItems(byColumn(items));
  expect(columns.text).toContain('\nOtto Karl\nMaria\n');
  const found = (text: string, patterns: string[], terms: string[]) =>
    findSensitiveMatches(text, patterns, terms).map(({ match }) => match.replace(/\s+/g, ' '));
  expect(found(columns.text, [], ['Otto Karl Maria', 'Schönfelder-Krause'])).toHaveLength(2);
  const beside = indexTextItems(besideEachOther(items)).text;
  expect(found(beside, [], ['Anna Schönfelder-Krause'])).toEqual(['Schönfelder- Krause Anna']);
  // withCells marks no broken words in turned text, so the addresses can't be joined there.
  if (items === onSide) return;
  // Column edges come from neighbours in a row, hence the whole page as `onPage`. Both addresses
  // end at 340, the widest point of the last column, and so count as broken.
  const cells = withCells(columns, [], { onPage: indexTextItems(items).spans });
  expect(found(cells, ['email'], [])).toEqual(['a.schoenfelder@web .de', 'oberbayern@example .org']);
});

test('columns whose text is stored line after line aren’t read again', () => {
  expect(readCells(cellByCell).byColumn(cellByCell)).toEqual([]);
});

test('letters that are stored one by one in any order are read as their words', () => {
  const letters = [words(50, 700, 'Anna Berg'), words(50, 680, '14.03.1985')].flat().flatMap((word) =>
    word.str.split('').map((str, at) => {
      const [x, y] = word.transform.slice(4);
      return { ...word, str, width: 5, transform: [10, 0, 0, 10, x + 5 * at, y] };
    }),
  );
  // 7 and 18, the number of letters, have no common factor, so each letter is taken exactly once.
  const shuffled = letters.map((_, at) => letters[(at * 7) % letters.length]);
  const { text } = indexTextItems(readCells(shuffled).byColumn(shuffled));
  expect(text.split(/[\0\n]+/).filter(Boolean)).toEqual(expect.arrayContaining(['14.03.1985', 'Anna Berg']));
});

test('a name that is divided in the first of two columns is found, however wide the blanks before it are', () => {
  const line = (text: string, x: number, y: number, width: number) =>
    ({ str: text, width, transform: [10, 0, 0, 10, x, y] }) as PageTextItem;
  const page = [
    line('der Vielzahl der Anfragen', 50, 712, 120),
    line('Deshalb bitten wir um', 300, 712, 120),
    line('abgeschlossen.', 50, 700, 70),
    line('teilte uns Rei-', 128, 700, 70),
    line('Antwort bis Montag', 300, 700, 120),
    line('chelt mit, dass die Abbuchung', 50, 688, 148),
    line('oder Dienstag.', 300, 688, 120),
  ];
  const { text } = indexTextItems(readCells(page).besideEachOther(page));
  expect(findSensitiveMatches(text, [], ['Reichelt']).map(({ match }) => match)).toContain('Rei-\nchelt');
});
