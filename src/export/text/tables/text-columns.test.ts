import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../flow-page.ts';

type Text = [text: string, left: number];

/** Letters of one width, half as wide as high. */
const lineOf = (y: number, ...texts: Text[]): PageTextItem[] =>
  texts.map(([str, x]) => ({
    str,
    transform: [10, 0, 0, 10, x, y],
    width: str.length * 5,
    height: 10,
    fontName: 'f',
    letterStops: Array.from({ length: str.length + 1 }, (_, index) => index / str.length),
  }));

const NO_LINES = { horizontal: [], vertical: [], width: 595, height: 842 };

const read = (items: PageTextItem[]) =>
  flowPageOf({ items, rulings: NO_LINES, boldFonts: new Set() })
    .flat()
    .map((part) => ('kind' in part ? part.rows : part.pieces.map(({ text }) => text).join(' ')));

test('short names beside long texts make rows, without room between these and where two texts nearly touch', () => {
  const items = [
    ...lineOf(700, ['Merkmal der Wahl', 50], ['Erster Weg', 160], ['Zweiter Weg', 300]),
    ...lineOf(688, ['Aufwand der Ämter', 50], ['Steigt in den beiden', 160], ['Bleibt in allen', 300]),
    ...lineOf(676, ['ersten Jahren', 160], ['Ländern gleich', 300]),
    ...lineOf(664, ['Wirkung am Markt', 50], ['Zeigt sich erst nach', 160], ['Gering', 300]),
    ...lineOf(652, ['einigen Monaten', 160]),
    ...lineOf(640, ['Kosten des Betriebs', 50], ['Sinken für alle', 160], ['Steigen für kleine', 300]),
    ...lineOf(628, ['großen Betriebe', 160], ['Betriebe deutlich', 300]),
    ...lineOf(616, ['Folgen für Kunden', 50], ['Gering', 160], ['Keine oder geringe', 300]),
  ];
  const [table] = read(items);
  expect(table.slice(0, 4)).toEqual([
    ['Merkmal der Wahl', 'Erster Weg', 'Zweiter Weg'],
    ['Aufwand der Ämter', 'Steigt in den beiden ersten Jahren', 'Bleibt in allen Ländern gleich'],
    ['Wirkung am Markt', 'Zeigt sich erst nach einigen Monaten', 'Gering'],
    ['Kosten des Betriebs', 'Sinken für alle großen Betriebe', 'Steigen für kleine Betriebe deutlich'],
  ]);
});

test('a table whose rows are named by letters is one', () => {
  const rows = ['A', 'B'].map((name, index) => lineOf(700 - 12 * index, [name, 50], ['12', 100], ['7', 150]));
  expect(read(rows.flat())).toEqual([
    [
      ['A', '12', '7'],
      ['B', '12', '7'],
    ],
  ]);
});

test('numbered chapters with their pages are no table', () => {
  const chapters = [
    ['1', 'Einleitung', '3'],
    ['1.1', 'Ziele', '3'],
    ['1.2', 'Vorgehen', '5'],
    ['2', 'Ergebnisse', '8'],
  ];
  const items = chapters.flatMap(([number, title, page], index) =>
    lineOf(700 - 12 * index, [number, 50], [title, 100], [page, 500]),
  );
  expect(read(items)[0]).toBe('1 Einleitung 3');
});

test('a first row in which most numbers are missing is none of names', () => {
  const items = [
    ...lineOf(700, ['Quelle', 50], ['Blei', 150], ['Zink', 200], ['Ruß', 250]),
    ...lineOf(688, ['Ofen', 50], ['12', 150], ['ND', 200], ['ND', 250]),
    ...lineOf(676, ['Kessel', 50], ['2.6E-06', 150], ['ND', 200], ['ND', 250]),
  ];
  expect(read(items)).toEqual([
    [
      ['Quelle', 'Blei', 'Zink', 'Ruß'],
      ['Ofen', '12', 'ND', 'ND'],
      ['Kessel', '2.6E-06', 'ND', 'ND'],
    ],
  ]);
});
