/** Names a new annotation in a tagged document, so that screen readers can say what it is. */

import { PDFArray, PDFDict, type PDFDocument, PDFName, PDFNumber, type PDFRef } from '@cantoo/pdf-lib';
import { addToParentTree } from '../../pdf/objects/tag-tree.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';

const name = PDFName.of;

/**
 * K may be missing, a single kid or an array, held directly or by reference. An array is extended
 * in place; a single kid is wrapped together with the new one, so it isn't lost.
 */
function appendKid(doc: PDFDocument, parent: PDFDict, element: PDFRef): void {
  const kids = parent.get(name('K'));
  const list = doc.context.lookup(kids);
  if (list instanceof PDFArray) list.push(element);
  else parent.set(name('K'), doc.context.obj(kids ? [kids, element] : [element]));
}

/** Does nothing in a document without tags. */
export function tagAnnotation(
  doc: PDFDocument,
  pageIndex: number,
  annotation: PDFRef,
  description: string,
  tag: 'Annot' | 'Link' | 'Form' = 'Annot',
): void {
  const { context, catalog } = doc;
  const rootEntry = catalog.get(name('StructTreeRoot'));
  const root = context.lookup(rootEntry);
  if (!rootEntry || !(root instanceof PDFDict)) return;
  const kids = root.lookup(name('K'));
  const topEntry = kids instanceof PDFArray && kids.size() > 0 ? kids.get(0) : root.get(name('K'));
  const top = context.lookup(topEntry);
  // The first top element becomes the parent only if it is a dictionary held by reference:
  // `lookup` returns a direct object unchanged, so `topEntry !== top` tells the two apart. P needs
  // a reference, hence the root otherwise.
  const [parentEntry, parent] =
    topEntry && top instanceof PDFDict && topEntry !== top ? [topEntry, top] : [rootEntry, root];
  const page = doc.getPage(pageIndex).ref;
  const element = context.register(
    context.obj({
      Type: 'StructElem',
      S: tag,
      P: parentEntry,
      Pg: page,
      K: { Type: 'OBJR', Obj: annotation, Pg: page },
      ...(description && { Alt: pdfText(description) }),
    }),
  );
  appendKid(doc, parent, element);
  const key = addToParentTree(doc, root, element);
  // The link back: this number must be the key under which the parent tree lists the element.
  context.lookup(annotation, PDFDict).set(name('StructParent'), PDFNumber.of(key));
}
