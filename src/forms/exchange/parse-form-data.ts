/** Reads a file of form data by its content: FDF, XFDF, XML or JSON. */

import { decodeTextFile } from '../../pdf/drawing/text-to-pdf.ts';
import type { FormValue, FormValues } from './form-values.ts';
import { readFdf } from './read-fdf.ts';
import { type ParseXml, readFormXml, readXfdf } from './read-form-xml.ts';

function readJson(text: string): FormValues {
  const record: FormValue = JSON.parse(text);
  if (typeof record !== 'object' || !record || Array.isArray(record)) throw new Error('Keine Formulardaten.');
  return new Map(Object.entries(record));
}

export function parseFormData(bytes: Uint8Array, parseXml?: ParseXml): FormValues {
  const text = decodeTextFile(bytes);
  if (text.startsWith('%FDF')) return readFdf(bytes);
  if (/^\s*[{[]/.test(text)) return readJson(text);
  return /<xfdf[\s>]/.test(text) ? readXfdf(text, parseXml) : readFormXml(text, parseXml);
}
