/** Reads PDF objects through references. Missing or malformed input gives nothing; callers decide what that means. */

import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFRef,
  PDFStream,
  PDFString,
} from '@cantoo/pdf-lib';

type Value = PDFObject | null | undefined;

export function resolveObject(doc: PDFDocument, value: Value): PDFObject | undefined {
  return (value instanceof PDFRef ? doc.context.lookup(value) : value) ?? undefined;
}

/** A dictionary, or the one of a stream. */
export function resolveDict(doc: PDFDocument, value: Value): PDFDict | undefined {
  const object = resolveObject(doc, value);
  if (object instanceof PDFStream) return object.dict;
  return object instanceof PDFDict ? object : undefined;
}

/** The text of a string or a name. */
export function resolveText(doc: PDFDocument, value: Value): string | undefined {
  const object = resolveObject(doc, value);
  if (object instanceof PDFString || object instanceof PDFHexString || object instanceof PDFName) {
    return object.decodeText();
  }
  return undefined;
}

/** Deeper levels are malformed or go in a circle. */
const MAX_TREE_DEPTH = 30;

/** All pairs of a number tree; the values are as stored, references not followed. */
export function flattenNumberTree(doc: PDFDocument, root: PDFDict | null | undefined): Map<number, PDFObject> {
  const pairs = new Map<number, PDFObject>();
  const read = (node: PDFDict | null | undefined, depth: number) => {
    if (!node || depth > MAX_TREE_DEPTH) return;
    const nums = resolveObject(doc, node.get(PDFName.of('Nums')));
    if (nums instanceof PDFArray) {
      for (let index = 0; index + 1 < nums.size(); index += 2) {
        const key = resolveObject(doc, nums.get(index));
        if (key instanceof PDFNumber) pairs.set(key.asNumber(), nums.get(index + 1));
      }
    }
    const kids = resolveObject(doc, node.get(PDFName.of('Kids')));
    if (kids instanceof PDFArray) for (const kid of kids.asArray()) read(resolveDict(doc, kid), depth + 1);
  };
  read(root, 0);
  return pairs;
}

/** The entries of an array, as stored; none for anything else. */
export function resolveItems(doc: PDFDocument, value: Value): PDFObject[] {
  const array = resolveObject(doc, value);
  return array instanceof PDFArray ? array.asArray() : [];
}

export interface NameTreeEntry {
  key: PDFString | PDFHexString;
  /** As stored, a reference not followed. */
  value: PDFObject;
}

/** All pairs of a name tree, in the order of the file. */
export function readNameTree(doc: PDFDocument, root: PDFDict | undefined): NameTreeEntry[] {
  const entries: NameTreeEntry[] = [];
  const seen = new Set<PDFDict>();
  const read = (node: PDFDict | undefined, depth: number) => {
    if (!node || seen.has(node) || depth > MAX_TREE_DEPTH) return;
    seen.add(node);
    const pairs = resolveItems(doc, node.get(PDFName.of('Names')));
    for (let index = 0; index + 1 < pairs.length; index += 2) {
      const key = resolveObject(doc, pairs[index]);
      if (key instanceof PDFString || key instanceof PDFHexString) entries.push({ key, value: pairs[index + 1] });
    }
    for (const kid of resolveItems(doc, node.get(PDFName.of('Kids')))) read(resolveDict(doc, kid), depth + 1);
  };
  read(root, 0);
  return entries;
}

/** The same for one of the catalog's ("Dests", "EmbeddedFiles" …). */
export function flattenNameTree(doc: PDFDocument, treeName: string): NameTreeEntry[] {
  return readNameTree(
    doc,
    resolveDict(doc, resolveDict(doc, doc.catalog.get(PDFName.of('Names')))?.get(PDFName.of(treeName))),
  );
}
