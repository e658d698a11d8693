/** Which column fills which field, what a cell means to its field, and what the filled copies are called. */

import { fileNamePart, uniqueNamer } from '../../formats/file-names.ts';
import { type FormValue, type FormValues, formValueText } from '../exchange/form-values.ts';
import { isNoWord, isYesWord } from '../exchange/tick-words.ts';
import { datePartOf, partOfDate } from '../fields/date-places.ts';
import type { FieldInfo } from '../fields/field-info.ts';
import { readableFieldName } from '../fields/field-names.ts';
import { FormPlaces } from './form-places.ts';

/** Field name to column index. A field with -1 or without an entry stays as it is. */
export type ColumnMapping = ReadonlyMap<string, number>;

const MERGE_FIELD_TYPES: readonly FieldInfo['type'][] = ['text', 'checkbox', 'radio', 'choice'];
const SPELLED_OUT: Record<string, string> = { ä: 'ae', ö: 'oe', ü: 'ue', ß: 'ss' };

export function mergeableFields(fields: readonly FieldInfo[]): FieldInfo[] {
  return fields.filter(({ type }) => MERGE_FIELD_TYPES.includes(type));
}

function normalizeColumnName(text = ''): string {
  return text.toLowerCase().replace(/[^a-z0-9]/g, (letter) => SPELLED_OUT[letter] ?? '');
}

export function matchColumns(fields: readonly FieldInfo[], header: readonly string[]): ColumnMapping {
  const free = header.map((text) => normalizeColumnName(text));
  const mapping = new Map<string, number>();
  for (const { name, label } of mergeableFields(fields)) {
    const readable = readableFieldName(name);
    const keys = [readable, label, readable.split('.').at(-1)].map((text) => normalizeColumnName(text));
    const column = free.findIndex((key) => key && keys.includes(key));
    if (column >= 0) free[column] = '';
    mapping.set(name, column);
  }
  return mapping;
}

/** Titles and dates above a list take a few rows. */
const MOST_ROWS_ABOVE = 10;

/**
 * The row with the names of the columns. That is the first one, unless it names no field of the form and a later row names
 * several: lists in offices often begin with a title. Ticks don't count, because "ja" and "nein" stand in the data too.
 */
export function headerIndex(fields: readonly FieldInfo[], rows: readonly (readonly string[])[]): number {
  const texts = fields.filter(({ type }) => type === 'text');
  const named = rows.slice(0, MOST_ROWS_ABOVE).map((row) => {
    const words = row.map((cell) => (/\p{L}{2}/u.test(cell) ? cell : ''));
    return [...matchColumns(texts, words).values()].filter((column) => column >= 0).length;
  });
  return named[0] > 0
    ? 0
    : Math.max(
        0,
        named.slice(0, rows.length - 1).findIndex((count) => count > 1),
      );
}

/**
 * An empty cell empties a text field and unticks a box, others stay as they are. A cell that is none of a field's options,
 * or neither yes nor no, is for the form to judge.
 */
export function rowValues(fields: readonly FieldInfo[], mapping: ColumnMapping, row: readonly string[]): FormValues {
  const values: FormValues = new Map();
  const filled = mergeableFields(fields);
  const columnOf = (index: number) => mapping.get(filled[index].name) ?? -1;
  const isNamed = ({ name, label }: FieldInfo, cell: string) =>
    [readableFieldName(name), label].some((text) => text && normalizeColumnName(text) === normalizeColumnName(cell));
  // Of several boxes that one column fills, such as "Ja" and "Nein", a cell with the name of one ticks only that.
  const isChosenByName = (column: number, cell: string) => {
    const boxes = filled.filter(({ type, name }) => type === 'checkbox' && mapping.get(name) === column);
    return boxes.length > 1 && boxes.some((box) => isNamed(box, cell));
  };
  for (const [index, { name, type, options = [], optionValues = [] }] of filled.entries()) {
    const datePart = datePartOf(filled, index);
    const isRestOfDate = datePart !== undefined && columnOf(index) < 0;
    const column = columnOf(isRestOfDate ? index - datePart : index);
    if (column < 0) continue;
    const cell = row[column]?.trim() ?? '';
    const isCell = (text: string) => text.toLowerCase() === cell.toLowerCase();
    if (type === 'text') values.set(name, partOfDate(cell, datePart) ?? (isRestOfDate ? '' : cell));
    else if (type === 'checkbox' && options.length === 0) {
      const isTicked = isYesWord(cell) || (isNoWord(cell) ? false : cell);
      values.set(name, isChosenByName(column, cell) ? isNamed(filled[index], cell) : isTicked);
    } else {
      const option = optionValues[options.findIndex(isCell)] ?? optionValues.find(isCell) ?? cell;
      if (option) values.set(name, option);
    }
  }
  return values;
}

/**
 * What no row fills, and the columns that go nowhere: "Name" on the form and "Nachname" in the table. `calculated` names
 * fields that follow from others.
 */
export function leftOut(
  fields: readonly FieldInfo[],
  mapping: ColumnMapping,
  header: readonly string[],
  calculated: (name: string) => boolean,
) {
  const filled = mergeableFields(fields);
  const hasColumn = ({ name }: FieldInfo) => (mapping.get(name) ?? -1) >= 0;
  // The month and the year come from the column of their day.
  const isFilled = (field: FieldInfo, index: number) =>
    hasColumn(field) || hasColumn(filled[index - (datePartOf(filled, index) ?? 0)]);
  const used = new Set(mapping.values());
  return {
    fields: filled.filter((field, index) => !isFilled(field, index) && !calculated(field.name)),
    columns: header.filter((title, column) => title && !used.has(column)),
  };
}

const holdsEntry = (value: FormValue = '') =>
  value === true || /[\p{L}\p{N}]/u.test(value === false ? '' : formValueText(value));

/**
 * Fields whose present entry goes into new forms: no column fills them (`unfilled`), or an empty cell leaves their choice
 * as it is. In a form that was filled for somebody else, that is the other person's.
 */
export function keptEntries(
  unfilled: readonly FieldInfo[],
  fields: readonly FieldInfo[],
  mapping: ColumnMapping,
  rows: readonly (readonly string[])[],
  values: FormValues,
): FieldInfo[] {
  const isLeftOpen = ({ name, options = [] }: FieldInfo) => {
    const column = mapping.get(name) ?? -1;
    return options.length > 0 && column >= 0 && rows.some((row) => !row[column]?.trim());
  };
  return mergeableFields(fields).filter(
    (field) => holdsEntry(values.get(field.name)) && (unfilled.includes(field) || isLeftOpen(field)),
  );
}

/** "#NV" in Excel and "#N/A" in its files when a name wasn't found, "###" in a CSV where the column was too narrow. */
const CELL_ERROR = /^(#(N\/A|NV|\p{Lu}[\p{Lu}/0]*[!?])|#{3,}|Err:\d+)$/u;

/** Errors of the table that would stand in the forms, as "Ort (Formular 3)". */
export function cellErrors(
  mapping: ColumnMapping,
  header: readonly string[],
  rows: readonly (readonly string[])[],
): string[] {
  const places = new FormPlaces();
  const used = [...new Set(mapping.values())].filter((column) => column >= 0);
  for (const [index, row] of rows.entries()) {
    const faulty = used.filter((column) => CELL_ERROR.test(row[column] ?? ''));
    places.add(
      faulty.map((column) => header[column]),
      index + 1,
    );
  }
  return places.texts;
}

export function mergeFileNames(base: string, rows: readonly (readonly string[])[], nameColumn: number): string[] {
  const width = Math.max(2, String(rows.length).length);
  const unique = uniqueNamer();
  return rows.map((row, index) =>
    unique(`${base} ${fileNamePart(row[nameColumn] ?? '') || String(index + 1).padStart(width, '0')}.pdf`),
  );
}

/** The column of the first filled field that seems to hold a person's or a company's name, else -1. */
export function suggestNameColumn(fields: readonly FieldInfo[], mapping: ColumnMapping): number {
  const named = fields.filter(({ name, label = '' }) => /name|firma/i.test(`${name} ${label}`));
  return named.map(({ name }) => mapping.get(name) ?? -1).find((column) => column >= 0) ?? -1;
}
