/** Tags repeat what a page shows, in alternative and replacement texts; they leave with it. */

import { PDFDict, type PDFDocument, type PDFObject } from '@cantoo/pdf-lib';
import { isTagged } from '../../checks/catalog-readers.ts';
import { resolveObject } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { DEEPEST_TAG, tagKids } from '../../pdf/objects/tag-tree.ts';

const KIDS = pdfName('K');
const PAGE = pdfName('Pg');

/** Whether pages of a tagged document would be passed over when it is read aloud. */
export function areUntagged(doc: PDFDocument, pageIndices: readonly number[]): boolean {
  const pages = pageIndices.map((index) => doc.getPage(index).node);
  return isTagged(doc) && pages.some((node) => entryAt(node, 'Contents') && !entryAt(node, 'StructParents'));
}

/** `leaving` holds the references of pages and annotations. Gives the tags that were taken out. */
export function dropTagsOfPages(doc: PDFDocument, leaving: ReadonlySet<PDFObject | undefined>): PDFObject[] {
  const dropped: PDFObject[] = [];
  const seen = new Set<PDFDict>();

  function stays(entry: PDFObject, pageAbove: PDFObject | undefined, depth: number): boolean {
    const tag = resolveObject(doc, entry);
    if (!(tag instanceof PDFDict)) return !leaving.has(pageAbove);
    if (seen.has(tag) || depth > DEEPEST_TAG) return true;
    seen.add(tag);
    const page = tag.get(PAGE) ?? pageAbove;
    const kids = tagKids(doc, tag);
    const kept = kids.filter((kid) => stays(kid, page, depth + 1));
    if (kept.length < kids.length) tag.set(KIDS, doc.context.obj(kept));
    const isLeft = kids.length > 0 ? kept.length > 0 : !leaving.has(page) && !leaving.has(tag.get(pdfName('Obj')));
    if (!isLeft && depth > 0) dropped.push(entry);
    else if (leaving.has(tag.get(PAGE))) tag.delete(PAGE);
    return isLeft;
  }

  const root = dictAt(doc.catalog, 'StructTreeRoot');
  if (root) stays(root, undefined, 0);
  return dropped;
}
