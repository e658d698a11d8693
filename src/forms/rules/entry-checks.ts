/** Whether a text is what its field asks for. Data from a table or a file come without anyone looking at them. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { ticksBox } from '../exchange/fill-form.ts';
import type { FormValues } from '../exchange/form-values.ts';
import { isNoWord } from '../exchange/tick-words.ts';
import { readActionScript } from '../fields/field-scripts.ts';
import { allFields, hasFlag } from '../fields/form-fields.ts';
import { dateCheck, dateForField } from './date-check.ts';
import { entryAmount } from './entry-amount.ts';
import { checkValue } from './field-rules.ts';
import { calculationInputs, numberFields } from './number-fields.ts';
import { isNumberText } from './numbers.ts';
import { readAllRules } from './stored-rules.ts';

type IsFit = (text: string) => boolean;

/** Gives what names those values that are no number, no date, neither yes nor no, or nothing that the field's check lets pass. */
export function unfitEntries(doc: PDFDocument): (values: FormValues) => string[] {
  const fields = allFields(doc);
  const rules = readAllRules(doc, fields);
  const numbers = numberFields(doc);
  const inputs = calculationInputs(rules, new Set(fields.map(({ name }) => name)));
  const checks = new Map<string, IsFit[]>();
  for (const field of fields) {
    const { name, type, dict } = field;
    if (type === 'checkbox') checks.set(name, [(text) => isNoWord(text) || ticksBox(field, text)]);
    const isCounted = inputs.has(name) && (type === 'combo' || type === 'list' || type === 'radio');
    if (isCounted) checks.set(name, [(text) => entryAmount(text) !== undefined]);
    if (type !== 'text') continue;
    const check = rules.get(name)?.check;
    const format = readActionScript(doc, dict, 'F');
    const wrongDate = dateCheck(format);
    const isLocked = hasFlag(dict, 'readOnly');
    const counts = (text: string) => isNumberText(text) || (isLocked && entryAmount(text) !== undefined);
    checks.set(name, [
      ...(numbers.has(name) ? [counts] : []),
      ...(wrongDate ? [(text: string) => wrongDate(dateForField(text, format)) === null] : []),
      ...(check ? [(text: string) => checkValue(check, text) === null] : []),
    ]);
  }
  return (values) =>
    [...values].flatMap(([name, value]) =>
      typeof value === 'string' && value.trim() && checks.get(name)?.some((isFit) => !isFit(value)) ? name : [],
    );
}
