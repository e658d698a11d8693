import { expect, test } from 'vitest';
import { inRowsOfTable } from './rows-of-table.ts';

/** Lines below each other that the engine read as one block. */
const column = (block: number, x0: number, texts: readonly string[]) =>
  texts.flatMap((text, row) => {
    const bbox = { x0, y0: 100 + 40 * row, x1: x0 + 10 * text.length, y1: 120 + 40 * row };
    const words = text.split(' ').map((word) => ({ text: word, confidence: 95, bbox }));
    // An empty cell gives no line, but its row still counts, so the cells below it stay level with
    // their neighbours.
    return text ? [{ baseline: bbox, bbox, words, block }] : [];
  });

const read = (...columns: string[][]) =>
  inRowsOfTable(columns.flatMap((texts, block) => column(block, 100 + 400 * block, texts)))
    .map(({ words }) => words.map(({ text }) => text).join(' '))
    .join(' | ');

const NAMES = ['Text', 'Miete', 'Porto', 'Strom'];

// "Betrag" is moved because 3 of its 4 lines are figures, enough for both limits. "beträgt 12,50"
// is no figure because of its long word, nor is "Tel. 0911 1234", which has three words and no
// amount.
test.each([
  [
    'amounts and balances',
    [NAMES, ['Betrag', '-12,50', '3,00', '1.200,00'], ['Saldo', '87,50', '90,50', '1.290,50']],
    'Text | Betrag | Saldo | Miete | -12,50 | 87,50 | Porto | 3,00 | 90,50 | Strom | 1.200,00 | 1.290,50',
  ],
  [
    'dates before their texts',
    [['', '01.02.', '03.02.2026', '04.02.2026'], NAMES],
    'Text | 01.02. | Miete | 03.02.2026 | Porto | 04.02.2026 | Strom',
  ],
  [
    'units with prices',
    [NAMES, ['', 'Stk 4,50', 'm² 12,00', 'Pkg 3,20']],
    'Text | Miete | Stk 4,50 | Porto | m² 12,00 | Strom | Pkg 3,20',
  ],
  [
    'doses with free cells',
    [
      ['Wirkstoff', 'Ramipril', 'Insulin'],
      ['morgens', '½', '12 E'],
      ['abends', '', 'nach Plan'],
    ],
    'Wirkstoff | morgens | abends | Ramipril | ½ | Insulin | 12 E | nach Plan',
  ],
  [
    'the last box to tick of a row',
    [['X] morgens', 'Einkommen'], ['DH] abends']],
    'X] morgens | DH] abends | Einkommen',
  ],
  [
    'two columns of text',
    [NAMES, ['Die Miete', 'beträgt 12,50', 'und das', 'Porto 3,00']],
    'Text | Miete | Porto | Strom | Die Miete | beträgt 12,50 | und das | Porto 3,00',
  ],
  [
    'telephone numbers',
    [NAMES, ['Tel. 0911 1234', 'Fax 0911 1235', 'Funk 0170 1236']],
    'Text | Miete | Porto | Strom | Tel. 0911 1234 | Fax 0911 1235 | Funk 0170 1236',
  ],
])('%s', (_, columns, expected) => expect(read(...columns)).toBe(expected));
