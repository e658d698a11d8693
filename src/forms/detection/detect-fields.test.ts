import { describe, expect, it } from 'vitest';
import { uniqueFieldName } from '../fields/field-names.ts';
import { detectFields } from './detect-fields.ts';
import { formPage, formText } from './form-fixture.ts';

describe('detectFields', () => {
  it.each([
    [
      'a small square',
      '50 500 10 10 re S',
      [formText('links', 20, 501), formText('rechts', 64, 501)],
      'checkbox rechts Kästchen 50 500 60 510',
    ],
    ['a square without words', '50 500 10 10 re S', [], 'checkbox auswahl Kästchen 50 500 60 510'],
    ['a frame', '50 500 200 20 re S', [formText('Größe:', 10, 506)], 'text grosse Rahmen 51 501 249 519'],
    ['a high frame', '50 500 200 41 re S', [], 'multiline feld Großer Rahmen 51 501 249 540'],
    ['a shaded area', '50 500 200 20 re f', [], ''],
    [
      'a line to sign on',
      '150 500 m 250 500 l S',
      [formText('Unterschrift', 80, 502)],
      'signature unterschrift Schreiblinie 150 501 250 535',
    ],
    [
      'a line for a date',
      '150 500 m 250 500 l S',
      [formText('Geburtsdatum', 80, 502)],
      'date geburtsdatum Schreiblinie 150 501 250 516',
    ],
    [
      'a line for place and date',
      '150 500 m 250 500 l S',
      [formText('Ort, Datum', 150, 488)],
      'text ort_datum Schreiblinie 150 501 250 516',
    ],
    ['a word that only sounds like a date', '50 500 200 20 re S', [formText('Bankdaten', 0, 506)], 'text bankdaten'],
    ['a frame around words', '50 500 200 20 re S', [formText('Persönliche Angaben', 54, 506)], ''],
    [
      'a frame with its label in it',
      '50 500 200 20 re S',
      [formText('Name:', 54, 506)],
      'text name Rahmen 80 501 249 519',
    ],
    [
      'the cells of a table, not its frame',
      '50 500 200 60 re S 150 500 m 150 560 l S',
      [formText('Anschrift', 54, 546)],
      'multiline anschrift Großer Rahmen 151 501 249 559',
    ],
    [
      'boxes for single letters',
      '100 500 14 14 re 114 500 14 14 re 128 500 14 14 re 142 500 14 14 re S',
      [formText('Geburtsdatum', 30, 503)],
      'text geburtsdatum Rahmen 100 500 156 514',
    ],
    [
      'boxes that are letters',
      '',
      [formText('☐ Ja ☐ Nein', 50, 500), formText('was zu zeigen war. □', 50, 400)],
      'checkbox ja Kästchen; checkbox nein Kästchen',
    ],
    [
      'dots to write on, and those of a table of contents',
      '',
      [formText('Name: ..................', 50, 500), formText('Anhang ..................... 12', 50, 400)],
      'text name Punktlinie',
    ],
    [
      'a line right below a table',
      '50 500 200 20 re S',
      [formText('Datum: __________', 50, 488)],
      'date datum Rahmen; date datum_2 Unterstriche',
    ],
    [
      'lines that take one text',
      '',
      [
        formText('Gründe:', 50, 514),
        ...[500, 480].map((y) => formText('_'.repeat(40), 50, y)),
        formText('Ort', 50, 466),
      ],
      'text grunde Unterstriche; text grunde_2 Unterstriche',
    ],
    [
      'small print at the bottom of a frame',
      '50 500 200 40 re S',
      [formText('Vorname', 54, 503, 6), formText('Angaben', 50, 600), formText('Hinweise', 50, 580)],
      'text vorname Rahmen 51 508.5 249 539',
    ],
    [
      'captions as large as other text, but not the values of a list',
      '50 500 100 30 re 150 500 100 30 re 50 400 100 30 re 150 400 100 30 re S',
      [formText('PLZ', 54, 519), formText('Ort', 154, 519), formText('Miete', 54, 419), formText('900,00', 154, 419)],
      'text plz Rahmen 51 501 149 516; text ort Rahmen 151 501 249 516',
    ],
    [
      'frames with a sign before the number',
      '50 500 200 20 re S',
      [formText('€', 52, 506)],
      'text feld Rahmen 58 501 249 519',
    ],
    [
      'dots that lead to a box',
      '300 496 100 20 re S',
      [formText('Einkünfte ....................', 50, 500), formText('12a', 280, 500)],
      'text einkunfte Rahmen',
    ],
    [
      'a tick box that parts no cell',
      '50 500 200 20 re S 145 505 10 10 re S',
      [],
      'checkbox auswahl Kästchen 145 505 155 515',
    ],
    [
      'a gray and a hatched box among others',
      '50 500 80 20 re S 50 500 80 20 re 0.8 g f /P0 scn 50 460 80 20 re f 50 460 80 20 re S' +
        [420, 380, 340].map((y) => ` 50 ${y} 80 20 re S`).join(''),
      [],
      'text feld Rahmen 51 421; text feld_2 Rahmen 51 381; text feld_3 Rahmen 51 341',
    ],
    [
      'a name in pieces, and the number of its line',
      '300 500 m 400 500 l S',
      [formText('L', 50, 502, 10, 5), formText('OHN', 55, 502, 8, 14), formText('12a', 200, 502)],
      'text lohn Schreiblinie',
    ],
    [
      'names below their lines',
      '50 500 m 250 500 l 50 470 m 250 470 l S',
      [formText('Nachname', 50, 490, 7), formText('Vorname', 50, 460, 7)],
      'text nachname Schreiblinie; text vorname Schreiblinie',
    ],
    [
      'a line between the sections of a page',
      '50 500 m 550 500 l 50 400 m 250 400 l S',
      [formText('Angaben zur Person', 50, 480), formText('Seite 1', 515, 700)],
      'text feld Schreiblinie 50 401',
    ],
    ['the same box drawn twice', '50 500 10 10 re S 50 500 10 10 re S', [], 'checkbox auswahl Kästchen 50 500 60 510'],
  ])('%s', async (_, content, items, expected) => {
    const { pdf } = await formPage(content, items);
    const found = detectFields(pdf, 0, items, new Set());
    const texts = found.map(({ kind, name, reason, rect }) => [kind, name, reason, ...rect].join(' '));
    // Where the place isn't what matters, it is left out.
    const wanted = expected ? expected.split('; ') : [];
    expect(texts.map((text, index) => text.slice(0, wanted[index]?.length))).toEqual(wanted);
  });

  /** Rows of 20, columns of 100, written over from the top left. */
  function table(rows: string[][]) {
    const [width, height] = [100 * rows[0].length, 20 * rows.length];
    const lines = [
      ...Array.from(
        { length: rows.length + 1 },
        (_, row) => `50 ${700 - 20 * row} m ${50 + width} ${700 - 20 * row} l`,
      ),
      ...rows[0].concat('').map((_, column) => `${50 + 100 * column} 700 m ${50 + 100 * column} ${700 - height} l`),
    ];
    const items = rows.flatMap((row, y) =>
      row.flatMap((text, x) => (text ? formText(text, 54 + 100 * x, 686 - 20 * y) : [])),
    );
    return { content: `${lines.join(' ')} S`, items };
  }

  it.each([
    [
      'names and values',
      [
        ['Name', ''],
        ['Ort', ''],
      ],
      ['Name', 'Ort'],
    ],
    [
      'names with a colon',
      [
        ['Ort:', ''],
        ['Konto:', ''],
      ],
      ['Ort', 'Konto'],
    ],
    [
      'rows under headings',
      [
        ['Zweck', 'Betrag'],
        ['', ''],
        ['', ''],
      ],
      ['Zweck', 'Betrag', 'Zweck', 'Betrag'],
    ],
    [
      'rows and columns with names',
      [
        ['', 'Beginn', 'Ende'],
        ['Montag', '', ''],
      ],
      ['Montag: Beginn', 'Montag: Ende'],
    ],
    [
      'a row that is filled in already',
      [
        ['Zweck', 'Betrag'],
        ['Miete', '900,00'],
        ['', ''],
        ['', ''],
      ],
      ['Zweck', 'Betrag', 'Zweck', 'Betrag'],
    ],
    [
      'a table to read, with a gap',
      [
        ['Land', 'Stadt', 'Fluss'],
        ['Polen', 'Łódź', ''],
      ],
      [],
    ],
  ])('finds the open cells of a table: %s', async (_, rows, expected) => {
    const { content, items } = table(rows);
    const { pdf } = await formPage(content, items);
    expect(detectFields(pdf, 0, items, new Set()).map(({ label }) => label)).toEqual(expected);
  });

  it('sorts the finds and gives no name twice', async () => {
    const content = '100 300 m 250 300 l 100 500 m 250 500 l 300 500 m 450 500 l S';
    const items = [300, 500].map((y) => formText('Name', 60, y + 2));
    const { pdf } = await formPage(content, items);
    const names = new Set(['name']);
    const found = detectFields(pdf, 0, items, names);
    expect(found.map(({ rect }) => [rect[0], rect[1]])).toEqual([
      [100, 501],
      [300, 501],
      [100, 301],
    ]);
    expect(new Set(found.map((field) => field.name)).size).toBe(3);
    expect(found.every((field) => names.has(field.name) && field.name !== 'name')).toBe(true);
  });
});

it('makes plain field names', () => {
  const used = new Set(['name', 'name_2']);
  expect(['Straße & Nr.', 'Größe', '!!!', 'Name', 'Name'].map((text) => uniqueFieldName(text, used))).toEqual([
    'strasse_nr',
    'grosse',
    'feld',
    'name_3',
    'name_4',
  ]);
});
