/*
 * Builds the left and right halves of an invoice as two separate columns and checks that
 * joinTableColumns puts them back into one, although the right one goes on far below the left.
 */
import { expect, test } from 'vitest';
import { placeLine } from '../../../pdf/text/placed-lines.ts';
import { groupTextLines } from '../../../pdf/text/text-lines.ts';
import { joinTableColumns } from './table-stretches.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

const columnOf = (...rows: [y: number, ...LineText[]][]) => ({
  lines: groupTextLines(rows.flatMap(([y, ...texts]) => lineOf(y, ...texts))).map((line) => placeLine(line)),
  isColumn: true,
});

test('many sums below the positions of an invoice leave names and amounts in one table', () => {
  const names = columnOf(
    [750, ['Stadt Görlitz', 52]],
    [735, ['Untermarkt 6', 52]],
    [720, ['02826 Görlitz', 52]],
    [708, ['Leitweg-ID 04011000', 52]],
    [656, ['Rechnung', 52]],
    [638, ['Pos.', 52], ['Bezeichnung', 80]],
    [614, ['1', 52], ['Wandfarbe', 80]],
    [601, ['Dispersion', 80]],
    [588, ['Deckkraft 1', 80]],
    [570, ['2', 52], ['Grundierung', 80]],
    [552, ['3', 52], ['Spachtel', 80]],
    [534, ['4', 52], ['Abdeckung', 80]],
  );
  // On the heights where the four items begin; 601 and 588 are further lines of the first and have
  // no amount beside them.
  const positions = [614, 570, 552, 534].map((y): [number, ...LineText[]] => [y, ['3 l', 353], ['37,02 €', 508]]);
  // From 504 down to 378, in the right column only. Unless withoutSums drops such bands, they
  // count against the three quarters that must reach across columns.
  const sums = ['Summe', 'Nachlass', 'Zuschlag', 'Netto', 'Steuer', 'Gesamt', 'Gezahlt', 'Offen'].map(
    (name, index): [number, ...LineText[]] => [504 - 18 * index, [name, 330], ['111,06 €', 503]],
  );
  const amounts = columnOf(
    [750, ['Nummer', 340], ['RE-1', 523]],
    [735, ['Datum', 340], ['01.12.2026', 493]],
    [720, ['Fällig am', 340], ['31.12.2026', 493]],
    [638, ['Menge', 344], ['Betrag', 513]],
    ...positions,
    ...sums,
  );
  // A single false means one joined stretch; columns left apart would give two times true.
  expect(joinTableColumns([names, amounts], undefined).map(({ isColumn }) => isColumn)).toEqual([false]);
});
