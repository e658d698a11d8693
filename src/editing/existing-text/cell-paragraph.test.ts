/*
 * Checks which lines `findEditedLines` gathers around a given line, with lines built by hand
 * instead of read from a PDF. Widths follow from the number of characters, so changing a text also
 * changes where it could wrap. The tests ask for one line after another and compare the answers,
 * because the lines of one cell must lead to the same group whichever of them is clicked. Borders
 * are handed over as barriers, or left undefined where the page has none.
 */
import { expect, test } from 'vitest';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { findEditedLines } from './cell-paragraph.ts';

/** Rows 14 points apart; `|` begins the next column, 150 points further to the right. */
function tableOf(rows: readonly string[]): TextLine[] {
  // An empty cell gives no line but still counts as a place. The row '' thus moves what follows
  // down: 'Rosendünger' is row 4 at y 644, 28 points below 'Langzeitdünger' at 672, which is more
  // than 1.75 text sizes (19.25 points).
  return rows.flatMap((row, at) =>
    row.split('|').flatMap((cell, column): TextLine[] => {
      const text = cell.trim();
      // The second column begins at x 210, the third at 360. Rows 14 points apart are 1.27 text
      // sizes, near enough for a text that wraps.
      const origin: [number, number] = [60 + 150 * column, 700 - 14 * at];
      return text
        ? [{ text, origin, dir: [1, 0], width: 5 * text.length, size: 11, fontName: 'F1', items: [] } as TextLine]
        : [];
    }),
  );
}

// Each case has its title, the rows and the expected texts of the first column, from top to
// bottom. The addresses are the trap: they begin in lower case and are too wide to fit behind the
// line above, as the rest of a wrapped text would be. `linesOfCell` keeps them apart because the
// same columns beside them are filled again.
test.each([
  [
    'a cell that wraps stays apart from the next row',
    [
      'Fahnen an die Autorin|Frau Jäger|12.01.',
      'schicken und zurückholen||',
      'Register prüfen|Herr Böhm|15.01.',
      'Klappentext so kürzen,|Frau Jäger und|20.01.',
      'damit er passt|Herr Böhm|',
    ],
    ['Fahnen an die Autorin / schicken und zurückholen', 'Register prüfen', 'Klappentext so kürzen, / damit er passt'],
  ],
  [
    'amounts may stand beside its last line',
    [
      'Wände und Decke grundieren||',
      'und zweimal weiß streichen|74 m²|725,20 €',
      'Heizkörper lackieren|2 Stk.|130,00 €',
      'Türen lackieren|3 Stk.|210,00 €',
    ],
    ['Wände und Decke grundieren / und zweimal weiß streichen', 'Heizkörper lackieren', 'Türen lackieren'],
  ],
  [
    'a narrow cell is one text also where the rows stand further apart than its lines',
    [
      'Hornspäne als|Eimer|19,90 €',
      'natürlicher||',
      'Langzeitdünger||',
      '',
      'Rosendünger|Beutel|7,25 €',
      '',
      'Gießkanne|Stück|34,00 €',
    ],
    ['Hornspäne als / natürlicher / Langzeitdünger', 'Rosendünger', 'Gießkanne'],
  ],
  [
    'a narrow cell wraps beside another one that does',
    [
      'Frau Schröder und|Fahnen an die Autorin|12.01.',
      'Herr Weiß|schicken, zurückholen|',
      'Herr Böhm|Register prüfen|15.01.',
      'Frau Jäger und ihr|Klappentext so kürzen,|20.01.',
      'Sohn|damit er passt|',
    ],
    ['Frau Schröder und / Herr Weiß', 'Herr Böhm', 'Frau Jäger und ihr / Sohn'],
  ],
  [
    'a list of addresses has one in each row',
    ['E-Mail|Telefon|Termin', 'f.schroeder@web.example|0171 55|9:30', 'g.mueller@web.example|0171 66|10:00'],
    ['E-Mail', 'f.schroeder@web.example', 'g.mueller@web.example'],
  ],
])('in a table without lines %s', (_, rows, cells) => {
  // Lines of the first column are those at x 60. The lines of one cell give the same joined text,
  // which the set folds into one; a line that disagrees with its neighbours adds an entry and
  // fails the test.
  const lines = tableOf(rows);
  const first = lines.filter(({ origin }) => origin[0] === 60);
  const found = first.map((line) => findEditedLines(lines, line, undefined).map(({ text }) => text));
  expect([...new Set(found.map((texts) => texts.join(' / ')))]).toEqual(cells);
});

/**
 * `y` grows up the page, so the smaller one is further down.
 */
type Place = [text: string, x: number, y: number];

// Title, text size, texts, heights of the horizontal borders, and the lines that belong to a cell
// of several lines; an empty list means that each line stays alone. Distance can't decide here: in
// the curriculum vitae 'und Vertretung' stands 13.5 points below its first line, and the next
// entry again 13.5 below that. In the first case the borders at 293 and 268 enclose 'Dr. Jörg'
// (283) and 'Lehmann' (271) and part them from 'Eva Groß' (297) and 'Jan Novák' (252).
test.each<[string, number, Place[], number[], string[]]>([
  [
    'a line between them',
    10,
    [
      ['8.00', 110, 297],
      ['Vorstand', 158, 297],
      ['Eva Groß', 224, 297],
      ['Dr. Jörg', 224, 283],
      ['11.30', 110, 277],
      ['Vorstand', 158, 277],
      ['Lehmann', 224, 271],
      ['18.00', 110, 252],
      ['Vorstand', 158, 252],
      ['Jan Novák', 224, 252],
    ],
    [293, 268],
    ['Dr. Jörg', 'Lehmann'],
  ],
  [
    'figures alone',
    12,
    [
      ['2022 98,43', 65, 598],
      ['197,44 128,17 402,81 569,98 361,04', 149, 598],
      ['2023 288,60 684,57 43,20', 65, 576],
      ['14,40', 244, 576],
      ['566,96 99,27', 292, 576],
      ['2024 524,16 534,22 252,94 462,54 419,58 292,52', 65, 555],
      ['2025 490,42 459,82 645,96 373,46 412,70 440,52', 65, 533],
    ],
    [],
    [],
  ],
  [
    'numbers right below each other',
    9,
    [
      ['HHSt.', 73, 748],
      ['Bezeichnung', 133, 748],
      ['Ansatz', 330, 748],
      ['Ergebnis', 480, 748],
      ['8.6763.825', 73, 719],
      ['Unterhaltung der Grundstücke und', 133, 719],
      ['39.100', 335, 719],
      ['65.310,97', 480, 719],
      ['baulichen Anlagen', 133, 707],
      ['8.2514.607', 73, 695],
      ['Personalausgaben', 133, 695],
      ['52.600', 335, 695],
      ['65.958,01', 480, 695],
      ['2.6011.170', 73, 683],
      ['Mieten und Pachten', 133, 683],
      ['86.900', 335, 683],
      ['73.862,82', 480, 683],
    ],
    [],
    ['Unterhaltung der Grundstücke und', 'baulichen Anlagen'],
  ],
  [
    'the signs of a roster',
    10,
    [
      ['Franz Huber', 68, 686],
      ['F', 177, 686],
      ['N', 247, 686],
      ['Bernd Weiß', 68, 669],
      ['S', 152, 669],
      ['U', 177, 669],
      ['F', 247, 669],
      ['Ines Wagner', 68, 652],
      ['N', 177, 652],
      ['U', 247, 652],
    ],
    [],
    [],
  ],
  [
    'the dates of a curriculum vitae',
    11,
    [
      ['03/2019 – heute', 62, 679],
      ['Teamleiterin Einkauf bei der Firma', 188, 679],
      ['und Vertretung des Vorstands.', 188, 665.5],
      ['08/2014 – 02/2019', 62, 652],
      ['Sachbearbeiterin im Einkauf, Kiel', 188, 652],
      ['09/2011 – 07/2014', 62, 634.5],
      ['Assistenz der Leitung', 188, 634.5],
      ['2008 – 2011', 62, 617],
      ['Kauffrau im Handel', 188, 617],
    ],
    [],
    ['Teamleiterin Einkauf bei der Firma', 'und Vertretung des Vorstands.'],
  ],
])('the cells of different rows are no text that wraps: %s', (_, size, places, borders, cell) => {
  const lines = places.map(
    ([text, x, y]): TextLine => ({
      ...{ text, origin: [x, y], dir: [1, 0], width: 0.55 * size * text.length },
      ...{ size, fontName: 'F1', items: [] },
    }),
  );
  // The borders run across all the columns. No vertical ones are given, so the columns show only
  // in where the texts stand.
  const barriers = { horizontal: borders.map((at) => ({ at, from: 60, to: 540 })), vertical: [] };
  // Lines that are found alone drop out below. A line joined to a wrong row would bring a text
  // into the set that isn't expected.
  const found = lines.map((line) => findEditedLines(lines, line, barriers).map(({ text }) => text));
  expect(new Set(found.filter(({ length }) => length > 1).flat())).toEqual(new Set(cell));
});

test('a cell with borders is one text also where it has one word on each line, rows without a border are not', () => {
  // 'Betriebsrat' at 691 stands between the two lines beside it (697 and 684), so neighbouring
  // cells needn't share baselines. In the second and the third row the lines are 13 points apart
  // alike; the third has a number beside each line and counts as two rows.
  const places: Place[] = [
    ['Betriebsrat', 66, 691],
    ['comité', 156, 697],
    ['d’entreprise', 156, 684],
    ['Kündigungsfrist,', 66, 667],
    ['gesetzliche', 66, 654],
    ['délai de congé', 156, 667],
    ['légal', 156, 654],
    ['Abteilung,', 66, 637],
    ['anteilig', 66, 624],
    ['12', 156, 637],
    ['7', 156, 624],
  ];
  const lines = places.map(([text, x, y]): TextLine => {
    return { text, origin: [x, y], dir: [1, 0], width: 5 * text.length, size: 10, fontName: 'F1', items: [] };
  });
  // Three rows of 30 points and two columns of 90. No border runs between 'Abteilung,' (637) and
  // 'anteilig' (624): both lie between 649 and 619.
  const horizontal = [709, 679, 649, 619].map((at) => ({ at, from: 60, to: 240 }));
  const vertical = [60, 150, 240].map((at) => ({ at, from: 619, to: 709 }));
  const found = lines.map((line) => findEditedLines(lines, line, { horizontal, vertical }).map(({ text }) => text));
  expect(new Set(found.map((texts) => texts.join(' ')))).toEqual(
    new Set([
      ...['Betriebsrat', 'comité d’entreprise', 'Kündigungsfrist, gesetzliche', 'délai de congé légal'],
      ...['Abteilung,', 'anteilig', '12', '7'],
    ]),
  );
});

test('a paragraph with wide line spacing is one text, lines to fill in are not', () => {
  // The lines to fill in have 50 characters, as many as the first line of the paragraph, so their
  // width doesn't tell them from running text.
  const texts = [
    'Die Rechnung ist ohne Abzug innerhalb von 14 Tagen',
    'zahlbar. Für Rückfragen erreichen Sie Frau Jäger',
    'werktags bis 16 Uhr.',
    'Name und Vorname',
    'Straße und Hausnummer',
    `Vorname ${'_'.repeat(42)}`,
    `Geburtsdatum ${'_'.repeat(37)}`,
  ];
  const lines = texts.map((text, at): TextLine => {
    // 20.2 points are 1.84 text sizes, more than `FARTHEST_LINE` allows. The distance is the same
    // throughout and the left edge is shared, so the end of the paragraph must show in the texts.
    const origin: [number, number] = [60, 700 - 20.2 * at];
    return { text, origin, dir: [1, 0], width: 5 * text.length, size: 11, fontName: 'F1', items: [] };
  });
  const found = lines.map((line) => findEditedLines(lines, line, undefined).length);
  // One count for each line, in order: the three lines of the paragraph find each other, the other
  // four only themselves.
  expect(found).toEqual([3, 3, 3, 1, 1, 1, 1]);
});

test('the lines of a centred sentence belong together, those of an address don’t', () => {
  const texts = [
    'Wir laden Sie herzlich ein, am Freitag um acht Uhr',
    'unsere Gäste zu sein.',
    'Verlag Blaue Eule GmbH & Co. KG',
    'Am Markt 3',
  ];
  const lines = texts.map((text, at): TextLine => {
    const width = 5 * text.length;
    // Another 14 points before the address: its first line stands at 658, 28 below the sentence.
    // The two lines of the address are 14 apart, like those of the sentence.
    const y = 700 - 14 * at - (at > 1 ? 14 : 0);
    return { text, origin: [300 - width / 2, y], dir: [1, 0], width, size: 11, fontName: 'F1', items: [] };
  });
  const found = lines.map((line) => findEditedLines(lines, line, undefined).map(({ text }) => text));
  // In `centredLines` a line goes on if the next word had no room: 250 points and 35 for 'unsere '
  // exceed the widest line's 250. 'Verlag Blaue Eule GmbH & Co. KG' takes 155, and 'Am ' would
  // have fitted with 15 more, so the address stays apart although its first line has over 30
  // letters.
  expect(found).toEqual([texts.slice(0, 2), texts.slice(0, 2), [texts[2]], [texts[3]]]);
});
