import { expect, test } from 'vitest';
import type { FieldInfo } from '../fields/field-info.ts';
import { rowValues } from './merge-columns.ts';

const box = (name: string) => ({ name, type: 'checkbox', pages: [0] }) as unknown as FieldInfo;

test('of the boxes "Ja" and "Nein" that one column fills, each cell ticks the one it names', () => {
  const ticked = (cell: string, ...names: string[]) => {
    const columns = new Map(names.map((name) => [name, 0]));
    return [...rowValues(names.map(box), columns, [cell]).values()];
  };
  expect(ticked('Ja', 'ja', 'nein')).toEqual([true, false]);
  expect(ticked('nein', 'ja', 'nein')).toEqual([false, true]);
  expect(ticked('Überweisung', 'bar', 'ueberweisung')).toEqual([false, true]);
  expect(ticked('', 'ja', 'nein')).toEqual([false, false]);
  expect(ticked('x', 'nein')).toEqual([true]);
});
