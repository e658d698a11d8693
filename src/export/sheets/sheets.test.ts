import { strFromU8, unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { csvText } from '../../formats/csv.ts';
import type { FlowPage, FlowRow } from '../text/flow-rows.ts';
import type { FlowTable } from '../text/flow-text.ts';
import { joinPartedCells } from '../text/tables/parted-cells.ts';
import {
  asWritten,
  type CellValue,
  type NumberCellFormat,
  parseCellValue,
  parseEnglishCellValue,
  partsThousandsWithDots,
  writesEnglishNumbers,
} from './cell-value.ts';
import { parseTable } from './parse-table.ts';
import {
  hasLooseRows,
  isCutOffColumn,
  joinPartedRows,
  sheetRows,
  statementWidths,
  withCutOffColumns,
} from './sheet-rows.ts';
import { cellXml, excelSerialOf, worksheetXml, writtenFormat } from './worksheet-xml.ts';
import { uniqueSheetNames, writeXlsx } from './write-xlsx.ts';

const number = (n: number, format: NumberCellFormat, decimals?: number) =>
  decimals === undefined ? { n, format } : { n, format, decimals };

test.each<[string, CellValue]>([
  ['1.234,56 €', number(1234.56, 'euro', 2)],
  ['€ -5', number(-5, 'euro', 0)],
  ['-€ 12,50', number(-12.5, 'euro', 2)],
  ['7 EUR', number(7, 'euro', 0)],
  ['EUR 5', 'EUR 5'],
  ['12,5 %', number(0.125, 'percent', 1)],
  ['5,6 %', number(0.056, 'percent', 1)],
  ['\u22123', number(-3, 'integer')],
  ['1.234', number(1234, 'integer')],
  ['7 813 311', number(7813311, 'integer')],
  ['\u22121\u202f234,50 €', number(-1234.5, 'euro', 2)],
  ['12 345 678 901', '12 345 678 901'],
  ['030 123 456', '030 123 456'],
  ['+49 931 123 456', '+49 931 123 456'],
  ['1.23', '1.23'],
  ['0,0156', number(0.0156, 'decimal', 4)],
  ['+3.214,55', number(3214.55, 'decimal', 2)],
  ['- 100,00', number(-100, 'decimal', 2)],
  ['1.242,57-', number(-1242.57, 'decimal', 2)],
  ['545,88 + EUR', number(545.88, 'euro', 2)],
  ['12-', '12-'],
  ['1.249,– €', number(1249, 'euro', 2)],
  ['+49170123456', '+49170123456'],
  ['0.984', '0.984'],
  ['0815', '0815'],
  ['1234567890123456', '1234567890123456'],
  ['29.02.2024', { date: [2024, 2, 29] }],
  ['29.02.2023', '29.02.2023'],
  ['1.13.2020', '1.13.2020'],
  [' a\u00a0b ', 'a b'],
  ['6.257²', { ...number(6257, 'integer'), mark: '²' }],
  ['-0,25 **', { ...number(-0.25, 'decimal', 2), mark: '**' }],
  ['10²', '10²'],
])('the cell text "%s"', (text, cell) => {
  expect(parseCellValue(text)).toEqual(cell);
});

test.each<[string, CellValue]>([
  ['175,820', number(175820, 'integer')],
  ['1,234.50 €', number(1234.5, 'euro', 2)],
  ['12.5%', number(0.125, 'percent', 1)],
  ['01.02.2020', { date: [2020, 2, 1] }],
  ['(2,983)', '(2,983)'],
])('the cell text "%s" in an English document', (text, cell) => {
  expect(parseEnglishCellValue(text)).toEqual(cell);
});

test('brackets make a number negative beside plain ones, but not where they hold shares or errors', () => {
  const rows = [
    ['Gewinn', '1.250', '(4,7)'],
    ['Verlust', '(31.874)', '(9,1)'],
    ['', '(120)', ''],
  ];
  const [, [, loss, share], [, error]] = parseTable(rows, parseCellValue);
  expect([loss, share, error]).toEqual([number(-31874, 'integer'), '(9,1)', '(120)']);

  const namedFurtherOn = rows.map((row) => ['', ...row]);
  expect(parseTable(namedFurtherOn, parseCellValue)).toEqual(
    parseTable(rows, parseCellValue).map((row) => ['', ...row]),
  );
});

test('beside "0.284", "1.635" is no number of thousands, though the document is German', () => {
  const rows = [
    ['Openness', '0.284'],
    ['Inflation', '1.635**'],
  ];
  expect(parseTable(rows, parseCellValue)[1][1]).toMatchObject({ n: 1.635, mark: '**' });
});

test('numbers in brackets that count the columns stay as they are', () => {
  const rows = [
    ['Branche', 'Betriebe', 'Umsatz'],
    ['(1)', '(2)', '(3)'],
    ['Handel', '1.250', '94.250'],
  ];
  expect(parseTable(rows, parseCellValue)[1]).toEqual(rows[1]);
});

test('a year with the mark of a note names its row, and an amount stays a number', () => {
  const [[year, amount]] = parseTable([['1996¹', '1996¹']], parseCellValue);
  expect([year, amount]).toEqual(['1996¹', { ...number(1996, 'integer'), mark: '¹' }]);
});

test('brackets and signs behind whole numbers count where the amounts of the table are written that way', () => {
  const account = [
    ['Erlöse', '(1)', '4.812.004,18', '4.512'],
    ['Material', '(2)', '(2.107.443,90)', '(1.998)'],
    ['Personal', '(3)', '(1.204.000,00)', '(1.150)'],
    ['Zinsen', '(4)', '(288.960,00)', '(270)'],
  ];
  const [, [, note, amount, thousands]] = parseTable(account, parseCellValue);
  expect([note, amount, thousands]).toEqual(['(2)', number(-2107443.9, 'decimal', 2), number(-1998, 'integer')]);

  // Where most of a column is minus, too: millions in brackets are never shares.
  const change = (...texts: string[]) =>
    parseTable(
      [...texts, '5'].map((text) => ['Zinsen', text]),
      parseCellValue,
    );
  expect(change('(5.876.753)', '(386.433)', '(9.111)')[1][1]).toEqual(number(-386433, 'integer'));
  expect(change('(1 621 699)', '(396 997)', '(9 111)')[1][1]).toEqual(number(-396997, 'integer'));

  // Another year tells how the amounts of a bad one are written.
  const flow = parseTable(
    [
      ['Ergebnis', '(3.316)', '6.104'],
      ['Abschreibungen', '(1.313)', '(1.595)'],
      ['Vorräte', '(4.989)', '(5.633)'],
      ['Tilgung', '189', '830'],
    ],
    parseCellValue,
  );
  expect(flow[0][1]).toEqual(number(-3316, 'integer'));

  const stock = (worth: string) => parseTable([['Öl', '3-', worth]], parseCellValue)[0][1];
  expect([stock('184,50-'), stock('184,50')]).toEqual([number(-3, 'integer'), '3-']);

  const growth = (other: string) =>
    parseTable(
      [
        ['Zugang', '+269 533'],
        ['Abgang', other],
      ],
      parseCellValue,
    )[0][1];
  expect([growth('–120 785'), growth('+49 461 123')]).toEqual([number(269533, 'integer'), '+269 533']);
});

test('a year above amounts in euros is no amount, and one among them is', () => {
  const firstOf = (...texts: string[]) =>
    parseTable(
      texts.map((text) => ['Miete', text]),
      parseCellValue,
    )[0][1];
  expect(firstOf('2025 EUR', '12.480,00')).toBe('2025 EUR');
  expect(firstOf('2025 EUR', '480 EUR')).toMatchObject({ n: 2025, format: 'euro' });
});

test('the sides of a ledger get a column of their own, those of a bank statement are signs', () => {
  const table = (name: string): FlowTable => ({
    kind: 'table',
    rows: [
      [name, '', ''],
      ['Bank', '2.970,12 S', '1'],
      ['Erlöse', '46.694,99 H', ''],
    ],
    headerRows: 1,
    merged: [{ row: 0, column: 0, rows: 1, columns: 2 }],
  });
  const { rows, merged } = sheetRows([[table('Konto')]], 'tables');
  expect(rows.slice(1)).toEqual([
    ['Bank', '2.970,12', 'S', '1'],
    ['Erlöse', '46.694,99', 'H', ''],
  ]);
  expect(merged[0].columns).toBe(3);
  expect(sheetRows([[table('Kontostand')]], 'tables').rows[1]).toEqual(['Bank', '2.970,12 S', '1']);
});

test('debits of a bank statement are minus where their letters have a column of their own, but not those of a ledger', () => {
  const amounts = (name: string) =>
    parseTable(
      [
        [name, 'Betrag', 'S/H'],
        ['02.06.', '9,00', 'S'],
        ['03.06.', '7,50', 'H'],
      ],
      parseCellValue,
    ).map(([, amount]) => amount);
  expect(amounts('Valuta').slice(1)).toEqual([number(-9, 'decimal', 2), number(7.5, 'decimal', 2)]);
  expect(amounts('Konto').slice(1)).toEqual([number(9, 'decimal', 2), number(7.5, 'decimal', 2)]);
});

test('prices in brackets are no minus on offers with optional items, what is taken off is, and raised cents count', () => {
  const values = parseTable(
    [
      ['Montage', '1.200,00 €', '79⁹⁰'],
      ['Anfahrt', '45,00 €', '12,⁰⁵'],
      ['Wartung (optional)', '(389,00 €)', '8⁵⁰'],
      ['Rabatt', '(50,00 €)', ''],
    ],
    parseCellValue,
  );
  expect(values.map((row) => row.slice(1))).toEqual([
    [number(1200, 'euro', 2), number(79.9, 'decimal', 2)],
    [number(45, 'euro', 2), number(12.05, 'decimal', 2)],
    ['(389,00 €)', number(8.5, 'decimal', 2)],
    [number(-50, 'euro', 2), ''],
  ]);
  const noted = parseTable(
    [
      ['Köln', '79¹²'],
      ['Bonn', '81'],
    ],
    parseCellValue,
  );
  expect(noted[0][1]).toEqual({ ...number(79, 'integer'), mark: '¹²' });
});

test('totals tell whether numbers in brackets are minus or don’t count', () => {
  const prices = (total: string) =>
    parseTable(
      [
        ['Fliesen', '480,00'],
        ['Heizung', '(190,00)'],
        ['Montage', '220,00'],
        ['Summe', total],
      ],
      parseCellValue,
    )[1][1];
  expect([prices('700,00'), prices('510,00')]).toEqual(['(190,00)', number(-190, 'decimal', 2)]);
});

test('totals tell the notation of a small table', () => {
  const rows = [
    ['Net income', '1,250'],
    ['Investment', '(1,875)'],
    ['Dividends', '(400)'],
    ['Change', '(1,025)'],
  ];
  expect(parseTable(rows, parseCellValue)[1][1]).toEqual(number(-1875, 'integer'));
  expect(parseTable(rows.slice(0, 2), parseCellValue)[0][1]).toEqual(number(1.25, 'decimal', 3));
});

test('two numbers in a cell stay two', () => {
  const first = (...texts: string[]) =>
    parseTable(
      texts.map((text) => ['Anna', text]),
      parseCellValue,
    )[0][1];
  expect(first('71 294', '103 700')).toMatchObject({ n: 71294 });
  expect(first('71 294', '5 12')).toBe('71 294');
  expect(first('71 294', '1.250')).toBe('71 294');
});

test('the times of a timetable stay as they are written, prices beside them don’t', () => {
  const rows = [
    ['Rathaus', '5.51', '6.21', '2.10'],
    ['Hafen', '5.57', '6.30', '2.50'],
    ['Schule', '6.00', '6.33', '2.10'],
    ['Bad', '6.04', '6.37', '3.50'],
  ];
  const [, , school] = parseTable(rows, parseEnglishCellValue);
  expect(school).toEqual(['Schule', '6.00', '6.33', expect.objectContaining({ n: 2.1 })]);
});

test('numbers of articles and telephones stay as they are written', () => {
  const [, row] = parseTable(
    [
      ['Name', 'Art.-Nr.', 'Telefon', 'Kundennummer', 'Menge'],
      ['Regal', '505.202', '32 301 347', '4711', '1.250'],
    ],
    parseCellValue,
  );
  expect(row.slice(1)).toEqual(['505.202', '32 301 347', number(4711, 'integer'), number(1250, 'integer')]);
});

test('the further pages of a bank statement have its signs, and amounts behind EUR are numbers', () => {
  const table = (...rows: string[][]): FlowTable => ({ kind: 'table', rows, headerRows: 0 });
  const pages = [[[table(['Valuta', 'Betrag'], ['02.06.', '9,00 S'])]], [[table(['03.06.', '7,50 S'])]]];
  const ofStatement = statementWidths(pages);
  const { rows } = sheetRows(pages[1], 'tables', ofStatement);
  expect(parseTable(rows, parseCellValue, ofStatement.has(2))).toEqual([
    ['03.06.', { n: -7.5, format: 'decimal', decimals: 2 }],
  ]);
  const bill = parseTable(
    [
      ['Wartung', 'EUR 1.891,41'],
      ['Artikel', 'EUR 5'],
      ['Kontostand', 'EUR + 2.374,93'],
    ],
    parseCellValue,
  );
  expect(bill.map((row) => row[1])).toEqual([
    { n: 1891.41, format: 'euro', decimals: 2 },
    'EUR 5',
    { n: 2374.93, format: 'euro', decimals: 2 },
  ]);
});

test('a booking that the end of a page cuts through stays whole on its sheet, and a row of its own stays one', () => {
  const names = ['Tag', 'Zweck', 'Betrag'];
  const page = (...rows: string[][]): FlowPage => [[{ kind: 'table', rows: [names, ...rows], headerRows: 1 }]];
  const first = page(['02.05.', 'Miete Mai', '-980,00'], ['04.05.', 'Kartenzahlung', '-63,28']);
  const next = ['05.05.', 'Gehalt', '2.845,17'];
  const read = (pages: FlowPage[]) => joinPartedCells(pages).map((all) => sheetRows(all, 'tables').rows.slice(1));
  expect(read([first, page(['', 'REWE Markt', ''], next)])).toEqual([
    [
      ['02.05.', 'Miete Mai', '-980,00'],
      ['04.05.', 'Kartenzahlung REWE Markt', '-63,28'],
    ],
    [next],
  ]);
  const rows = [['', 'Ausgaben Juni', ''], next, ['', 'Ausgaben Juli', ''], next];
  expect(read([first, page(...rows)])[1]).toEqual(rows);
  // The name of a column, and a text whose date stands beside its last line.
  expect(read([first, page(['', 'Zweck', ''], next)])[1]).toHaveLength(2);
  const fromBottom = first.map((parts) => parts.map((part) => ({ ...part, beginsAbove: true })));
  expect(read([fromBottom, page(['', 'Muster GmbH', ''], next)])[1]).toHaveLength(2);
});

test('digits of one length stay texts where some begin with a zero', () => {
  const rows = [
    ['Ort', 'PLZ', 'Zahl', 'Wohnung'],
    ['Ulm', '89073', '12', '09'],
    ['Gera', '07545', '7', '10'],
  ];
  expect(parseTable(rows, parseCellValue).slice(1)).toEqual([
    ['Ulm', '89073', number(12, 'integer'), '09'],
    ['Gera', '07545', number(7, 'integer'), '10'],
  ]);
});

test.each([
  [['175,820', '1,960,466'], 'de-DE', true],
  [['1,250', '2,5', '1.234.567'], 'en-US', false],
  [['1,250', '0.5'], 'de-DE', true],
  [['1,250'], 'en', true],
  [['1,250'], 'de-DE', false],
])('the numbers %j in a document in %s are English: %s', (texts, lang, isEnglish) => {
  expect(writesEnglishNumbers(texts, lang)).toBe(isEnglish);
});

test.each([
  [['Umsatzerlöse', '48.212', 'Erträge', '877'], true],
  [['Baden-Württemberg', '10,879', 'Thüringen', '2,133'], false],
  [['Length', '1.250', 'Width', '2.375'], false],
])('%j part thousands with dots, whatever language the document names: %s', (texts, are) => {
  expect(partsThousandsWithDots(texts)).toBe(are);
});

test('a column in the notation of another country is read in that', () => {
  const rows = [
    ['Rent', '12,400.75', "1'234.50", '1,25', "2'500"],
    ['Heat', '1,250', '950.00', '2,5', '80'],
  ];
  const values = parseTable(rows, parseCellValue).map((row) =>
    row.slice(1).map((value) => (typeof value === 'object' && 'n' in value ? value.n : value)),
  );
  expect(values).toEqual([
    [12400.75, 1234.5, 1.25, 2500],
    [1250, 950, 2.5, 80],
  ]);
});

test('dates are written as Excel counts them, and as text where Excel counts wrong', () => {
  expect(excelSerialOf([2020, 2, 1])).toBe(43862);
  expect(cellXml({ date: [1900, 3, 1] }, 'A1')).toBe('<c r="A1" s="1"><v>61</v></c>');
  expect(cellXml({ date: [1899, 2, 5] }, 'A1')).toContain('>05.02.1899<');
});

test('a number shows the decimals that it was written with', async () => {
  const values = [number(0.0156, 'decimal', 4), number(500, 'euro', 0), number(0.125, 'percent', 1)];
  const parts = unzipSync(await writeXlsx([{ name: 'A', rows: [values] }]));
  const sheet = strFromU8(parts['xl/worksheets/sheet1.xml']);
  const [formats, styles] = strFromU8(parts['xl/styles.xml']).split('<cellXfs');
  const ids = Array.from(styles.matchAll(/<xf numFmtId="(\d+)"/g), ([, id]) => id);
  const codes = Array.from(sheet.matchAll(/ s="(\d+)"/g), ([, style]) =>
    new RegExp(`numFmtId="${ids[Number(style)]}" formatCode="([^"]*)"`).exec(formats)?.at(1),
  );
  expect(codes).toEqual(['#,##0.0000', '#,##0\\ &quot;€&quot;', '0.0%']);
});

test('sheet names are cut, cleaned and unique whatever their case', () => {
  const long = 'x'.repeat(40);
  const names = uniqueSheetNames(['Seite 1', 'seite 1', long, long, '[:]', 'a/b'].map((name) => ({ name })));
  expect(names).toEqual(['Seite 1', 'seite 1 2', 'x'.repeat(31), `${'x'.repeat(29)} 2`, 'Tabelle 5', 'a b']);
});

test('a sheet keeps every text as a text, bold in the header, with columns as wide as what they hold', () => {
  const xml = worksheetXml(
    { name: '', rows: [['Kopf', number(1.5, 'decimal')], [], ['=1+1', '_x0041_<\u0000\ud800>', 'x'.repeat(100)]] },
    new Set([0]),
  );
  expect(xml).toContain('<c r="A1" s="5" t="inlineStr"><is><t xml:space="preserve">Kopf</t></is></c><c r="B1" s="2"');
  expect(xml).toContain('<row r="3"><c r="A3" t="inlineStr"><is><t xml:space="preserve">=1+1</t></is></c>');
  expect(xml).toContain('>_x005F_x0041_&lt;&gt;<');
  expect(xml).not.toContain('<row r="2"');
  expect(xml).not.toContain('<f>');
  expect([...xml.matchAll(/ width="(\d+)"/g)].map(([, width]) => Number(width))).toEqual([8, 13, 60]);
});

test('the merged cells of a table keep their place below others on the sheet', () => {
  const table = (merged: FlowTable['merged']): FlowTable => ({
    kind: 'table',
    rows: [
      ['Zahl', ''],
      ['1', '2'],
    ],
    headerRows: 1,
    merged,
  });
  const { rows, merged } = sheetRows([[table([]), table([{ row: 0, column: 0, rows: 1, columns: 2 }])]], 'tables');
  expect(worksheetXml({ name: '', rows, merged })).toContain(
    '</sheetData><mergeCells count="1"><mergeCell ref="A4:B4"/></mergeCells></worksheet>',
  );
});

test('a workbook names its sheets and title; a table beyond the limits of Excel is refused', async () => {
  const created = new Date('2026-12-26T08:00:00.123Z');
  const parts = unzipSync(await writeXlsx([{ name: 'A & B', rows: [['x']] }], { title: '„Ä“', created }));
  expect(Object.keys(parts)[0]).toBe('[Content_Types].xml');
  expect(strFromU8(parts['xl/workbook.xml'])).toContain('<sheet name="A &amp; B" sheetId="1" r:id="rId1"/>');
  expect(strFromU8(parts['docProps/core.xml'])).toMatch(/„Ä“.*2026-12-26T08:00:00Z/);
  const marked = { ...number(6257, 'integer'), mark: '²' };
  const { 'xl/styles.xml': styles, 'xl/worksheets/sheet1.xml': sheet } = unzipSync(
    await writeXlsx([{ name: 'A', rows: [[marked, marked]] }]),
  );
  expect(strFromU8(styles).match(/formatCode="0&quot;²&quot;"/g)).toHaveLength(1);
  const [, style] = /<c r="B1" s="(\d+)"><v>6257</.exec(strFromU8(sheet)) ?? [];
  expect(strFromU8(styles).match(/<xf numFmtId(?!.*<cellXfs)[^>]*>/g)).toHaveLength(Number(style) + 1);
  await expect(writeXlsx([{ name: 'A', rows: [Array(16_385).fill('')] }])).rejects.toThrow('zu groß für Excel');
});

test.each([
  ['+27', '+0;-0'],
  ['+1.204,5 €', '+#,##0.0\\ "€";-#,##0.0\\ "€"'],
  ['1 204', '#,##0'],
  ['2004', undefined],
  ['4006381333931', '0'],
  ['99,90', undefined],
])('a spreadsheet shows %s as it was written', (text, format) => {
  const value = asWritten(parseCellValue(text), text);
  expect(typeof value === 'object' && 'n' in value ? writtenFormat(value) : undefined).toBe(format);
});

test('an amount in brackets counts as minus and keeps its brackets', () => {
  expect(writtenFormat(asWritten(number(-31874, 'integer'), '(31.874)') as never)).toBe('#,##0;(#,##0)');
});

test('CSV quotes what needs it and keeps texts from running as formulas', () => {
  const cells = [
    'a;b',
    'sagt "ja"',
    'zwei\rZeilen',
    '=1+1',
    '@SUM(A1)',
    '-1+cmd|x',
    '+49-170-1',
    '-12,50 €',
    '+49 170 1',
  ];
  expect(csvText([['Größe'], cells])).toBe(
    `\ufeffGröße\r\n"a;b";"sagt ""ja""";"zwei\nZeilen";'=1+1;'@SUM(A1);'-1+cmd|x;'+49-170-1;-12,50 €;+49 170 1\r\n`,
  );
});

const row = (...texts: string[]): FlowRow => {
  const pieces = texts.map((text, index) => {
    const [left, right] = [100 * index, 100 * index + 5 * text.length];
    return { text, left, right, size: 10, bold: false, words: [{ text, left, right }] };
  });
  return { pieces, baseline: 700, left: 0, right: 300, size: 10 };
};

test('a row that the end of the page parted from its table comes with it', () => {
  const table: FlowTable = { kind: 'table', rows: [['Haus', '5', '7']], headerRows: 0 };
  const pages: FlowPage[] = [[[table, row('Seite 1')]], [[row('Summe', '5', '7'), row('Zwei', 'Texte')]]];
  expect(joinPartedRows(pages).map((page) => sheetRows(page, 'tables').rows)).toEqual([
    [['Haus', '5', '7']],
    [['Summe', '5', '7']],
  ]);
});

test.each<[string, string[][], string[], string[][]]>([
  [
    'where other totals have theirs',
    [
      ['1', 'Estrich', '9,50'],
      ['', 'Summe', '9,50'],
    ],
    ['Brutto', '11,31 €'],
    [['', 'Brutto', '11,31 €']],
  ],
  ['at the edges of its table', [['1', 'Estrich', '9,50']], ['Gesamtsumme', '9,50'], [['Gesamtsumme', '', '9,50']]],
  ['unless it is a header', [['1', 'Estrich', '9,50']], ['Angebot 17', 'Seite 2'], []],
  ['unless the table has no amounts', [['1', 'Estrich', 'Büro']], ['Kaution', '950,00'], []],
])('a total alone on the next page stands %s', (_, rows, total, expected) => {
  const pages: FlowPage[] = [[[{ kind: 'table', rows, headerRows: 0 }]], [[row(...total), row('Leipzig, den 3. Mai')]]];
  expect(sheetRows(joinPartedRows(pages)[1], 'tables').rows).toEqual(expected);
});

test('several totals alone on the next page stand below those of their table', () => {
  const table = (...rows: string[][]): FlowPage => [[{ kind: 'table', rows, headerRows: 0 }]];
  const items = table(['1', 'Estrich', '9,50'], ['', 'Summe netto', '9,50']);
  const [, totals] = joinPartedRows([items, table(['zzgl. 19 % MwSt.', '1,81 €'], ['Gesamtsumme', '11,31 €'])]);
  expect(sheetRows(totals, 'tables').rows).toEqual([
    ['', 'zzgl. 19 % MwSt.', '1,81 €'],
    ['', 'Gesamtsumme', '11,31 €'],
  ]);
});

const OIL: FlowTable = { kind: 'table', rows: [['Öl', '5']], headerRows: 0 };

test.each<[string, FlowPage[number], boolean]>([
  ['the first row of a table that goes on in the next column', [row('60 Liter', '84,60 €')], true],
  ['a column that the end of the sheet cut off', [row('Abweichung'), row('65.432,11')], true],
  ['a total in another currency', [OIL, row('Summe', '5 Fr.')], true],
  ['the end of a name with dots to its number', [OIL, row('(übrige).......')], true],
  ['a small table of words', [row('Raum', 'Wer'), row('Küche', 'Ida Haas')], true],
  ['running text', [row('Die Gebühren gelten ab Januar 2027.')], false],
  ['a note with its mark', [OIL, row('a) Vorläufige Angabe.')], false],
  [
    'a sentence that ends with a number',
    [row('Der Vertrag endet spätestens mit dem letzten Tag im Jahr'), row('2027.')],
    false,
  ],
  [
    'the values and names of a chart',
    [
      { ...row('72,0'), isLabel: true },
      { ...row('Ost', 'Nord', 'West'), isLabel: true },
    ],
    false,
  ],
])('what "Nur Tabellen" leaves out is known: %s', (_, left, isLoose) => {
  expect(hasLooseRows([[row('Rathaus aktuell'), ...left, row('Seite 1')]])).toBe(isLoose);
});

test('a last column of words on a page of its own is left out, which is known', () => {
  const remarks = ['Bemerkung', 'fehlte am 12.11.', 'Förderkurs', 'Seite 2'].map((text) => row(text));
  expect(isCutOffColumn([remarks], [[OIL]])).toBe(true);
  expect(isCutOffColumn([remarks], undefined)).toBe(false);
  expect(isCutOffColumn([[...remarks, row('Der Vertrag endet spätestens mit dem letzten Tag im Jahr')]], [[OIL]])).toBe(
    false,
  );
});

test('a last column of values on a page of its own comes along', () => {
  const column = (...texts: string[]) => [texts.map((text) => row(text))];
  const amounts = column('Ihr Betrag', '197,13 €', '365,36 €', '-168,23 €');
  const rows = [['Ihr Betrag'], ['197,13 €'], ['365,36 €'], ['-168,23 €']];
  const remarks = column('Bemerkung', 'Förderkurs', '12');
  expect(withCutOffColumns([[[OIL]], amounts, remarks])).toEqual([
    [[OIL]],
    [[{ kind: 'table', rows, headerRows: 1 }]],
    remarks,
  ]);
  expect(withCutOffColumns([remarks, amounts])).toEqual([remarks, amounts]);
});

test.each([
  [
    'a letter behind all amounts',
    'Preis',
    ['79,00 C', '7,50 C'],
    [number(79, 'decimal', 2), number(7.5, 'decimal', 2)],
    ' C',
  ],
  [
    'debit and credit on a statement',
    'Valuta',
    ['9,00 S', '7,50 H'],
    [number(-9, 'decimal', 2), number(7.5, 'decimal', 2)],
  ],
  [
    'debit and credit below names in capital letters',
    'VALUTA',
    ['9,00 S', '7,50 H'],
    [number(-9, 'decimal', 2), number(7.5, 'decimal', 2)],
  ],
  [
    'debit and credit on a scanned statement',
    'Valuta',
    ['9,00 S', '7,50 H', '41,62S', '34,32 5', '3.654,95 8S', '8,10H'],
    [-9, 7.5, -41.62, -34.32, -3654.95, 8.1].map((n) => number(n, 'decimal', 2)),
  ],
  ['debit and credit elsewhere', 'Konto', ['9,00 S', '7,50 H'], ['9,00 S', '7,50 H']],
])('amounts with letters: %s', (_, name, texts, values, mark?: string) => {
  const [, ...cells] = parseTable([[name], ...texts.map((text) => [text])], parseCellValue).flat();
  expect(cells).toEqual(values.map((value) => (typeof value === 'object' && mark ? { ...value, mark } : value)));
});

test('what recognition takes for a percentage among doses stays as it is read', () => {
  const valuesOf = (rows: string[][]) => parseTable(rows, parseCellValue).at(-1);
  const row = ['Ramipril', '1%', '2'];
  expect(valuesOf([['Wirkstoff', 'morgens', 'abends'], row])).toEqual(['Ramipril', '1%', number(2, 'integer')]);
  expect(valuesOf([['Metformin', '1½', '1'], row])?.[1]).toBe('1%');
  expect(valuesOf([['Konto', 'Zins', 'Jahre'], row])?.[1]).toEqual(number(0.01, 'percent', 0));
  const humidity = ['2. Mai', '64 %', '7%'];
  const values = ['2. Mai', number(0.64, 'percent', 0), number(0.07, 'percent', 0)];
  expect(valuesOf([['Datum', 'morgens', 'abends'], humidity])).toEqual(values);
});

test('measured areas and counted pieces can be added up and look as written; codes and sizes stay texts', () => {
  const rows = [
    ['PLZ', 'Anzahl', 'Fläche', 'Packung', 'Länge'],
    ['01067', '05', '27,40 m²', '25g', '40 cm'],
    ['99423', '12', '8 m²', '10g', '1,2 m'],
  ];
  const values = parseTable(rows, parseCellValue);
  expect(values.slice(1)).toEqual([
    ['01067', number(5, 'integer'), { ...number(27.4, 'decimal', 2), mark: ' m²' }, '25g', '40 cm'],
    ['99423', number(12, 'integer'), { ...number(8, 'integer'), mark: ' m²' }, '10g', '1,2 m'],
  ]);
  const formats = values.slice(1).flatMap((row, at) =>
    row.flatMap((value, column) => {
      const shown = asWritten(value, rows[at + 1][column]);
      return typeof shown === 'object' && 'n' in shown ? [writtenFormat(shown)] : [];
    }),
  );
  expect(formats).toEqual(['00', '#,##0.00" m²"', undefined, '0" m²"']);
});
