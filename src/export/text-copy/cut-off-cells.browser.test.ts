import { expect, test } from 'vitest';
import { bytesOf, partOf, pdfOf, textAt } from '../export-fixture.ts';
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

test('numbers of columns without any room between them stay apart, also in a last row on the next page', async () => {
  // As browsers draw a cell that ends at `right`: each letter by itself.
  const numberAt = (text: string, right: number, y: number) => {
    const widths = Array.from(text, (sign) => 12 * (/\d/.test(sign) ? 0.556 : 0.278));
    const left = right - widths.reduce((sum, width) => sum + width, 0);
    const shows = Array.from(text, (sign, index) => `${index ? widths[index - 1] : 0} 0 Td (${sign}) Tj`);
    return `BT /F 12 Tf ${left} ${y} Td ${shows.join(' ')} ET\n`;
  };
  const rows = [
    ['Tropf', '5', '15,70', '2.731,45'],
    ['Schale', '100', '7,37', '214,53'],
    ['Becher', '10', '22,28', '2.090,13'],
    ['Teller', '1', '32,64', '376,26'],
    ['Kanne', '25', '18,30', '1.462,76'],
  ];
  const rights = [0, 140, 170.02, 216.71];
  const drawn = ([name, ...numbers]: string[], y: number) =>
    textAt(name, 60, y) + numbers.map((text, index) => numberAt(text, rights[index + 1], y)).join('');
  const first = rows.slice(0, 4).map((row, index) => drawn(row, 730 - 15 * index));
  const bytes = await pdfOf([{ content: first.join('') }, { content: drawn(rows[4], 730) }]);
  const { blob } = await exportPages({ bytes, baseName: 'Preise', pageNumbers: [1, 2] }, 'xlsx');
  const zip = await bytesOf(blob);
  const numbersOf = (sheet: number) =>
    Array.from(partOf(zip, `xl/worksheets/sheet${sheet}.xml`).matchAll(/<v>([\d.]+)<\/v>/g), ([, value]) => value);
  expect(numbersOf(1)).toEqual(expect.arrayContaining(['15.7', '2731.45', '214.53', '22.28', '2090.13', '376.26']));
  expect(numbersOf(2)).toEqual(expect.arrayContaining(['25', '18.3', '1462.76']));
});

test('Word keeps an amount and the text of the next narrow column in cells of their own', async () => {
  const rows = [
    ['Fenster', '1.489,38 EUR', 'Absatz 2 Nr. 1'],
    ['Gerust', '2.652,67 EUR', 'Absatz 4 Nr. 2'],
    ['Anstrich', '1.422,21 EUR', 'Absatz 6 Nr. 1'],
    ['Fahrt', '1.454,08 EUR', 'Absatz 6 Nr. 3'],
  ];
  const drawn = rows.map((cells, index) =>
    cells.map((text, column) => textAt(text, [60, 160, 240][column], 730 - 15 * index)).join(''),
  );
  const bytes = await pdfOf([{ content: drawn.join('') }]);
  const { blob } = await exportPages({ bytes, baseName: 'Vertrag', pageNumbers: [1] }, 'docx');
  const xml = partOf(await bytesOf(blob), 'word/document.xml');
  const cells = Array.from(xml.matchAll(/<w:tc>.*?<\/w:tc>/gs), ([cell]) => cell.replace(/<[^>]*>/g, ''));
  expect(cells).toEqual(rows.flat());
});

test('the bullets of a list and dots that lead to a number make no columns in Word', async () => {
  const texts = ['Heizung warten', 'Keller fegen', 'Treppe wischen', 'Garten pflegen'];
  const drawn = texts.map(
    (text, index) =>
      `BT /F 12 Tf 60 ${700 - 15 * index} Td <95> Tj ET ` +
      textAt(text, 70, 700 - 15 * index) +
      textAt(`Abschnitt ${index + 1}`, 60, 500 - 15 * index) +
      textAt('. . . . . . .', 128, 500 - 15 * index),
  );
  const bytes = await pdfOf([{ content: drawn.join('') }]);
  const { blob } = await exportPages({ bytes, baseName: 'Hausordnung', pageNumbers: [1] }, 'docx');
  const xml = partOf(await bytesOf(blob), 'word/document.xml');
  expect(xml).not.toContain('<w:tc>');
  expect(xml.replace(/<[^>]*>/g, '')).toContain('Abschnitt 1 . .');
});

test('signs from another font stay in the size and the price that a typesetter begins anew for them', async () => {
  const row = (name: string, size: string, price: string, y: number) =>
    `BT /F 12 Tf 60 ${y} Td (${name}) Tj 80 0 Td (${size}) Tj /B 12 Tf 16.7 0 Td <d7> Tj /F 12 Tf 10.1 0 Td (65) Tj \
/B 12 Tf 16.7 0 Td <d7> Tj /F 12 Tf 10.1 0 Td (25 cm) Tj 60 0 Td (${price}) Tj /B 12 Tf 33.4 0 Td <80> Tj ET\n`;
  const rows = [row('Kiste', '77', '24,90', 730), row('Truhe', '90', '38,50', 715), row('Hocker', '40', '59,00', 700)];
  const bytes = await pdfOf([{ content: rows.join('') }]);
  const { blob } = await exportPages({ bytes, baseName: 'Preise', pageNumbers: [1] }, 'html');
  expect(cellsOf(new TextDecoder().decode(await bytesOf(blob)))).toEqual([
    ['Kiste', '77 × 65 × 25 cm', '24,90 €'],
    ['Truhe', '90 × 65 × 25 cm', '38,50 €'],
    ['Hocker', '40 × 65 × 25 cm', '59,00 €'],
  ]);
});
