/** Whether a text is what its field asks for. Data from a table or a file come without anyone looking at them. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { ticksBox } from '../exchange/fill-form.ts';
import type { FormValues } from '../exchange/form-values.ts';
import { isNoWord } from '../exchange/tick-words.ts';
import { readActionScript } from '../fields/field-scripts.ts';
import { allFields } from '../fields/form-fields.ts';
import { checkValue } from './field-rules.ts';
import { numberFields } from './number-fields.ts';
import { isNumberText } from './numbers.ts';
import { unquoteJsString } from './script-strings.ts';
import { readAllRules } from './stored-rules.ts';

type IsFit = (text: string) => boolean;

const DATE_SCRIPT = /AFDate_FormatEx\(\s*("[^"]*"|'[^']*')/;

/** Only for days that are written in digits: the names of months differ from language to language. */
function dateCheck(script = ''): IsFit | undefined {
  const format = DATE_SCRIPT.exec(script);
  const order = format && unquoteJsString(format[1]).match(/d+|m+|y+/g);
  if (order?.length !== 3 || order.some((part) => /[dm]{3}/.test(part))) return undefined;
  return (text) => {
    const numbers = text.match(/\d+/g) ?? [];
    const [day, month, year] = ['d', 'm', 'y'].map((letter) =>
      Number(numbers[order.findIndex((part) => part[0] === letter)]),
    );
    // The day 0 of the next month is the last one of this month.
    return month >= 1 && month <= 12 && day >= 1 && day <= new Date(Date.UTC(year, month, 0)).getUTCDate();
  };
}

/** Gives what names those values that are no number, no date, neither yes nor no, or nothing that the field's check lets pass. */
export function unfitEntries(doc: PDFDocument): (values: FormValues) => string[] {
  const fields = allFields(doc);
  const rules = readAllRules(doc, fields);
  const numbers = numberFields(doc);
  const checks = new Map<string, IsFit[]>();
  for (const field of fields) {
    const { name, type, dict } = field;
    if (type === 'checkbox') checks.set(name, [(text) => isNoWord(text) || ticksBox(field, text)]);
    if (type !== 'text') continue;
    const check = rules.get(name)?.check;
    const isDate = dateCheck(readActionScript(doc, dict, 'F'));
    checks.set(name, [
      ...(numbers.has(name) ? [isNumberText] : []),
      ...(isDate ? [isDate] : []),
      ...(check ? [(text: string) => checkValue(check, text) === null] : []),
    ]);
  }
  return (values) =>
    [...values].flatMap(([name, value]) =>
      typeof value === 'string' && value.trim() && checks.get(name)?.some((isFit) => !isFit(value)) ? name : [],
    );
}
