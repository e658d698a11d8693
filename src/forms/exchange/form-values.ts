/** Form data as it travels between documents, files and tables. */

import { readableName } from '../../pdf/tex-strings.ts';

/**
 * Documents and most files give a text, a tick (true or false) or a list of texts. Values of a JSON file stay what they
 * are there.
 */
export type FormValue = string | number | boolean | null | FormValue[] | { [name: string]: FormValue };

/** By the field's full name ("Person.Name"), in the order of the form or the file. */
export type FormValues = Map<string, FormValue>;

function plainText(value: FormValue): string {
  if (value === null) return '';
  if (typeof value === 'boolean') return value ? 'ja' : 'nein';
  // With a point, 1.234 would be read as a German 1234.
  if (typeof value === 'number') return String(value).replace('.', ',');
  if (typeof value === 'string') return readableName(value);
  try {
    return JSON.stringify(value);
  } catch {
    // Nested endlessly, which no form is.
    return '';
  }
}

/** How a person reads the value in a table. */
export function formValueText(value: FormValue = null): string {
  return Array.isArray(value) ? value.map(plainText).join(', ') : plainText(value);
}
