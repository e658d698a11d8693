/** Reads FDF files: form data written in the syntax of PDF objects. */

import { PDFArray, PDFDict, PDFHexString, PDFName, type PDFObject, PDFRef, PDFString } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { parseXml, richTextOf } from '../../formats/xml.ts';
import { objectReader } from '../../pdf/library/single-objects.ts';
import { dictAt, dictsAt, entryAt, itemsOf } from '../../pdf/objects/dict-entries.ts';
import { readableText } from '../../pdf/pdf-strings.ts';
import type { FormValue, FormValues } from './form-values.ts';

/**
 * Undefined for whatever is neither string nor name, so that callers can tell "no text" from an
 * empty one.
 */
function fdfText(value: PDFObject | undefined): string | undefined {
  const isText = value instanceof PDFString || value instanceof PDFHexString || value instanceof PDFName;
  return isText ? readableText(value) : undefined;
}

function fdfValue(value: PDFObject): FormValue {
  // An item that is no text keeps its place as an empty one: [ (A) /B 3 ] gives "A", "B" and "".
  if (value instanceof PDFArray) return itemsOf(value).map((item) => fdfText(item) ?? '');
  const text = fdfText(value) ?? '';
  // Only a name can be a tick: /Yes gives true and /Off false, while the string (Yes) stays a
  // text.
  return value instanceof PDFName && (text === 'Yes' || text === 'Off') ? text === 'Yes' : text;
}

/**
 * Enters a field's own value before those of its kids. A name that comes up again replaces the
 * value but keeps its first place in the map.
 */
function readFields(group: PDFDict, key: 'Fields' | 'Kids', parent: string, values: FormValues): void {
  for (const field of dictsAt(group, key)) {
    // Dropping empty parts avoids a leading point at the top level and lets a kid without /T go by
    // its parent's name.
    const name = [parent, fdfText(entryAt(field, 'T'))].filter(Boolean).join('.');
    const value = entryAt(field, 'V');
    // Of fields with formatted text some programs write nothing else.
    const rich = value ? undefined : fdfText(entryAt(field, 'RV'));
    const body = rich && parseXml(rich);
    if (value) values.set(name, fdfValue(value));
    else if (body) values.set(name, richTextOf(body));
    readFields(field, 'Kids', name, values);
  }
}

/** All objects of the file; references between them can then be followed. */
function readObjects(bytes: Uint8Array): PDFDict[] {
  // Latin-1 makes one character of each byte, so a position in the text is also one in the bytes.
  const text = decodeLatin1(bytes);
  const read = objectReader(bytes);
  const start = /(\d+)\s+(\d+)\s+obj\b/g;
  const found: [PDFRef, PDFObject][] = [];
  for (let match = start.exec(text); match; match = start.exec(text)) {
    const { object, end } = read(start.lastIndex);
    found.push([PDFRef.of(Number(match[1]), Number(match[2])), object]);
    // Going on behind the object keeps a string such as (1 0 obj) from being taken for the start
    // of another.
    start.lastIndex = end;
  }
  const dicts = found.flatMap(([, object]) => (object instanceof PDFDict ? object : []));
  // Only after the loop, as this needs a dictionary's context and the first object may be none.
  for (const [ref, object] of found) dicts[0]?.context.assign(ref, object);
  return dicts;
}

function fdfDataOf(bytes: Uint8Array): PDFDict | undefined {
  try {
    return readObjects(bytes).flatMap((dict) => dictAt(dict, 'FDF') ?? [])[0];
  } catch {
    // The file breaks off.
    return undefined;
  }
}

export function readFdf(bytes: Uint8Array): FormValues {
  const data = fdfDataOf(bytes);
  // Also catches a file that could not be read, where data is undefined. An empty list passes and
  // gives an empty map.
  if (!(entryAt(data, 'Fields') instanceof PDFArray)) {
    throw new Error('Die Datei enthält keine Formulardaten im FDF-Format.');
  }
  const values: FormValues = new Map();
  readFields(data!, 'Fields', '', values);
  return values;
}
