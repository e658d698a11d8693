/*
 * Checks how inTextColumns parts lines at a gap and in what order it returns them. Rows written
 * with bars become lines of placed words, pass through the function, and are compared as one
 * string or as whole lines. The first table holds layouts that have to be read in another order,
 * the second those whose rows must come back as they were.
 */
import { expect, test } from 'vitest';
import { inTextColumns } from './text-columns.ts';
import type { RecognizedLine } from './words.ts';

const LETTER = 10;

/** Lines below each other, as the engine read them; (|) leads to the next column. */
function read(rows: readonly string[], columns: readonly number[], pitch = 32): RecognizedLine[] {
  return rows.map((row, index) => {
    // Boxes are 20 high, so at the usual pitch 12 remain between rows. That is under 16, 0.8 of
    // the height, below which a text may go on with the one above it.
    const y0 = 100 + pitch * index;
    const words = row.split('|').flatMap((cell, column) => {
      let x0 = columns[column];
      return cell.split(' ').flatMap((text) => {
        const bbox = { x0, y0, x1: x0 + LETTER * text.length, y1: y0 + 20 };
        // Blanks are 5 wide, far less than a gap that counts. "Die Tropfen wirken nach" runs from
        // 100 to 315, which leaves 125 before the column at 440.
        x0 = bbox.x1 + LETTER / 2;
        // An empty cell gives no word but keeps its place: "|fällig." starts in the second column.
        // Each row needs at least one word, since its box is taken from the first and the last.
        return text ? [{ text, confidence: 95, bbox }] : [];
      });
    });
    const bbox = { x0: words[0].bbox.x0, y0, x1: words[words.length - 1].bbox.x1, y1: y0 + 20 };
    return { baseline: { ...bbox, y0: bbox.y1 }, bbox, words };
  });
}

const textOf = (lines: readonly RecognizedLine[]) =>
  lines.map(({ words }) => words.map(({ text }) => text).join(' ')).join(' / ');

test.each([
  [
    'short columns below a wide line',
    [
      'Bitte vor dem ersten Gebrauch lesen, auch wenn die Packung schon offen ist.',
      'Die Tropfen wirken nach|Kühl lagern und vor den',
      'einer Stunde. Nicht mit|Augen von Kindern gut',
      'heißem Tee einnehmen.|verschließen.',
    ],
    [100, 440],
    'Bitte vor dem ersten Gebrauch lesen, auch wenn die Packung schon offen ist. / Die Tropfen wirken nach / einer Stunde. Nicht mit / heißem Tee einnehmen. / Kühl lagern und vor den / Augen von Kindern gut / verschließen.',
  ],
  [
    'an address beside the numbers of a letter',
    ['Carla Neumann|Zeichen:|KR-12', 'Lindenweg 14|Datum:|12.03.2026', '24105 Kiel|Telefon:|0431 5588'],
    [100, 440, 600],
    'Carla Neumann / Lindenweg 14 / 24105 Kiel / Zeichen: KR-12 / Datum: 12.03.2026 / Telefon: 0431 5588',
  ],
  [
    'sentences in the rows of a table',
    [
      'Beginn|Der Vertrag läuft ab dem|Er läuft erst nach der',
      '|ersten Mai.|ersten Zahlung.',
      'Dauer|Er endet nach einem Jahr|Er endet zum Schluss des',
      '|von selbst.|dritten Jahres.',
      'Preis|Die Rate wird am Ersten|Sie zahlen im Voraus und',
      '|fällig.|ohne Abzug.',
    ],
    [100, 220, 520],
    'Beginn Der Vertrag läuft ab dem / ersten Mai. / Er läuft erst nach der / ersten Zahlung. / Dauer Er endet nach einem Jahr / von selbst. / Er endet zum Schluss des / dritten Jahres. / Preis Die Rate wird am Ersten / fällig. / Sie zahlen im Voraus und / ohne Abzug.',
  ],
])('%s are read one after the other', (_, rows, columns, expected) => {
  expect(textOf(inTextColumns(read(rows, columns)))).toBe(expected);
});

test.each([
  [
    'a form',
    [
      'Name des Mieters:|Miriam Vogt aus Bremen',
      'Straße|Lindenweg 14',
      'Ort|24105 Kiel',
      'Schaden:|Wasser in der Spüle',
    ],
  ],
  [
    'an invoice',
    ['Gartenschere mit langem|2|17,00 €', 'hölzernem Griff', 'Gießkanne aus Zink|1|24,90 €', 'Summe||41,90 €'],
  ],
  [
    'a list of words',
    [
      'der kleine Hund läuft|le petit chien court',
      'wir gehen heim|nous rentrons',
      'sie liest ein gutes Buch|elle lit un bon livre',
      'es regnet|il pleut',
    ],
  ],
  ['prices of dishes', ['Suppe vom Kürbis mit|4,50', 'frischem Brot', 'Forelle mit Mandeln und|17,80', 'grünem Salat']],
])('the rows of %s stay whole', (_, rows) => {
  const lines = read(rows, [100, 440, 700]);
  // Boxes and order count here, too, so even a line that was only parted would fail.
  expect(inTextColumns(lines)).toEqual(lines);
});
