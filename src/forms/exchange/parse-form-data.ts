/** Reads a file of form data by its content: FDF, XFDF, XML or JSON. */

import { decodeXmlFile } from '../../formats/text-decoding.ts';
import type { FormValue, FormValues } from './form-values.ts';
import { readFdf } from './read-fdf.ts';
import { readFormXml, readXfdf } from './read-form-xml.ts';

function readJson(text: string): FormValues {
  const record: FormValue = JSON.parse(text);
  if (typeof record !== 'object' || !record || Array.isArray(record)) throw new Error('Keine Formulardaten.');
  return new Map(Object.entries(record));
}

export function parseFormData(bytes: Uint8Array): FormValues {
  const text = decodeXmlFile(bytes);
  if (text.startsWith('%FDF')) return readFdf(bytes);
  if (/^\s*[{[]/.test(text)) return readJson(text);
  return /<([\w.-]+:)?xfdf[\s>]/.test(text) ? readXfdf(text) : readFormXml(text);
}

/** XFDF and FDF may bring comments beside the form's values. */
export function holdsComments(bytes: Uint8Array): boolean {
  const text = decodeXmlFile(bytes);
  return text.startsWith('%FDF')
    ? /\/Annots\s*\[\s*[^\s\]]/.test(text)
    : /<([\w.-]+:)?annots(\s[^>]*)?>\s*<[^/]/.test(text);
}
