import { expect, test } from 'vitest';
import { bytesOf, pdfOf, textAt } from '../export-fixture.ts';
import { exportPages } from '../export-pages.ts';

/** As spreadsheets write a text that is too long for its cell. */
const cutOff = (text: string, y: number) => `q 60 ${y - 3} 80 14 re W* n\n${textAt(text, 60, y)}Q\n`;

const cellsOf = (html: string) =>
  Array.from(html.matchAll(/<tr>(.*?)<\/tr>/gs), ([, row]) =>
    Array.from(row.matchAll(/<t[dh][^>]*>(.*?)<\/t[dh]>/gs), ([, cell]) => cell),
  );

test('names cut off by a narrow cell stay apart from the next column', async () => {
  const rows = [
    textAt('Artikel', 60, 730) + textAt('Einheit', 141, 730) + textAt('Preis', 220, 730),
    cutOff('Kartoffelmehl fein', 715) + textAt('750 g', 141, 715) + textAt('1,89', 220, 715),
    // Fits to the last point.
    textAt('Haferflocken..', 60, 700) + textAt('500 g', 141, 700) + textAt('0,79', 220, 700),
    cutOff('Tomatenmark in Dosen', 685) + textAt('200 g', 141, 685) + textAt('0,99', 220, 685),
  ];
  const bytes = await pdfOf([{ content: rows.join('') }]);
  const { blob } = await exportPages({ bytes, baseName: 'Vorrat', pageNumbers: [1] }, 'html');
  expect(cellsOf(new TextDecoder().decode(await bytesOf(blob)))).toEqual([
    ['Artikel', 'Einheit', 'Preis'],
    ['Kartoffelmehl fein', '750 g', '1,89'],
    ['Haferflocken..', '500 g', '0,79'],
    ['Tomatenmark in Dosen', '200 g', '0,99'],
  ]);
});

test('the lines that a row is too low for stand in their own cell, not in those above and below', async () => {
  const rows = [
    textAt('Zweck', 60, 730) + textAt('Betrag', 220, 730),
    `q 60 712 150 14 re W* n\n${textAt('Miete der Wohnung', 60, 729)}${textAt('in der Lindengasse', 60, 715)}Q\n`,
    `q 215 712 90 14 re W* n\n${textAt('1.250,00 EUR', 220, 729)}${textAt('(bezahlt)', 220, 715)}Q\n`,
    textAt('Strom', 60, 700) + textAt('85,00 EUR', 220, 700),
    textAt('Wasser', 60, 685) + textAt('41,20 EUR', 220, 685),
  ];
  const bytes = await pdfOf([{ content: rows.join('') }]);
  const { blob } = await exportPages({ bytes, baseName: 'Ausgaben', pageNumbers: [1] }, 'html');
  expect(cellsOf(new TextDecoder().decode(await bytesOf(blob)))).toEqual([
    ['Zweck', 'Betrag'],
    ['Miete der Wohnung in der Lindengasse', '1.250,00 EUR (bezahlt)'],
    ['Strom', '85,00 EUR'],
    ['Wasser', '41,20 EUR'],
  ]);
});

test('a first letter that is drawn within its own place stays in its word', async () => {
  const line = (first: string, x: number, rest: string, y: number) =>
    `q 60 ${y - 3} ${x - 60} 14 re W n\n${textAt(first, 60, y)}Q\n${textAt(rest, x, y)}`;
  const lines = [line('E', 68, 'in Absatz', 730), line('D', 68.7, 'er Text dazu', 716), line('E', 68, 'nde', 702)];
  const bytes = await pdfOf([{ content: lines.join('') }]);
  const { blob } = await exportPages({ bytes, baseName: 'Brief', pageNumbers: [1] }, 'txt');
  const text = new TextDecoder().decode(await bytesOf(blob));
  for (const words of ['Ein Absatz', 'Der Text dazu', 'Ende']) expect(text).toContain(words);
});

test('columns of a printed list stay apart where hardly more than a blank stands between them', async () => {
  const row = (cells: string[], y: number) =>
    cells.map((text, column) => textAt(text, [60, 111, 150, 212][column], y)).join('');
  const rows = [
    ['HKV-001', 'Bad', '31.12.2023', 'kumuliert'],
    ['HKV-002', 'Flur', '30.11.2023', 'Stichtag'],
    ['HKV-003', 'Keller', '15.10.2023', 'kumuliert'],
    ['HKV-004', 'Bad', '01.12.2023', 'Stichtag'],
  ];
  const bytes = await pdfOf([{ content: rows.map((cells, index) => row(cells, 730 - 15 * index)).join('') }]);
  const { blob } = await exportPages({ bytes, baseName: 'Ablesung', pageNumbers: [1] }, 'html');
  expect(cellsOf(new TextDecoder().decode(await bytesOf(blob)))).toEqual(rows);
});
