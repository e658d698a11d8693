/** The tree of tags, by which documents are read aloud, and the list in which content finds its tag. */

import { PDFArray, PDFDict, type PDFDocument, PDFNumber, type PDFObject } from '@cantoo/pdf-lib';
import { resolveObject } from '../object-readers.ts';
import { pdfName } from './dict-entries.ts';

/** Levels of tags. Deeper trees are hostile. */
export const DEEPEST_TAG = 200;

/** Deeper number trees are damaged. */
const DEEPEST = 20;

/** What stands below a tag, or below the root: tags and pieces of content. */
export function tagKids(doc: PDFDocument, tag: PDFDict): PDFObject[] {
  const kids = tag.get(pdfName('K'));
  const list = resolveObject(doc, kids);
  return list instanceof PDFArray ? list.asArray() : kids ? [kids] : [];
}

/** The nodes from the top of a number tree to its last leaf. */
function lastLeafPath(top: PDFDict): PDFDict[] {
  const path = [top];
  while (path.length <= DEEPEST && !(path.at(-1)!.lookup(pdfName('Nums')) instanceof PDFArray)) {
    const kids = path.at(-1)!.lookup(pdfName('Kids'));
    const last = kids instanceof PDFArray && kids.size() > 0 ? kids.lookup(kids.size() - 1) : undefined;
    if (!(last instanceof PDFDict) || path.includes(last)) break;
    path.push(last);
  }
  return path;
}

/** Enters the element under the next free number of the parent tree and gives that number. */
export function addToParentTree(doc: PDFDocument, root: PDFDict, element: PDFObject): number {
  const { context } = doc;
  let tree = root.lookup(pdfName('ParentTree'));
  if (!(tree instanceof PDFDict)) {
    tree = context.obj({ Nums: [] });
    root.set(pdfName('ParentTree'), tree);
  }
  const path = lastLeafPath(tree as PDFDict);
  const leaf = path.at(-1)!;
  let numbers = leaf.lookup(pdfName('Nums'));
  if (!(numbers instanceof PDFArray)) {
    numbers = context.obj([]);
    leaf.set(pdfName('Nums'), numbers);
  }
  const entries = numbers as PDFArray;
  const next = root.lookup(pdfName('ParentTreeNextKey'));
  let key = next instanceof PDFNumber ? next.asNumber() : 0;
  for (let at = 0; at < entries.size(); at += 2) {
    const used = entries.lookup(at);
    if (used instanceof PDFNumber) key = Math.max(key, used.asNumber() + 1);
  }
  entries.push(PDFNumber.of(key));
  entries.push(element);
  // Readers look only into nodes whose limits hold the number.
  for (const node of path) {
    const limits = node.lookup(pdfName('Limits'));
    if (limits instanceof PDFArray && limits.size() === 2) limits.set(1, PDFNumber.of(key));
  }
  root.set(pdfName('ParentTreeNextKey'), PDFNumber.of(key + 1));
  return key;
}
