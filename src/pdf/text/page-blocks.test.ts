import { describe, expect, it } from 'vitest';
import type { Rect } from '../geometry/rect.ts';
import { analyzePageBlocks, joinBlockLines, LIST_ITEM_START } from './page-blocks.ts';
import type { PageTextItem } from './page-text-items.ts';
import { findRunningLines } from './running-lines.ts';

function item(str: string, x: number, y: number, width = 200, size = 10): PageTextItem {
  return { str, transform: [size, 0, 0, size, x, y], width, height: size, fontName: 'f' };
}

const texts = (items: PageTextItem[]) => analyzePageBlocks(items).blocks.map((block) => block.text);

describe('analyzePageBlocks', () => {
  it('tells headings, list items and paragraphs apart by size and start', () => {
    const items = [
      item('Mietvertrag', 50, 700, 200, 20),
      item('Die Wohnung', 50, 660, 200, 15),
      item('Lage', 50, 630, 40, 12),
      item('1. Einleitung', 50, 600, 200, 20),
      item('Der Mieter zahlt die Infor-', 50, 560),
      item('mation im Voraus.', 50, 548),
      item('a) am Ersten', 50, 536),
    ];
    const blocks = analyzePageBlocks(items, undefined, 10).blocks;
    expect(blocks.map(({ kind, level, text, top }) => ({ kind, level, text, top }))).toEqual([
      { kind: 'heading', level: 1, text: 'Mietvertrag', top: 720 },
      { kind: 'heading', level: 2, text: 'Die Wohnung', top: 675 },
      { kind: 'heading', level: 3, text: 'Lage', top: 642 },
      { kind: 'item', level: undefined, text: '1. Einleitung', top: 620 },
      { kind: 'paragraph', level: undefined, text: 'Der Mieter zahlt die Information im Voraus.', top: 570 },
      { kind: 'item', level: undefined, text: 'a) am Ersten', top: 546 },
    ]);
  });

  it('keeps a centred title whole, and headings that only follow each other apart', () => {
    const title = [item('Satzung über die Benutzung der', 100, 700, 300, 18), item('Stadtbücherei', 190, 678, 120, 18)];
    const place = item('Anlage 1', 420, 656, 80, 18);
    const blocks = analyzePageBlocks([...title, place], undefined, 10).blocks;
    expect(blocks.map(({ text }) => text)).toEqual(['Satzung über die Benutzung der Stadtbücherei', 'Anlage 1']);
  });

  it.each([18.3, 24])('joins the rows of widely set text (%d points apart), but not the fields of a form', (step) => {
    const rows = (...widths: number[]) => widths.map((width, row) => item(`Zeile ${row}`, 50, 700 - row * step, width));
    expect(texts(rows(400, 390, 120, 395, 400, 50))).toEqual(['Zeile 0 Zeile 1 Zeile 2', 'Zeile 3 Zeile 4 Zeile 5']);
    expect(texts([...rows(40, 60, 50, 45), item('Unterschrift des Mieters', 50, 400, 200)])).toHaveLength(5);
  });

  it('takes no ornament for a heading', () => {
    const blocks = analyzePageBlocks([item('* * *', 50, 700, 40, 18), item('Text', 50, 600)], undefined, 10).blocks;
    expect(blocks.map(({ kind }) => kind)).toEqual(['paragraph', 'paragraph']);
  });

  it('puts the number of a heading before its title, and keeps both from the text below', () => {
    const items = [
      item('2', 50, 700, 8, 16),
      item('Pflichten der Mieterinnen und', 74, 700, 240, 16),
      item('Mieter', 74, 681, 50, 16),
      item('2.1', 50, 650, 15, 12),
      item('Miete', 77, 650, 40, 12),
      item('Sie ist am Ersten fällig.', 50, 634),
    ];
    const blocks = analyzePageBlocks(items, undefined, 10).blocks;
    expect(blocks.map(({ kind, text }) => [kind, text])).toEqual([
      ['heading', '2 Pflichten der Mieterinnen und Mieter'],
      ['heading', '2.1 Miete'],
      ['paragraph', 'Sie ist am Ersten fällig.'],
    ]);
  });

  it('reads columns one after the other, between text over the full width', () => {
    const columns = [600, 588, 576, 564].flatMap((y, i) => [
      item(`rechts Zeile ${i}`, 300, y),
      item(`links Zeile ${i}`, 50, y - 3),
    ]);
    const title = item('Ein Titel über die ganze Breite', 50, 640, 450);
    const end = item('Ein Schluss über die ganze Breite', 50, 530, 450);
    expect(texts([...columns, end, title])).toEqual([
      'Ein Titel über die ganze Breite',
      'links Zeile 0 links Zeile 1 links Zeile 2 links Zeile 3',
      'rechts Zeile 0 rechts Zeile 1 rechts Zeile 2 rechts Zeile 3',
      'Ein Schluss über die ganze Breite',
    ]);
  });

  it('reads a column to its end before the few lines at the top of the next', () => {
    const left = Array.from({ length: 12 }, (_, row) => item(`links steht Zeile ${row}`, 50, 700 - 12 * row));
    const right = [0, 1, 2].map((row) => item(`rechts endet Zeile ${row}`, 260, 700 - 12 * row));
    expect(texts([...left, ...right])).toEqual([left, right].map((lines) => lines.map(({ str }) => str).join(' ')));
  });

  it('keeps a paragraph whole around its footnote marks', () => {
    const items = [
      item('Wie Müller', 50, 600, 60),
      item('1', 110, 604, 3, 6),
      item('schreibt, gilt', 116, 600, 80),
      item('das auch hier.', 50, 588, 80),
      item('2', 130, 592, 3, 6),
    ];
    expect(texts(items)).toEqual(['Wie Müller schreibt, gilt 1 das auch hier. 2']);
  });

  it('keeps a paragraph whole around a deeply lowered number', () => {
    const items = [
      item('Der Ausstoß von CO', 50, 600, 90),
      item('2', 140, 595, 4.4, 8),
      item('wird über das Jahr', 144.4, 600, 90),
      item('gemessen und gemeldet.', 50, 588, 110),
    ];
    expect(texts(items)).toHaveLength(1);
  });

  it('puts list marks before their items, however far apart they stand', () => {
    const items = [
      item('•', 68, 600, 4),
      item('Konzeption', 86, 600, 60),
      item('•', 68, 588, 4),
      item('Umsetzung und', 86, 588, 60),
      item('Abnahme', 86, 576, 40),
    ];
    expect(analyzePageBlocks(items).blocks.map(({ kind, text }) => [kind, text])).toEqual([
      ['item', '• Konzeption'],
      ['item', '• Umsetzung und Abnahme'],
    ]);
  });

  it('reads tables and labels with their values in rows', () => {
    const rows = [
      ['Miete', '500,00 €'],
      ['Strom', '80,00 €'],
      ['Summe', '580,00 €'],
    ];
    const items = rows.flatMap(([label, value], i) => [
      item(label, 50, 600 - 12 * i, 30),
      item(value, 300, 600 - 12 * i, 40),
    ]);
    expect(texts(items)).toEqual(rows.flat());
  });

  it('reads pages whose text runs along a quarter turn', () => {
    const turned = ['Erste Zeile', 'zweite Zeile'].map((str, i) => ({
      ...item(str, 0, 0),
      transform: [0, 10, -10, 0, 100 + 12 * i, 50],
    }));
    expect(texts([...turned, item('quer', 10, 10, 20)])).toEqual(['Erste Zeile zweite Zeile']);
  });

  it('reads a header over both columns before them', () => {
    const column = (name: string, x: number) =>
      [1, 2, 3, 4, 5].map((line) => item(`${name} steht in der Zeile ${line}`, x, 740 - 12 * line));
    const header = [item('Gartenverein Lindenau', 50, 790), item('Rundbrief Nr. 47', 300, 790)];
    expect(texts([...header, ...column('Links', 50), ...column('Rechts', 300)])[1]).toBe('Rundbrief Nr. 47');
  });

  it('leaves out headers and footers that most pages share', () => {
    const page = (number: number) => [
      item(`Text auf ${'x'.repeat(number)}`, 50, 500),
      item(`Seite ${number} von 12`, 50, 30),
    ];
    const pages = [1, 2, 3, 4].map(page);
    const running = findRunningLines([...pages, [item('Nur hier', 50, 30)]]);
    expect(running.size).toBe(1);
    const { blocks, running: dropped } = analyzePageBlocks(page(7), running);
    expect(blocks.map((block) => block.text)).toEqual(['Text auf xxxxxxx']);
    expect(dropped.map((line) => line.text)).toEqual(['Seite 7 von 12']);
  });

  it('keeps amounts and labels that stand in the same place on every page', () => {
    const payslip = (number: number) => [
      item('Größer KG', 50, 800),
      item(['Januar', 'Februar', 'März'][number - 1], 50, 700),
      item('Kirchensteuer 31,50 €', 50, 600),
      item(`Auszahlung ${number ** 2 + 2000},${10 + 7 * number} €`, 50, 500),
      item(`Seite ${number}`, 50, 30),
    ];
    const running = findRunningLines([1, 2, 3].map(payslip));
    const { running: dropped } = analyzePageBlocks(payslip(2), running);
    expect(dropped.map((line) => line.text)).toEqual(['Größer KG', 'Seite 2']);
  });

  it('keeps the numbers of chapters that begin a page', () => {
    const page = (number: number) => [
      item(`${number}`, 50, 770, 8, 15),
      item(['Auftrag', 'Messwerte', 'Ergebnis'][number - 1], 73, 770, 90, 15),
      item('Text '.repeat(number), 50, 700),
      item(`${number}`, 300, 30, 5),
    ];
    const { running: dropped } = analyzePageBlocks(page(2), findRunningLines([1, 2, 3].map(page)));
    expect(dropped.map(({ size }) => size)).toEqual([10]);
  });

  it('keeps footnotes that say the same, and the bullets of lists that end each page', () => {
    const page = (number: number) => [
      item('Text '.repeat(number), 50, 700),
      ...(number < 4
        ? [item(`${number}`, 50, 75, 4, 8), item('Ebd., S. 45 f.', 59, 75, 50, 8)]
        : [item('•', 50, 75, 4), item('Mehr '.repeat(number), 64, 75)]),
      item(`Seite ${number}`, 50, 30),
    ];
    const boxes = [1, 2, 3].map((): Rect => [0, 0, 595, 842]);
    for (const first of [1, 4]) {
      const numbers = [first, first + 1, first + 2];
      const { running } = analyzePageBlocks(page(first), findRunningLines(numbers.map(page), numbers, boxes));
      expect(running.map(({ text }) => text)).toEqual([`Seite ${first}`]);
    }
  });

  it('keeps items and ends of sentences that two of three pages share beside their text', () => {
    const ends = [[item('•', 50, 75, 4), item('Zwei Passfotos', 64, 75)], [item('12 statt.', 64, 75)]];
    for (const end of ends) {
      const page = (number: number) => [
        item('Text '.repeat(number), 50, 700),
        item('Mehr '.repeat(number), 64, 96),
        ...(number < 3 ? end : []),
        item(`Seite ${number}`, 50, 30),
      ];
      const { running } = analyzePageBlocks(page(2), findRunningLines([1, 2, 3].map(page)));
      expect(running.map(({ text }) => text)).toEqual(['Seite 2']);
    }
  });

  it('keeps the titles of numbered sheets in one file', () => {
    const page = (number: number) => [
      item('Rundbrief 4', 50, 800, 90, 15),
      item(`Baubesprechung Nr. ${number}`, 50, 770, 200, 15),
      item('Neubau der Schule', 50, 740),
      item('Text '.repeat(number), 50, 700),
      item('Mehr '.repeat(number), 50, 680),
      item(`Blatt ${number}`, 50, 30),
    ];
    const { running: dropped } = analyzePageBlocks(page(2), findRunningLines([1, 2, 3].map(page)));
    expect(dropped.map(({ text }) => text)).toEqual(['Rundbrief 4', 'Blatt 2']);
  });

  it('keeps all texts of certificates and letters in series, and what numbers the things on each page', () => {
    const names = ['Jana Petersen', 'Ole Brandt', 'Mira Yilmaz'];
    const certificate = (number: number) => [
      item('Urkunde', 50, 790, 90, 30),
      item('Beim Waldlauf belegte', 50, 750),
      item(names[number - 1], 50, 600),
      item(`den ${number}. Platz`, 50, 560),
      item(`in ${20 + 3 * number} Minuten`, 50, 520),
      item('Kiel, 12. September', 50, 400),
      item('Der Vorstand', 50, 150),
      item(`Seite ${number}`, 50, 30),
    ];
    const minutes = (number: number) => [
      item('Bauverein Nord', 50, 800),
      item(`TOP ${number}`, 50, 770),
      item(names[number - 1].repeat(3), 50, 700),
      item('Ohne Gegenstimmen angenommen', 50, 400),
      item(`Protokoll ${number}`, 50, 30),
    ];
    const droppedOf = (page: (number: number) => PageTextItem[]) => {
      const boxes = names.map((): Rect => [0, 0, 595, 842]);
      const keys = findRunningLines([1, 2, 3].map(page), [1, 2, 3], boxes);
      return analyzePageBlocks(page(2), keys).running.map(({ text }) => text);
    };
    expect(droppedOf(certificate)).toEqual(['Seite 2']);
    expect(droppedOf(minutes)).toEqual(['Bauverein Nord', 'Protokoll 2']);
  });

  it('keeps the text of tickets, which is the same on all but for the seat', () => {
    const ticket = (number: number) => [
      item('Stadttheater Köln', 50, 780),
      item('Der zerbrochne Krug', 50, 750),
      item('Samstag, 14. März', 50, 730),
      item(`Parkett, Reihe ${7 * number}`, 50, 710),
      item('Einlass ab 19 Uhr', 50, 690),
      item('Umtausch ausgeschlossen', 50, 100),
    ];
    const boxes = [1, 2, 3].map((): Rect => [0, 0, 595, 842]);
    expect([...findRunningLines([1, 2, 3].map(ticket), [1, 2, 3], boxes)]).toEqual([]);
  });

  it('keeps the cells of a last row that are the same on every page', () => {
    const page = (number: number) => [
      ...[0, 1, 2, 3].flatMap((at) => [
        item(`Fühler ${number ** 2 * 7 + at}`, 50, 700 - 17 * at, 60),
        item('geprüft', 250, 700 - 17 * at, 60),
      ]),
      item(`Blatt ${number}`, 50, 800, 60),
      item(['Werk Nord', 'Werk Süd', 'Werk West'][number - 1], 250, 800, 60),
    ];
    const { running: dropped } = analyzePageBlocks(page(2), findRunningLines([1, 2, 3].map(page)));
    expect(dropped.map(({ text }) => text)).toEqual(['Blatt 2']);
  });

  it('keeps the names of columns that a table repeats on every page', () => {
    const row = (y: number, ...cells: string[]) => cells.map((cell, at) => item(cell, 50 + 150 * at, y, 60));
    const page = (number: number) => [
      item('Preise der Mosterei', 50, 800),
      ...row(760, 'Saft', 'Gebinde', 'Preis'),
      ...['Apfel', 'Birne', 'Quitte'].flatMap((name, at) =>
        row(742 - 18 * at, `${name} ${'x'.repeat(number)}`, '6 Flaschen', `${7 * number + at},50 €`),
      ),
    ];
    expect([...findRunningLines([1, 2, 3].map(page))]).toEqual(['preise der mosterei@67']);
  });

  it('keeps the rows of a table that goes on from page to page', () => {
    const page = (number: number) => [
      item('Pos. Betrag', 50, 800),
      ...[0, 1, 2].map((row) => item(`${3 * number + row} Beratung ${7 * number + row},50 €`, 50, 700 - 20 * row)),
      item('Zahlbar sofort'.repeat(number), 50, 100),
    ];
    expect(findRunningLines([1, 2, 3].map(page)).size).toBe(1);
  });
});

it('joins a divided word only when it goes on in lower case', () => {
  expect(joinBlockLines([' Nord-', 'Süd  und', '', 'Infor-', 'mation'])).toBe('Nord-Süd und Information');
  expect(joinBlockLines(['IBAN DE89 3704 0', '044 0532 0130', '00'])).toBe('IBAN DE89 3704 0044 0532 0130 00');
});

it.each([
  ['Ein-', 'und Ausgang', 'Ein- und Ausgang'],
  ['Frau Müller-', 'Lüdenscheidt', 'Frau Müller-Lüdenscheidt'],
  ['ein 24-', 'stündiger Dienst', 'ein 24-stündiger Dienst'],
  ['eine EU-', 'weite Regel', 'eine EU-weite Regel'],
  ['die T-', 'förmige Küche', 'die T-förmige Küche'],
  ['Vor-', ', Haupt- und Nebengebäude', 'Vor-, Haupt- und Nebengebäude'],
  ['Preis -', 'Leistung', 'Preis - Leistung'],
  ['Kündi\u00AD', 'gung', 'Kündigung'],
  ['drei-', 'bis viermal', 'drei- bis viermal'],
  ['das Kon-', 'to ist leer', 'das Konto ist leer'],
  ['Den-', 'noch', 'Dennoch'],
  ['Spiel-', 'wiese', 'Spielwiese'],
  ['an ada@muster-', 'verwaltung.de senden', 'an ada@muster-verwaltung.de senden'],
  ['an ada-', 'maria@muster.de', 'an ada-maria@muster.de'],
  ['von 9–', '17 Uhr', 'von 9–17 Uhr'],
  ['alle Schüler/-', 'innen', 'alle Schüler/-innen'],
  ['auf muster.de/', 'termine', 'auf muster.de/termine'],
  ['unter www.stadt-', 'werke.de', 'unter www.stadt-werke.de'],
  ['an ada@muster.', 'de senden', 'an ada@muster.de senden'],
  ['an ada@', 'muster.de', 'an ada@muster.de'],
  ['an ada', '@muster.de', 'an ada@muster.de'],
  ['Kanzlei kanzlei-', 'muster.de', 'Kanzlei kanzlei-muster.de'],
  ['an ada@muster.de.', 'Danke', 'an ada@muster.de. Danke'],
  ['unter https://muster.de', '/kurse', 'unter https://muster.de/kurse'],
  ['for low-', 'income households', 'for low-income households'],
  ['Cereal-', 'based food', 'Cereal-based food'],
  ['Öffentlich-', 'rechtliche Entgelte', 'Öffentlich-rechtliche Entgelte'],
  ['die Möglich-', 'keiten', 'die Möglichkeiten'],
  ['has de-', 'based itself', 'has debased itself'],
  ['1EMH001183772', '0', '1EMH0011837720'],
  ['DE89370400440532', '013000', 'DE89370400440532013000'],
  ['RECHNUNG 2026', '7', 'RECHNUNG 2026 7'],
])('tells a divided word from a part that is left out: %s %s', (first, second, text) => {
  expect(joinBlockLines([first, second])).toBe(text);
});

it('reads a justified line with wide blanks as one, and the cells of a row apart', () => {
  const line = (starts: number[], y: number) =>
    ['Sehr', 'geehrte', 'Frau'].map((word, i) => item(word, starts[i], y, 40));
  const full = item('Müller, hiermit kündige ich den Vertrag', 50, 688);
  expect(texts([...line([50, 130, 210], 700), full])).toEqual([
    'Sehr geehrte Frau Müller, hiermit kündige ich den Vertrag',
  ]);
  expect(texts([...line([50, 110, 210], 700), full]).length).toBeGreaterThan(1);
  // Also beside the number of the page, which stands further out.
  expect(texts([...line([50, 130, 210], 700), full, item('Seite 1', 300, 30, 40)])).toHaveLength(2);
  // The names of columns often stand at even distances, above numbers that end where they do.
  expect(texts([...line([50, 130, 210], 700), item('1.240,00', 210, 688, 40)]).length).toBeGreaterThan(1);
});

it('knows the start of a list item', () => {
  expect(['• a', '☐ a', '12) a', '(a) b', '∙ a'].every((text) => LIST_ITEM_START.test(text))).toBe(true);
  expect(
    ['2024. a', 'A) b', 'iv. b', '-b', '1. Mai', '3. Etage', 'i. A. Ott'].some((text) => LIST_ITEM_START.test(text)),
  ).toBe(false);
});

it('keeps the years of a curriculum vitae, smaller and a little higher, beside their entries', () => {
  const entry = (years: string, lines: string[], y: number) => [
    item(years, 50, y + 1.4, 45, 8.3),
    ...lines.map((line, row) => item(line, 130, y - row * 13.5, 240 - 200 * row)),
  ];
  const items = [
    ...entry('2017 – 2018', ['Weiterbildung zur Buchhalterin bei der IHK zu Leipzig', 'mit Prüfung'], 500),
    ...entry('2011 – 2014', ['Ausbildung zur Fachangestellten in der Kanzlei Böhm und', 'Partner'], 464),
    ...entry('2003 – 2011', ['Abitur am Gymnasium der Stadt Görlitz an der Neiße'], 428),
  ];
  expect(texts(items).join(' ')).toMatch(/2018 Weiter.*2014 Ausbildung.*2011 Abitur/);
});
