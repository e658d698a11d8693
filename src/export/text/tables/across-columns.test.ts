/*
 * A page is set in two columns of prose with a table across both, then run through the page flow
 * to check the table's rows and the reading order above it.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

const SENTENCE = 'und so werden alle Angaben der Befragten'.slice(0, 38);
/**
 * With its mark each line has 40 letters, so at 5 points a letter the columns run from 50 to 250
 * and from 310 to 510. The last letter tells which column a line came from.
 */
const prose = (from: number, count: number) =>
  Array.from({ length: count }, (_, index) =>
    lineOf(from - 12 * index, [`${SENTENCE} L`, 50], [`${SENTENCE} R`, 310]),
  ).flat();

test('a table across both columns of a journal stays whole, and the text above it is read before it', () => {
  // No text of the table reaches into the gap from 250 to 310, so the gap alone would cut it
  // between "Fälle" and "Kontrollen"; only the lines run across.
  const rows: [number, ...LineText[]][] = [
    [606, ['Tabelle 1. Merkmale', 50]],
    [588, ['Merkmal', 50], ['Fälle', 200], ['Kontrollen', 320], ['Anteil', 440]],
    ...['Frauen', 'Männer', 'Stadt', 'Land'].map((name, index): [number, ...LineText[]] => [
      570 - 12 * index,
      ...[name, `1${index}4`, `2${index}7`, `0,${index}1`].map(
        (text, column): LineText => [text, [50, 200, 320, 440][column]],
      ),
    ]),
  ];
  const items = [...prose(760, 12), ...rows.flatMap(([y, ...texts]) => lineOf(y, ...texts)), ...prose(500, 12)];
  // The first one belongs to the head of the page.
  const horizontal = [780, 600, 582, 528].map((at) => ({ at, from: 45, to: 510 }));
  const parts = flowPageOf({
    items,
    boldFonts: new Set(),
    rulings: { horizontal, vertical: [], width: 595, height: 842 },
  }).flat();
  const at = parts.findIndex((part) => 'kind' in part);
  const [table] = parts.flatMap((part) => ('kind' in part ? [part] : []));
  expect(table.rows.map((row) => row.join('|'))).toEqual([
    'Merkmal|Fälle|Kontrollen|Anteil',
    'Frauen|104|207|0,01',
    'Männer|114|217|0,11',
    'Stadt|124|227|0,21',
    'Land|134|237|0,31',
  ]);
  const above = parts.slice(0, at).flatMap((part) => ('pieces' in part ? part.pieces[0].text : []));
  // The left column comes first, then the right, and last the caption, whose final letter is the
  // "e" of "Merkmale".
  expect(above.map((text) => text.at(-1)).join('')).toBe(`${'L'.repeat(12)}${'R'.repeat(12)}e`);
});
