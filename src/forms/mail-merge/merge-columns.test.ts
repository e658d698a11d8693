/*
 * Checks how the columns of a table are matched to the fields of a form, and what their cells then
 * do there, without opening a PDF. Plain objects stand in for fields and carry little more than a
 * name, a type and options, hence the casts. Tables are arrays of strings, and a mapping gives the
 * column index for a field name. Forms in the expected texts count from 1, so the first data row
 * is form 1.
 */
import { expect, test } from 'vitest';
import type { FieldInfo } from '../fields/field-info.ts';
import { hiddenCells } from './hidden-cells.ts';
import { cellErrors, headerIndex, keptEntries, leftOut, matchColumns, rowValues } from './merge-columns.ts';

const box = (name: string) => ({ name, type: 'checkbox', pages: [0] }) as unknown as FieldInfo;

test('of the boxes "Ja" and "Nein" that one column fills, each cell ticks the one it names', () => {
  const ticked = (cell: string, ...names: string[]) => {
    // All boxes share column 0, because a cell picks a box by name only where several boxes have
    // the same column.
    const columns = new Map(names.map((name) => [name, 0]));
    return [...rowValues(names.map(box), columns, [cell]).values()];
  };
  expect(ticked('Ja', 'ja', 'nein')).toEqual([true, false]);
  expect(ticked('nein', 'ja', 'nein')).toEqual([false, true]);
  // Names are compared after lower-casing and spelling out umlauts, so "Überweisung" becomes
  // "ueberweisung" and meets the second box.
  expect(ticked('Überweisung', 'bar', 'ueberweisung')).toEqual([false, true]);
  expect(ticked('', 'ja', 'nein')).toEqual([false, false]);
  // A single box isn't chosen by name: "x" counts as a yes, even for a box called "nein".
  expect(ticked('x', 'nein')).toEqual([true]);
});

test.each([
  ['a title above the list', 'Abrechnung 2025;;|Whg.;Ort;Name|1.1;Ulm;Jan', 1],
  ['names that the form lacks', 'Nachname;Stadt|Jan;Ulm|Ina;Kiel', 0],
  ['one known name', 'Nachname;Ort|Name;Ort|Jan;Ulm', 0],
  ['known ticks below unknown names', 'Nachname;Hund;Katze|Jan;ja;nein', 0],
  ['known names without a row below', 'Abrechnung;|Ort;Name', 0],
])('finds the names of the columns: %s', (_, table, index) => {
  const texts = ['Name', 'Ort'].map((name) => ({ name, type: 'text' }) as unknown as FieldInfo);
  const rows = table.split('|').map((row) => row.split(';'));
  // The boxes are passed so that "Jan;ja;nein" would name two fields if ticks counted, and the
  // result would be 1 instead of 0.
  expect(headerIndex([...texts, box('ja'), box('nein')], rows)).toBe(index);
});

test('fields without a column are named with the columns that go nowhere, but not what is calculated', () => {
  const text = (name: string) => ({ name, type: 'text', pages: [1] }) as unknown as FieldInfo;
  const fields = [text('Name'), text('Ort'), text('Summe')];
  const header = ['Nachname', 'Ort', ''];
  const left = leftOut(fields, matchColumns(fields, header), header, (name) => name === 'Summe');
  expect([left.fields.map(({ name }) => name), left.columns]).toEqual([['Name'], ['Nachname']]);
});

test('a date of a database is parted into the fields for its day, month and year', () => {
  const part = (name: string, x: number) =>
    ({ name, type: 'text', label: 'Datum', at: { page: 1, rect: [x, 0, x + 20, 10] } }) as unknown as FieldInfo;
  // Only "datum" gets a column below. The others find it by stepping back by their date part:
  // "datum_3" has index 2 and part 2, so it reads the column of index 0.
  const fields = [part('datum', 0), part('datum_2', 25), part('datum_3', 50)];
  expect([...rowValues(fields, new Map([['datum', 0]]), ['2026-02-03']).values()]).toEqual(['03', '02', '2026']);
});

test('entries of a filled form are named where no cell replaces them', () => {
  const text = (name: string) => ({ name, type: 'text' }) as unknown as FieldInfo;
  const choice = (name: string) => ({ name, type: 'radio', options: ['ledig', 'verwitwet'] }) as unknown as FieldInfo;
  const fields = [text('Name'), text('Konto'), text('Notiz'), box('Auto'), choice('Stand'), choice('Art')];
  const mapping = new Map(['Name', 'Stand', 'Art'].map((name, column) => [name, column]));
  const entries = { Name: 'Jan', Konto: '7', Notiz: '', Auto: true, Stand: 'ledig', Art: 'ledig' };
  const rows = [
    ['Ina', '', 'ledig'],
    ['', 'ledig', 'ledig'],
  ];
  const unfilled = fields.slice(1, 4);
  const kept = keptEntries(unfilled, fields, mapping, rows, new Map(Object.entries(entries)));
  // "Notiz" holds nothing, and "Art" has a choice in both rows. "Name" is missing despite its
  // empty cell, since that empties a text field, whereas the group "Stand" would keep "ledig".
  expect(kept.map(({ name }) => name)).toEqual(['Konto', 'Auto', 'Stand']);
});

test('errors of the table are named where a form would show them', () => {
  const rows = [
    ['#1', 'Ulm', '#NV'],
    ['Jan', '#N/A', '#NV'],
    ['###', '#DIV/0!', '#NV'],
  ];
  // "ort" and "auch" share column 1, whose errors must be named once. No field uses column 2, so
  // its "#NV" must not appear.
  const mapping = new Map(Object.entries({ name: 0, ort: 1, auch: 1, frei: -1 }));
  expect(cellErrors(mapping, ['Name', 'Ort', 'Rest'], rows)).toEqual(['Ort (Formulare 2, 3)', 'Name (Formular 3)']);
});

test('cells for a field that another answer of their row hides are named with their forms', () => {
  const text = (name: string) => ({ name, type: 'text' }) as unknown as FieldInfo;
  // The rule below asks for the text "Mit Auto", but a filled group holds the value "1".
  const options = { options: ['Mit Auto', 'Bahn'], optionValues: ['1', '2'] };
  const fields = [
    text('Kennzeichen'),
    box('Gast'),
    text('Gastname'),
    { ...text('Anreise'), type: 'radio', ...options },
  ];
  const mapping = new Map(fields.map(({ name }, column) => [name, column]));
  const rules = new Map([
    ['Kennzeichen', { showWhen: { field: 'Anreise', value: 'Mit Auto' } }],
    ['Gastname', { showWhen: { field: 'Gast', value: null } }],
  ]);
  // Row 3 has no guest name to lose, and row 4 no number plate, so neither is named for these
  // although the rules hide the fields.
  const rows = ['UL-A 1;ja;Ina;Mit Auto', 'UL-B 2;nein;Jan;Bahn', 'UL-C 3;nein;;', ';x;Udo;Bahn'];
  const cells = rows.map((row) => row.split(';'));
  // Of a group, an empty cell keeps the choice that the form has.
  expect(hiddenCells(fields as FieldInfo[], rules, mapping, cells, new Map([['Anreise', '2']]))).toEqual([
    'Kennzeichen (Formulare 2, 3)',
    'Gastname (Formular 2)',
  ]);
});
