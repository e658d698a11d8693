/** Numbers between tables and forms. Tables write them the German way; a form stores 1234.5 and shows "1.234,50". */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { FormValues } from '../exchange/form-values.ts';
import { readActionScript } from '../fields/field-scripts.ts';
import { allFields } from '../fields/form-fields.ts';
import { prepareCalculation, withFieldsOfGroups } from './apply-rules.ts';
import type { FieldRules } from './field-rules.ts';
import { type NumberFormat, parseNumberFormat, typedToValue } from './numbers.ts';
import { readAllRules } from './stored-rules.ts';

/** By name. */
export type NumberFields = Map<string, { format: NumberFormat | null; isCalculated: boolean }>;

/** The names of the fields that calculations read. */
export function calculationInputs(rules: ReadonlyMap<string, FieldRules>, names: ReadonlySet<string>): Set<string> {
  const inputsOf = ([name, { calculation }]: [string, FieldRules]) =>
    (calculation && prepareCalculation(withFieldsOfGroups(calculation, name, names))?.inputs) ?? [];
  return new Set([...rules].flatMap(inputsOf));
}

/** The text fields that are shown as numbers, are calculated, or are read by a calculation. */
export function numberFields(doc: PDFDocument): NumberFields {
  const fields = allFields(doc);
  const rules = readAllRules(doc, fields);
  const inputs = calculationInputs(rules, new Set(fields.map(({ name }) => name)));
  const found: NumberFields = new Map();
  for (const { name, type, dict } of fields) {
    const format = parseNumberFormat(readActionScript(doc, dict, 'F'));
    const isCalculated = Boolean(rules.get(name)?.calculation);
    if (type === 'text' && (format || isCalculated || inputs.has(name))) found.set(name, { format, isCalculated });
  }
  return found;
}

/** Cells count as if they were typed: "1.000" is a thousand. */
export function withStoredNumbers(values: FormValues, numbers: NumberFields): FormValues {
  const stored = new Map(values);
  for (const [name, { format }] of numbers) {
    const cell = values.get(name);
    if (typeof cell === 'string') stored.set(name, typedToValue(cell, format));
  }
  return stored;
}

/** A table would take a stored 4.5 for a text or a date, and a total of 1.125 for more than a thousand. */
export function withGermanNumbers(values: FormValues, numbers: NumberFields): FormValues {
  const written = new Map(values);
  for (const [name, { format, isCalculated }] of numbers) {
    const value = values.get(name);
    if (typeof value !== 'string' || !/^-?\d+\.\d+$/.test(value)) continue;
    if (isCalculated || typedToValue(value, format) === value) written.set(name, value.replace('.', ','));
  }
  return written;
}
