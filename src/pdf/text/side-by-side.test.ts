import { expect, test } from 'vitest';
import type { PlacedLine } from './placed-lines.ts';
import { areUneven } from './side-by-side.ts';
import type { TextLine } from './text-lines.ts';

const placed = (baseline: number, ...texts: [text: string, left: number][]): PlacedLine[] =>
  texts.map(([text, left]) => {
    const line = { text, size: 10, items: [0] } as unknown as TextLine;
    return { line, left, right: left + 5 * text.length, baseline };
  });

test('an invoice whose dates and totals stand on heights of their own is one table and no two columns', () => {
  const remarks = [557, 544, 531, 482, 469, 456, 443].flatMap((y) => placed(y, ['Farbe: blau wie bestellt', 80]));
  const names = [570, 513, 495].flatMap((y) => placed(y, ['Kabel', 80]));
  const address = [750, 735, 720, 705].flatMap((y) => placed(y, ['Stadt Kiel', 52]));
  const left = [...address, ...names, ...remarks];
  const facts = [753, 738, 723, 708, 681, 666].flatMap((y) => placed(y, ['Lieferschein', 340], ['A 17', 500]));
  const totals = [426, 411, 396, 381, 365].flatMap((y) => placed(y, ['Gesamtbetrag', 340], ['9,00', 510]));
  const amounts = (y: number) => placed(y, ['3', 360], ['5,00', 412], ['15,00', 511]);
  const right = [...facts, ...[570, 513, 495].flatMap(amounts), ...totals];
  expect(areUneven(left, right)).toBe(false);
  // Without the items, they would be two columns.
  expect(areUneven(left, [...facts, ...facts.map((line) => ({ ...line, baseline: line.baseline - 133 }))])).toBe(true);
});
