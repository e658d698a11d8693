/** Reads FDF files: form data written in the syntax of PDF objects. */

import { encodeLatin1 } from '../../formats/bytes.ts';
import type { ContentOperand } from '../../pdf/content/content-lexer.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { dictEntry } from '../../pdf/content/operands.ts';
import { decodeTextBytes } from '../../pdf/text-bytes.ts';
import type { FormValue, FormValues } from './form-values.ts';

type Entries = [string, ContentOperand][];

/** Names hold one character per byte; letters beyond ASCII are written in UTF-8. */
function nameText(name: string): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(encodeLatin1(name));
  } catch {
    return name;
  }
}

/** The text of a string or a name. */
function fdfText(operand: ContentOperand | undefined): string | undefined {
  if (operand?.type === 'string') return decodeTextBytes(operand.bytes);
  return operand?.type === 'name' ? nameText(operand.value) : undefined;
}

function fdfValue(operand: ContentOperand): FormValue {
  if (operand.type === 'array') return operand.items.map((item) => fdfText(item) ?? '');
  if (operand.type === 'name' && (operand.value === 'Yes' || operand.value === 'Off')) return operand.value === 'Yes';
  return fdfText(operand) ?? '';
}

function readFields(fields: ContentOperand | undefined, parent: string, values: FormValues): void {
  if (fields?.type !== 'array') return;
  for (const field of fields.items) {
    if (field.type !== 'dict') continue;
    const name = [parent, fdfText(dictEntry(field.entries, 'T'))].filter(Boolean).join('.');
    const value = dictEntry(field.entries, 'V');
    if (value) values.set(name, fdfValue(value));
    readFields(dictEntry(field.entries, 'Kids'), name, values);
  }
}

export function readFdf(bytes: Uint8Array): FormValues {
  const dicts = parseContentOps(bytes).flatMap(({ operands }) =>
    operands.flatMap((operand): Entries[] => (operand.type === 'dict' ? [operand.entries] : [])),
  );
  const data = dicts.flatMap((entries) => dictEntry(entries, 'FDF') ?? [])[0];
  const fields = data?.type === 'dict' ? dictEntry(data.entries, 'Fields') : undefined;
  if (fields?.type !== 'array') throw new Error('Die Datei enthält keine Formulardaten im FDF-Format.');
  const values: FormValues = new Map();
  readFields(fields, '', values);
  return values;
}
