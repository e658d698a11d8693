import { expect, test } from 'vitest';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { findEditedLines } from './cell-paragraph.ts';

/** Rows 14 points apart; `|` begins the next column, 150 points further to the right. */
function tableOf(rows: readonly string[]): TextLine[] {
  return rows.flatMap((row, at) =>
    row.split('|').flatMap((cell, column): TextLine[] => {
      const text = cell.trim();
      const origin: [number, number] = [60 + 150 * column, 700 - 14 * at];
      return text
        ? [{ text, origin, dir: [1, 0], width: 5 * text.length, size: 11, fontName: 'F1', items: [] } as TextLine]
        : [];
    }),
  );
}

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
    'a list of addresses has one in each row',
    ['E-Mail|Telefon|Termin', 'f.schroeder@web.example|0171 55|9:30', 'g.mueller@web.example|0171 66|10:00'],
    ['E-Mail', 'f.schroeder@web.example', 'g.mueller@web.example'],
  ],
])('in a table without lines %s', (_, rows, cells) => {
  const lines = tableOf(rows);
  const first = lines.filter(({ origin }) => origin[0] === 60);
  const found = first.map((line) => findEditedLines(lines, line, undefined).map(({ text }) => text));
  expect([...new Set(found.map((texts) => texts.join(' / ')))]).toEqual(cells);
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
    const y = 700 - 14 * at - (at > 1 ? 14 : 0);
    return { text, origin: [300 - width / 2, y], dir: [1, 0], width, size: 11, fontName: 'F1', items: [] };
  });
  const found = lines.map((line) => findEditedLines(lines, line, undefined).map(({ text }) => text));
  expect(found).toEqual([texts.slice(0, 2), texts.slice(0, 2), [texts[2]], [texts[3]]]);
});
