/*
 * Lays out a menu with larger section headings and reads it back as one table per section. The
 * same dishes run twice, with prices behind leading dots and with prices set apart by a gap, and
 * both must give the same rows.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { lineOf } from './text-line-fixture.ts';

const heading = (y: number, text: string) =>
  lineOf(y, [text, 50]).map((item) => ({ ...item, transform: [14, 0, 0, 14, 50, y], height: 14 }));
/**
 * Only `undefined` brings in the default dots; an empty `tab` places name and price as two texts.
 * Dots fill the line to 80 letters, so it ends at 50 + 80 × 5 = 450, where the separate prices end
 * too. "dem Haus haben" and "5,90 €" take 14 and 6 letters, which leaves 60 dots.
 */
const dish = (y: number, name: string, price: string, tab = '.'.repeat(80 - name.length - price.length)) =>
  tab ? lineOf(y, [name + tab + price, 50]) : lineOf(y, [name, 50], [price, 450 - 5 * price.length]);
const tablesOf = (items: ReturnType<typeof lineOf>) =>
  flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));

test.each([
  ['dots lead', undefined],
  ['only tabs lead', ''],
])(
  'a menu keeps dishes whose names take several lines, and sections of a single one, where %s to the price',
  (_, tab) => {
    const soup = ['Klare Brühe mit Flädle und Schnittlauch aus dem eigenen Garten, den wir hinter', 'dem Haus haben'];
    const roast = ['Schweinebraten in Dunkelbiersoße mit zwei Knödeln und Krautsalat nach der Art', 'Niederbayerns'];
    const items = [
      ...heading(720, 'Suppen'),
      ...lineOf(700, [soup[0], 50]),
      ...dish(688, soup[1], '5,90 €', tab),
      ...dish(672, 'Gulaschsuppe', '7,20 €', tab),
      ...heading(642, 'Hauptgerichte'),
      ...dish(622, 'Käsespätzle', '12,50 €', tab),
      ...lineOf(606, [roast[0], 50]),
      ...dish(594, roast[1], '15,90 €', tab),
      ...heading(564, 'Nachspeise'),
      ...dish(544, 'Apfelstrudel', '7,50 €', tab),
      ...heading(514, 'Hinweise'),
      ...lineOf(494, ['Alle Preise enthalten die Mehrwertsteuer.', 50]),
    ];
    // Three tables for four headings: the notes have no price and give none, while the section
    // with a single dish does.
    expect(tablesOf(items)).toEqual([
      [
        [soup.join(' '), '5,90 €'],
        ['Gulaschsuppe', '7,20 €'],
      ],
      [
        ['Käsespätzle', '12,50 €'],
        [roast.join(' '), '15,90 €'],
      ],
      [['Apfelstrudel', '7,50 €']],
    ]);
  },
);
