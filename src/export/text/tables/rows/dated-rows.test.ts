/*
 * Places the texts of bank statements and similar lists, sends them through flowPageOf and checks
 * which lines come back as one row. The cases vary what can tell rows apart: days, amounts and the
 * distances of lines.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../../flow-page.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';

/**
 * No drawn lines, so only the texts and their places can part the rows.
 */
const RULINGS = { horizontal: [], vertical: [], width: 595, height: 842 };

/**
 * What isn't in a table comes back as its bare texts, so a line that fell out of the table shows
 * as a further entry.
 */
const rowsOf = (items: PageTextItem[]) => {
  const parts = flowPageOf({ items, boldFonts: new Set(), rulings: RULINGS }).flat();
  return parts.map((part) => ('kind' in part ? part.rows : part.pieces.map(({ text }) => text)));
};

const PURPOSE = [
  'Stadtwerke Ulm AG',
  'EREF: 5566009041',
  'MREF: M-2931',
  'SVWZ: Abschlag März',
  'Büro Talweg',
  'BIC: ULMDE',
];
const BOOKINGS = [
  ['03.03.', 'Lastschrift', '66,54 S', ...PURPOSE],
  ['04.03.', 'Gutschrift', '1.903,12 H', 'Möller GmbH'],
  ['07.03.', 'Lastschrift', '96,41 S', ...PURPOSE],
  ['08.03.', 'Kartenzahlung', '73,78 S', ...PURPOSE.slice(0, 4)],
  ['09.03.', 'Entgelt', '4,90 S', 'Kontoführung'],
];

// Without offsets, a booking begins no further down than a purpose goes on: 12 each. In datedRows
// 12 > 1.08 * 12 fails, and only the rule for signed amounts with text below the last day, 12 > 12
// / 1.08, parts the rows.
test.each([
  ['', [0]],
  [' as a scan, whose lines stand a little higher or lower', [0, 0.9, -0.8, 0.5, -0.9]],
])('every booking keeps its amount and its whole purpose, however many lines that has%s', (_, offsets) => {
  let y = 760;
  let count = 0;
  // Moves down at each call, so it is called once per line, from top to bottom. With the offsets
  // of the scan the steps range from 10.7 to 13.7.
  const next = () => {
    y -= 12;
    return y + offsets[count++ % offsets.length];
  };
  const items = [
    ...lineOf(next(), ['Bu-Tag', 50], ['Vorgang', 120], ['Betrag EUR', 400]),
    ...BOOKINGS.flatMap(([day, kind, amount, ...purpose]) => [
      ...lineOf(next(), [day, 50], [kind, 120], [amount, 450 - 5 * amount.length]),
      ...purpose.flatMap((text) => lineOf(next(), [text, 120])),
    ]),
  ];
  const body = BOOKINGS.map(([day, kind, amount, ...purpose]) => [day, [kind, ...purpose].join(' '), amount]);
  expect(rowsOf(items)).toEqual([[['Bu-Tag', 'Vorgang', 'Betrag EUR'], ...body]]);
});

// The day at 658 is halfway between 671 and 645. The step down to it is 13, no more than within a
// text, and the amounts have no sign, so datedRows returns undefined rather than give the line at
// 671 to the booking above.
test('lines around a day that stands in the middle of its row stay with it', () => {
  const items = [
    ...lineOf(700, ['Datum', 50], ['Ziel', 120], ['Betrag', 400]),
    ...lineOf(686, ['03.03.', 50], ['Bürobedarf', 120], ['33,50 €', 395]),
    ...lineOf(671, ['Messe Essen, Vortrag', 120]),
    ...lineOf(658, ['06.03.', 50], ['für Übersetzer und', 120], ['34,50 €', 395]),
    ...lineOf(645, ['Workshop', 120]),
    ...lineOf(630, ['09.03.', 50], ['Steuerberatung', 120], ['35,50 €', 395]),
  ];
  const [rows] = rowsOf(items);
  expect(rows[1]).toEqual(['03.03.', 'Bürobedarf', '33,50 €']);
});

// The first two lines have no day, which datedRows accepts only if text follows the last day. The
// balance at the end has none, so it is passed over and "Kontoführung" below the last booking
// counts.
test('a page that begins with the rest of a purpose and ends with the balance keeps its bookings whole', () => {
  const lines: LineText[][] = [
    [['Kd.-Nr. 2093345 RG', 120]],
    [['08/2025', 120]],
    ...BOOKINGS.flatMap(([day, kind, amount, ...purpose]): LineText[][] => [
      [
        [day, 50],
        [kind, 120],
        [amount, 450 - 5 * amount.length],
      ],
      ...purpose.map((text): LineText[] => [[text, 120]]),
    ]),
    [
      ['10.03.', 50],
      ['Kontostand am 10.03.', 120],
      ['128,64 H', 410],
    ],
  ];
  const names = lineOf(712, ['Bu-Tag', 50], ['Vorgang', 120], ['Betrag EUR', 400]);
  const [rows] = rowsOf([...names, ...lines.flatMap((texts, index) => lineOf(700 - 12 * index, ...texts))]);
  const body = BOOKINGS.map(([day, kind, amount, ...purpose]) => [day, [kind, ...purpose].join(' '), amount]);
  // How the rest of the purpose at the top comes out is left open.
  expect(rows.slice(-6)).toEqual([...body, ['10.03.', 'Kontostand am 10.03.', '128,64 H']]);
});

// The second line has two cells, one of them a day, but not in the first column. Its step of 11 is
// below 1.08 * 11, so it begins no row; the step of 16 to the next booking is wider.
test('a booking stays whole where its name and its purpose both go on in the next line', () => {
  const items = [
    ...lineOf(716, ['Buchung', 50], ['Empfänger', 120], ['Zweck', 220], ['Betrag', 400]),
    ...lineOf(700, ['02.03.2025', 50], ['Bäckerei Süß', 120], ['Rechnung 2025 vom', 220], ['858,19', 400]),
    ...lineOf(689, ['GmbH', 120], ['02.03.2025', 220]),
    ...lineOf(678, ['Kunde 4711', 220]),
    ...lineOf(662, ['03.03.2025', 50], ['Jörg Müller', 120], ['Beitrag', 220], ['36,00', 405]),
    ...lineOf(646, ['04.03.2025', 50], ['Amtsgericht', 120], ['Auszug vom', 220], ['12,00', 405]),
    ...lineOf(635, ['Lübeck', 120], ['01.03.2025', 220]),
  ];
  expect(rowsOf(items)[0].slice(1)).toEqual([
    ['02.03.2025', 'Bäckerei Süß GmbH', 'Rechnung 2025 vom 02.03.2025 Kunde 4711', '858,19'],
    ['03.03.2025', 'Jörg Müller', 'Beitrag', '36,00'],
    ['04.03.2025', 'Amtsgericht Lübeck', 'Auszug vom 01.03.2025', '12,00'],
  ]);
});

/** As the blanks of typewriter letters part them. */
const wordsOf = (text: string, left: number): LineText[] =>
  [...text.matchAll(/\S+/g)].map(({ 0: word, index }) => [word, left + 5 * index]);

// At 5 per letter, "12:44" begins at 135 + 5 * 21 = 240, exactly below the code. Unless the words
// are put together first, the end of the purpose would land in the column of the codes.
test('a purpose that runs on below the code beside the kind of its booking stays whole, also the last of a page', () => {
  const bookings = [
    ['01.11.', 'LASTSCHRIFT', 'PN:132', '7.550,76 S', 'REWE Markt 4711', 'Kartenzahlung 02.11. 12:44 Ulm'],
    ['02.11.', 'LASTSCHRIFT', 'PN:986', '2.366,70 S', 'Haftpflicht Bayern', 'Beitrag November 2026'],
    ['03.11.', 'GUTSCHRIFT', 'PN:231', '240,10 H', 'Möller GmbH', 'Rechnung 9921-11/202 Kd 7781'],
    ['05.11.', 'LASTSCHRIFT', 'PN:426', '553,52 S', 'Weiß Büro-Bedarf Ulm e.K.', 'Toner'],
    ['06.11.', 'LASTSCHRIFT', 'PN:431', '20,60 S', 'REWE Markt 4711', 'Kartenzahlung 06.11. 12:44 Ulm'],
  ];
  const items = [
    ...lineOf(720, ['Bu-Tag', 50], ['Wert', 90], ['Vorgang', 135], ['Umsätze', 415]),
    ...bookings.flatMap(([day, kind, code, amount, name, purpose], index) => {
      const y = 700 - 36 * index;
      return [
        ...lineOf(y, [day, 50], [day, 90], [kind, 135], [code, 240], [amount, 450 - 5 * amount.length]),
        ...lineOf(y - 10, ...wordsOf(name, 135)),
        ...lineOf(y - 20, ...wordsOf(purpose, 135)),
      ];
    }),
  ];
  const body = bookings.map(([day, kind, code, amount, ...purpose]) => {
    return [day, day, [kind, ...purpose].join(' '), code, amount];
  });
  expect(rowsOf(items)).toEqual([[['Bu-Tag', 'Wert', 'Vorgang', '', 'Umsätze'], ...body]]);
});
