/*
 * Runs mendByContext over short lines and checks both the text and the confidence of the words,
 * which it changes in place. Many cases pair a misread sign with a similar one that has to stay,
 * because what follows it or stands elsewhere on the page doesn't fit.
 */
import { expect, test } from 'vitest';
import { mendByContext } from './told-by-context.ts';

test.each([
  ['morgens %-0-%', 'morgens ½-0-½'],
  ['Az. 7 0 112/25 und 5 0 3/4', 'Az. 7 O 112/25 und 5 0 3/4'],
  ['CRP 3 mg/1, Diesel 1,759 €/I und 1/1', 'CRP 3 mg/l, Diesel 1,759 €/l und 1/1'],
  ['HbAlc 7 % 4 - 6', 'HbA1c 7 % 4 - 6'],
  ['Diagnose: Hypertonie (110.90)', 'Diagnose: Hypertonie (I10.90)'],
  ['gemäß $ 5 Abs. 2 und ($ 314 BGB)', 'gemäß § 5 Abs. 2 und (§ 314 BGB)'],
  ['Kaffee $ 5 OK', 'Kaffee $ 5 OK'],
  ['Schraube @ 8 mm, Artikel-Ne 12', 'Schraube Ø 8 mm, Artikel-Nr. 12'],
  ['St.-N® 62/542/43056, USt-IdNe DE246983276', 'St.-Nr. 62/542/43056, USt-IdNr. DE246983276'],
  ['max.muster (@stadtwerke- ulm.de', 'max.muster @stadtwerke- ulm.de'],
  ['Vill ZR 3/20 und (Ill) zu Villa Il', 'VIII ZR 3/20 und (III) zu Villa Il'],
  ['Preis 8.350. € oder 209, € statt 12, € 5', 'Preis 8.350,– € oder 209,– € statt 12, € 5'],
  ['Griff 377- € | 5 Stück, Lack 79,— €', 'Griff 377,– € | 5 Stück, Lack 79,– €'],
  ['(@maxmuster)', '(@maxmuster)'],
  ['USD 110.90 an max@firma.de, 19 % von 3 Ne', 'USD 110.90 an max@firma.de, 19 % von 3 Ne'],
])('%s is read as %s', (text, expected) => {
  const bbox = { x0: 0, y0: 0, x1: 50, y1: 10 };
  // A bar stands for the line between two cells, which isn't read.
  let x = 0;
  const placed = text.split(' ').map((part) => {
    // Words in a cell stand 4 apart, under 0.8 of their height of 10. A bar widens that to 54, so
    // the next word counts as another cell: "377-" is mended before "€ | 5", but "12," stays
    // before "€ 5".
    x += part === '|' ? 50 : 54;
    return { text: part, confidence: 96, bbox: { ...bbox, x0: x - 50, x1: x } };
  });
  const words = placed.filter((word) => word.text !== '|');
  mendByContext([{ baseline: bbox, bbox, words }]);
  // The bars were left out of the call, but the words in both lists are the same objects, so the
  // mended text shows up here.
  expect(placed.map((word) => word.text).join(' ')).toBe(expected);
  const changed = text.split(' ').filter((part, index) => part !== placed[index].text);
  // Each mended word must drop from 96 to below 70, and no other may.
  expect(words.filter(({ confidence }) => confidence < 70)).toHaveLength(changed.length);
});

test('a sign at the end of its line is told by the next one', () => {
  const bbox = { x0: 0, y0: 0, x1: 50, y1: 10 };
  const lines = ['sind gemäß $', '5 Abs. 2'].map((text) => {
    const placeOf = (index: number) => ({ ...bbox, x0: 54 * index, x1: 54 * index + 50 });
    const words = text.split(' ').map((part, index) => ({ text: part, confidence: 96, bbox: placeOf(index) }));
    return { baseline: bbox, bbox, words };
  });
  // Both lines go into one call, as the "$" finds "5 Abs." only among the first two words of the
  // next line.
  mendByContext(lines);
  expect(lines[0].words[2].text).toBe('§');
});
