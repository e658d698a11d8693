/*
 * Checks tables whose rows are told apart mainly by the room between their lines, by a ruling or
 * by where their numbers stand. Each case sets texts at exact heights, and `tableOf` returns the
 * rows of all tables on the page, so text outside a table is not in the result. Most distances are
 * only a few points from those at which lines would be grouped otherwise, so a change of one can
 * make a case test something else.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../../flow-page.ts';
import { lineOf } from '../text-line-fixture.ts';

/**
 * `lines` are the heights of horizontal rulings. Without a table the result is an empty list, not
 * an error.
 */
const tableOf = (items: PageTextItem[], lines: number[] = []) => {
  const horizontal = lines.map((at) => ({ at, from: 50, to: 400 }));
  const rulings = { horizontal, vertical: [], width: 595, height: 842 };
  const parts = flowPageOf({ items, rulings, boldFonts: new Set() }).flat();
  return parts.flatMap((part) => ('kind' in part ? part.rows : []));
};

// Lines of one address are 12 apart and rows 15, which is more than 1.1 * 12 = 13.2. The name and
// the number of beds stand at the foot, so the first lines of an address come before the name they
// belong to.
test('texts that end beside the numbers of their row are one with it, also in the first row', () => {
  const items = [
    ...lineOf(700, ['Haus', 50], ['Anschrift', 140], ['Betten', 330]),
    ...lineOf(685, ['Lange Straße 12,', 140]),
    ...lineOf(673, ['Hinterhaus, 20095', 140]),
    ...lineOf(661, ['Klinik Nord', 50], ['Hamburg', 140], ['310', 345]),
    ...lineOf(646, ['Am Alten Markt 3,', 140]),
    ...lineOf(634, ['Klinik am', 50], ['Vorderhaus, 28195', 140]),
    ...lineOf(622, ['Stadtwald', 50], ['Bremen', 140], ['95', 350]),
    ...lineOf(607, ['Münsterplatz 114,', 140]),
    ...lineOf(595, ['Klinik im', 50], ['Rückgebäude, 89073', 140]),
    ...lineOf(583, ['Fischerviertel', 50], ['Ulm', 140], ['120', 345]),
  ];
  expect(tableOf(items)).toEqual([
    ['Haus', 'Anschrift', 'Betten'],
    ['Klinik Nord', 'Lange Straße 12, Hinterhaus, 20095 Hamburg', '310'],
    ['Klinik am Stadtwald', 'Am Alten Markt 3, Vorderhaus, 28195 Bremen', '95'],
    ['Klinik im Fischerviertel', 'Münsterplatz 114, Rückgebäude, 89073 Ulm', '120'],
  ]);
});

test('the lines of a text are one row where the numbers beside it stand a little higher', () => {
  // The texts start one point below the code and the amount. `pitchOf` measures within a column,
  // so it finds 12 and not 1. Each row starts 16 below the last text of the one above.
  const rowOf = (top: number, code: string, texts: string[], amount: string) => [
    ...lineOf(top, [code, 50], [amount, 345]),
    ...texts.flatMap((text, line) => lineOf(top - 1 - 12 * line, [text, 140])),
  ];
  const items = [
    ...lineOf(700, ['Nr.', 50], ['Leistung', 140], ['Betrag', 340]),
    ...rowOf(683, '16', ['Allgemeine Untersuchung mit', 'Beratung, Hund'], '23,62'),
    ...rowOf(654, '210', ['Injektion, subkutan'], '23,00'),
    ...rowOf(637, '41', ['Röntgen in zwei Ebenen', '(Notdienst, mit Sedierung und', 'Überwachung)'], '48,00'),
    ...rowOf(596, '12', ['Blutentnahme, venös'], '15,40'),
    ...rowOf(579, '13', ['Verbandmaterial'], '12,00'),
    ...rowOf(562, '14', ['Salbe'], '17,00'),
  ];
  expect(tableOf(items).slice(1)).toEqual([
    ['16', 'Allgemeine Untersuchung mit Beratung, Hund', '23,62'],
    ['210', 'Injektion, subkutan', '23,00'],
    ['41', 'Röntgen in zwei Ebenen (Notdienst, mit Sedierung und Überwachung)', '48,00'],
    ['12', 'Blutentnahme, venös', '15,40'],
    ['13', 'Verbandmaterial', '12,00'],
    ['14', 'Salbe', '17,00'],
  ]);
});

// The names are 35 above the first numbers, just as far as the rows are from each other, so only
// the ruling at 690 sets them apart.
test('names above a line belong to the numbers below it, also where the rows are far apart', () => {
  const items = [
    ...lineOf(700, ['2008 geprüft', 190], ['2009 geprüft', 310]),
    ...[665, 630, 595].flatMap((y) => lineOf(y, ['Dänemark', 50], ['1.200', 215], ['980', 345])),
  ];
  expect(tableOf(items, [690])).toEqual([
    ['', '2008 geprüft', '2009 geprüft'],
    ...Array(3).fill(['Dänemark', '1.200', '980']),
  ]);
});

test('letters behind numbers, which say that these are estimates, are no column', () => {
  // All four end at 350, so the letters are not below each other by chance. The ":" is no number
  // but has to keep its cell.
  const rates = ['16,8 p', '5,0 b', '121,1 p', ':'];
  const items = rates.flatMap((rate, row) =>
    lineOf(688 - 12 * row, ['Dänemark', 50], ['1.200', 215], [rate, 350 - 5 * rate.length]),
  );
  expect(tableOf(items)).toEqual(rates.map((rate) => ['Dänemark', '1.200', rate]));
});

// The two lines of a member are 11 apart, and the next member follows 13 below: little, but more
// than 1.1 * 11 = 12.1. The phone column has two numbers in a row, which `spacedRows` allows
// because "Nr." and "Beitrag" have exactly one in each.
test('a phone number that takes two lines is in the row of its name, whose other texts stand at its end', () => {
  const members = [
    ['1', 'Bräuer', '0351', '448120', '48,00'],
    ['2', 'Groß', '+49 361', '22871', '96,00'],
    ['12', 'Yilmaz', '0172', '5550192', '24,00'],
  ];
  const items = [
    ...lineOf(700, ['Nr.', 45], ['Name', 80], ['Telefon', 140], ['Beitrag', 200]),
    ...members.flatMap(([number, name, code, phone, fee], row) => [
      ...lineOf(687 - 24 * row, [code, 140]),
      ...lineOf(676 - 24 * row, [number, 60 - 5 * number.length], [name, 80], [phone, 140], [fee, 210]),
    ]),
  ];
  expect(tableOf(items).slice(1)).toEqual(
    members.map(([number, name, code, phone, fee]) => [number, name, `${code} ${phone}`, fee]),
  );
});

// At five points a character a day ends at 100 and its amount starts at 108. That gap of 8 has to
// be enough for two columns, while the blanks of 2.5 in the sentence above must not make any.
test('days and amounts in two narrow columns are a table', () => {
  const rows = [
    ['Fällig am', 'Betrag'],
    ['15.02.2027', '95,00 €'],
    ['15.03.2027', '95,00 €'],
    ['15.04.2027', '95,00 €'],
  ];
  const items = [
    // With blanks as narrow as usual.
    ...lineOf(
      720,
      ['Ihre', 50],
      ['neuen', 72.5],
      ['Beträge', 100],
      ['gelten', 137.5],
      ['ab', 170],
      ['dem', 182.5],
      ['Mai', 200],
    ),
    ...rows.flatMap(([day, amount], row) => lineOf(700 - 14 * row, [day, 50], [amount, 143 - 5 * amount.length])),
  ];
  expect(tableOf(items)).toEqual(rows);
});

// The upper lines of a purpose begin with capitals, as new rows do. They still belong to the row,
// since each is one text alone above a last line that holds day and amount. "00-2231" counts as no
// amount, because most texts in its column are no numbers.
test('the purposes of bookings stay with their amounts, which stand beside the last line, also below the names', () => {
  const bookings = [
    ['02.04.', ['Dauerauftrag', 'Stadtwerke Ulm', 'Abschlag April'], '44,18 S'],
    ['04.04.', ['Gutschrift', 'Jörg Weiß'], '763,32 H'],
    ['05.04.', ['Lastschrift', 'Hausverwaltung Krüger, MREF:', '00-2231', 'Miete'], '910,00 S'],
  ] as const;
  let y = 700;
  const items = lineOf(y, ['Buchung', 50], ['Zweck', 140], ['Umsatz', 330]);
  for (const [day, purpose, amount] of bookings) {
    // Steps of 12 within a booking and 2 + 13 = 15 between two: the first has its lines at 687,
    // 675 and 663, and the second begins at 648.
    y -= 13;
    for (const [index, text] of purpose.entries()) {
      const isLast = index === purpose.length - 1;
      items.push(...(isLast ? lineOf(y, [day, 50], [text, 140], [amount, 330]) : lineOf(y, [text, 140])));
      y -= isLast ? 2 : 12;
    }
  }
  const rows = bookings.map(([day, purpose, amount]) => [day, purpose.join(' '), amount]);
  expect(tableOf(items)).toEqual([['Buchung', 'Zweck', 'Umsatz'], ...rows]);
});

// A heading is 14 above its dish and 29 below the one before, so by room alone the two would be
// one row. Both begin in the first column, unlike the purposes of bookings, and that keeps them
// apart.
test('headings close above a dish and its price stay rows of their own', () => {
  const courses = [
    ['Vorspeise', 'Kürbissuppe mit Ingwer', '6,50 €'],
    ['Hauptgang', 'Rinderfilet mit Pfifferlingen und Klößen', '28,90 €'],
    ['Dessert', 'Crème brûlée, Apfeltörtchen', '7,20 €'],
  ];
  const items = courses.flatMap(([course, dish, price], row) => [
    ...lineOf(700 - 43 * row, [course, 100]),
    ...lineOf(686 - 43 * row, [dish, 100], [price, 480]),
  ]);
  expect(tableOf(items)).toEqual(
    courses.flatMap(([course, dish, price]) => [
      [course, ''],
      [dish, price],
    ]),
  );
});
