import { expect, test } from 'vitest';
import type { FieldInfo } from '../fields/field-info.ts';
import { leftOut, matchColumns, rowValues } from './merge-columns.ts';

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

test('fields without a column are named with the columns that go nowhere, but not what is calculated', () => {
  const text = (name: string) => ({ name, type: 'text', pages: [1] }) as unknown as FieldInfo;
  const fields = [text('Name'), text('Ort'), text('Summe')];
  const header = ['Nachname', 'Ort', ''];
  const left = leftOut(fields, matchColumns(fields, header), header, (name) => name === 'Summe');
  expect([left.fields.map(({ name }) => name), left.columns]).toEqual([['Name'], ['Nachname']]);
});
