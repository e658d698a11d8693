/** Names that people or their programs chose, and no reader has to know: of inks, typefaces and tags. */

import { PDFArray, PDFDict, type PDFDocument, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import { indirectObjects } from '../library/private-members.ts';
import { entryAt, pdfName } from './dict-entries.ts';
import { walkDicts } from './walk-dicts.ts';

type NameKind = 'ink' | 'font' | 'tag';
type Replace = (by: PDFName) => void;
type Visit = (name: PDFName, replace: Replace, kind: NameKind) => void;

function visitList(names: PDFObject | undefined, visit: Visit): void {
  if (!(names instanceof PDFArray)) return;
  for (const [index, name] of names.asArray().entries())
    if (name instanceof PDFName) visit(name, (by) => names.set(index, by), 'ink');
}

/** The inks of a colour space, which may stand inside another one. */
function visitArray(array: PDFArray, visit: Visit): void {
  const family = array.size() > 2 ? array.get(0) : undefined;
  const inks = family === pdfName('Separation') || family === pdfName('DeviceN') ? array.lookup(1) : undefined;
  if (inks instanceof PDFName) visit(inks, (by) => array.set(1, by), 'ink');
  visitList(inks, visit);
  for (const item of array.asArray()) if (item instanceof PDFArray) visitArray(item, visit);
}

/** The keys of a list, which are names as well. */
export function visitKeys(list: PDFObject | undefined, visit: (name: PDFName, replace: Replace) => void): void {
  if (!(list instanceof PDFDict)) return;
  for (const [name, value] of list.entries()) {
    visit(name, (by) => {
      list.delete(name);
      list.set(by, value);
    });
  }
}

const SINGLE = { BaseFont: 'font', FontName: 'font', DeviceColorant: 'ink' } as const;
/** Lists whose keys are such names. */
const KEYED = { Colorants: 'ink', Solidities: 'ink', DotGain: 'ink', RoleMap: 'tag' } as const;

export function visitGivenNames(doc: PDFDocument, visit: Visit): void {
  const visitValue = (value: PDFObject) => value instanceof PDFArray && visitArray(value, visit);
  for (const object of indirectObjects(doc).values()) visitValue(object);
  walkDicts(doc, (dict) => {
    for (const value of dict.values()) visitValue(value);
    const visitEntry = (key: string, kind: NameKind) => {
      const name = entryAt(dict, key);
      if (name instanceof PDFName) visit(name, (by) => dict.set(pdfName(key), by), kind);
    };
    for (const [key, kind] of Object.entries(SINGLE)) visitEntry(key, kind);
    // An entry S also stands in actions and groups, but only a tag has a parent beside it.
    if (dict.has(pdfName('P'))) visitEntry('S', 'tag');
    for (const key of ['Components', 'PrintingOrder']) visitList(entryAt(dict, key), visit);
    for (const [key, kind] of Object.entries(KEYED)) {
      visitKeys(entryAt(dict, key), (name, replace) => visit(name, replace, kind));
    }
  });
}
