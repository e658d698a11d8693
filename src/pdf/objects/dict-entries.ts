/** Entries of a dictionary by their key, references followed. A missing entry or one of another type is undefined. */

import { PDFArray, PDFBool, PDFDict, PDFName, PDFNull, PDFNumber, type PDFObject, PDFStream } from '@cantoo/pdf-lib';

type Dict = PDFDict | undefined;

const names = new Map<string, PDFName>();

/** `PDFName.of` searches its text for escapes on every call, which shows in a walk over a whole file. */
export function pdfName(text: string): PDFName {
  let name = names.get(text);
  if (!name) {
    name = PDFName.of(text.replaceAll('#', '#23'));
    names.set(text, name);
  }
  return name;
}

export function entryAt(dict: Dict, key: string): PDFObject | undefined {
  const value = dict?.lookup(pdfName(key));
  return value === PDFNull ? undefined : value;
}

/** A dictionary, or the one of a stream. */
export function dictAt(dict: Dict, key: string): PDFDict | undefined {
  return dictOf(entryAt(dict, key));
}

export function dictOf(object: PDFObject | undefined): PDFDict | undefined {
  if (object instanceof PDFStream) return object.dict;
  return object instanceof PDFDict ? object : undefined;
}

/** Without the slash. */
export function nameAt(dict: Dict, key: string): string | undefined {
  const value = entryAt(dict, key);
  return value instanceof PDFName ? value.decodeText() : undefined;
}

export function hasName(dict: Dict, key: string, name: string): boolean {
  return entryAt(dict, key) === pdfName(name);
}

export function numberAt(dict: Dict, key: string): number | undefined {
  const value = entryAt(dict, key);
  return value instanceof PDFNumber ? value.asNumber() : undefined;
}

export function flagAt(dict: Dict, key: string): boolean | undefined {
  const value = entryAt(dict, key);
  return value instanceof PDFBool ? value.asBoolean() : undefined;
}

/** The items of an array, references followed; none for anything else. */
export function itemsOf(value: PDFObject | undefined): (PDFObject | undefined)[] {
  return value instanceof PDFArray ? value.asArray().map((_, index) => value.lookup(index)) : [];
}

/** The dictionaries among the items of an array, or among the values of a dictionary. */
export function dictsAt(dict: Dict, key: string): PDFDict[] {
  const value = entryAt(dict, key);
  const items = value instanceof PDFDict ? value.keys().map((name) => value.lookup(name)) : itemsOf(value);
  return items.map(dictOf).filter((item) => item !== undefined);
}

/** The numbers of an array of exactly `count` numbers. */
export function numberArray(value: PDFObject | undefined, count: number): number[] | undefined {
  const items = itemsOf(value);
  if (items.length !== count || !items.every((item) => item instanceof PDFNumber)) return undefined;
  return items.map((item) => item.asNumber());
}

/** The dictionary under the key; an empty one is put there when there is none. */
export function ensureDict(dict: PDFDict, key: string): PDFDict {
  const known = entryAt(dict, key);
  if (known instanceof PDFDict) return known;
  const made = dict.context.obj({});
  dict.set(pdfName(key), made);
  return made;
}

export function deleteEntries(dict: Dict, ...keys: string[]): void {
  for (const key of keys) dict?.delete(pdfName(key));
}

/** The numbers of a PDF array, 0 for every element that is none; null when the object is no array. */
export function readNumberArray(object: PDFObject | null | undefined): number[] | null {
  if (!(object instanceof PDFArray)) return null;
  return Array.from({ length: object.size() }, (_, index) => {
    const element = object.lookup(index);
    return element instanceof PDFNumber ? element.asNumber() : 0;
  });
}
