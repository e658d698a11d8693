import { expect, test } from 'vitest';
import { bytesOf, pdfOf, textAt } from '../export-fixture.ts';
import { exportPages } from '../export-pages.ts';

/** As spreadsheets write a text that is too long for its cell. */
const cutOff = (text: string, y: number) => `q 60 ${y - 3} 80 14 re W* n\n${textAt(text, 60, y)}Q\n`;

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
  const html = new TextDecoder().decode(await bytesOf(blob));
  const cells = Array.from(html.matchAll(/<tr>(.*?)<\/tr>/gs), ([, row]) =>
    Array.from(row.matchAll(/<t[dh][^>]*>(.*?)<\/t[dh]>/gs), ([, cell]) => cell),
  );
  expect(cells).toEqual([
    ['Artikel', 'Einheit', 'Preis'],
    ['Kartoffelmehl fein', '750 g', '1,89'],
    ['Haferflocken..', '500 g', '0,79'],
    ['Tomatenmark in Dosen', '200 g', '0,99'],
  ]);
});
