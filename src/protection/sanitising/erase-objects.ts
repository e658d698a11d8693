/**
 * Deletes objects themselves. Taking one off its list isn't enough: popups, replies, actions and the structure tree point
 * to it as well, and each would keep it in the file.
 */

import { PDFArray, PDFDict, type PDFDocument, PDFNull, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { dictAt, dictOf, entryAt, hasName, itemsOf } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';

/** In these arrays the rest moves up. In all others the place of an item has a meaning, and a null takes it. */
const LISTS = new Set(['/Annots', '/Fields', '/Kids', '/CO', '/K', '/AF', '/Next']);

/** The children of a structure element or of the tree's root, which may also be one without an array around it. */
export function structureKids(element: PDFDict | undefined): (PDFObject | undefined)[] {
  const kids = entryAt(element, 'K');
  return kids instanceof PDFArray ? itemsOf(kids) : kids ? [kids] : [];
}

/** Every dictionary of the structure tree, the root first and parents before their children. */
export function structureDicts(doc: PDFDocument): Set<PDFDict> {
  const root = dictAt(doc.catalog, 'StructTreeRoot');
  const found = new Set(root ? [root] : []);
  for (const element of found) for (const kid of structureKids(element)) if (kid instanceof PDFDict) found.add(kid);
  return found;
}

/** An element that stood only for what goes may repeat its text as a description, so it goes too. */
function addStructure(doc: PDFDocument, gone: Set<PDFObject | undefined>): void {
  for (const element of [...structureDicts(doc)].slice(1).reverse()) {
    const target = entryAt(element, 'Obj') ?? entryAt(element, 'Stm');
    const kids = structureKids(element);
    if (target ? gone.has(target) : kids.length > 0 && kids.every((kid) => gone.has(kid))) gone.add(element);
  }
}

/** Takes the dictionaries and streams out of the document, with every reference to them. */
export function eraseObjects(doc: PDFDocument, objects: Iterable<PDFObject>): void {
  const gone = new Set<PDFObject | undefined>(objects);
  if (gone.size === 0) return;
  const { context } = doc;
  addStructure(doc, gone);
  const follow = (value: PDFObject) => (value instanceof PDFRef ? context.lookup(value) : value);
  const cleared = new Set<PDFArray>();
  const clear = (array: PDFArray, isList: boolean) => {
    if (cleared.has(array)) return;
    cleared.add(array);
    for (let index = array.size() - 1; index >= 0; index--) {
      const item = follow(array.get(index));
      if (item instanceof PDFArray) clear(item, false);
      else if (gone.has(item) && isList) array.remove(index);
      else if (gone.has(item)) array.set(index, PDFNull);
    }
  };
  walkDicts(doc, (dict) => {
    for (const [key, entry] of dict.entries()) {
      const value = follow(entry);
      if (gone.has(value)) dict.delete(key);
      else if (value instanceof PDFArray) clear(value, LISTS.has(key.asString()));
    }
  });
  for (const [ref, object] of context.enumerateIndirectObjects()) if (gone.has(object)) context.delete(ref);
}

/** Pages that no longer belong to the document. Copying and deleting programs leave them behind, content and all. */
export function strayPages(doc: PDFDocument): PDFObject[] {
  const own = new Set<PDFObject>(doc.getPages().map(({ node }) => node));
  return doc.context
    .enumerateIndirectObjects()
    .map(([, object]) => object)
    .filter((object) => hasName(dictOf(object), 'Type', 'Page') && !own.has(object));
}
