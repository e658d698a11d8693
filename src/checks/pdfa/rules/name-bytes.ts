/**
 * PDF/A wants the names of fonts, inks and tags in UTF-8. Programs that write them in the letters of their system give
 * an umlaut one byte, which reads as nothing there.
 */

import { PDFArray, PDFDict, type PDFDocument, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import { toHex } from '../../../formats/bytes.ts';
import { indirectObjects } from '../../../pdf/library/private-members.ts';
import { entryAt, pdfName } from '../../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../../pdf/objects/walk-dicts.ts';

const strict = new TextDecoder('utf-8', { fatal: true });

function isReadable(name: PDFName): boolean {
  const bytes = name.asBytes();
  if (bytes.every((byte) => byte < 0x80)) return true;
  try {
    strict.decode(bytes);
    return true;
  } catch {
    return false;
  }
}

function inUtf8(name: PDFName): PDFName {
  if (isReadable(name)) return name;
  const bytes = new TextEncoder().encode(new TextDecoder('windows-1252').decode(name.asBytes()));
  return PDFName.of(toHex(bytes).toUpperCase().replace(/../g, '#$&'));
}

type Visit = (name: PDFName, replace: (by: PDFName) => void) => void;

function visitList(names: PDFObject | undefined, visit: Visit): void {
  if (!(names instanceof PDFArray)) return;
  for (const [index, name] of names.asArray().entries())
    if (name instanceof PDFName) visit(name, (by) => names.set(index, by));
}

/** The inks of a colour space, which may stand inside another one. */
function visitArray(array: PDFArray, visit: Visit): void {
  const family = array.size() > 2 ? array.get(0) : undefined;
  const inks = family === pdfName('Separation') || family === pdfName('DeviceN') ? array.lookup(1) : undefined;
  if (inks instanceof PDFName) visit(inks, (by) => array.set(1, by));
  visitList(inks, visit);
  for (const item of array.asArray()) if (item instanceof PDFArray) visitArray(item, visit);
}

/** Lists whose keys are such names. */
const KEYED = ['Colorants', 'RoleMap'];

function visitNames(doc: PDFDocument, visit: Visit): void {
  const visitValue = (value: PDFObject) => value instanceof PDFArray && visitArray(value, visit);
  for (const object of indirectObjects(doc).values()) visitValue(object);
  walkDicts(doc, (dict) => {
    for (const value of dict.values()) visitValue(value);
    // An entry S also stands in actions and groups, but only a tag has a parent beside it.
    for (const key of ['BaseFont', 'FontName', dict.has(pdfName('P')) ? 'S' : '']) {
      const name = entryAt(dict, key);
      if (name instanceof PDFName) visit(name, (by) => dict.set(pdfName(key), by));
    }
    visitList(entryAt(dict, 'Components'), visit);
    for (const key of KEYED) {
      const list = entryAt(dict, key);
      if (!(list instanceof PDFDict)) continue;
      for (const [name, value] of list.entries())
        visit(name, (by) => {
          list.delete(name);
          list.set(by, value);
        });
    }
  });
}

export function unreadableNames(doc: PDFDocument): string[] {
  const found = new Set<string>();
  visitNames(doc, (name) => {
    if (!isReadable(name)) found.add(new TextDecoder('windows-1252').decode(name.asBytes()));
  });
  return [...found];
}

export function writeNamesInUtf8(doc: PDFDocument): void {
  visitNames(doc, (name, replace) => {
    const readable = inUtf8(name);
    if (readable !== name) replace(readable);
  });
}
