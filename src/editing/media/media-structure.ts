/** Names a new annotation in a tagged document, so that screen readers can say what it is. */

import { PDFArray, PDFDict, type PDFDocument, PDFName, PDFNumber, type PDFObject, type PDFRef } from '@cantoo/pdf-lib';
import { pdfText } from '../../pdf/pdf-strings.ts';

const name = PDFName.of;

/** Deeper number trees are damaged. */
const DEEPEST = 20;

function appendKid(doc: PDFDocument, parent: PDFDict, element: PDFRef): void {
  const kids = parent.get(name('K'));
  const list = doc.context.lookup(kids);
  if (list instanceof PDFArray) list.push(element);
  else parent.set(name('K'), doc.context.obj(kids ? [kids, element] : [element]));
}

/** The nodes from the top of a number tree to its last leaf. */
function lastLeafPath(top: PDFDict): PDFDict[] {
  const path = [top];
  while (path.length <= DEEPEST && !(path.at(-1)!.lookup(name('Nums')) instanceof PDFArray)) {
    const kids = path.at(-1)!.lookup(name('Kids'));
    const last = kids instanceof PDFArray && kids.size() > 0 ? kids.lookup(kids.size() - 1) : undefined;
    if (!(last instanceof PDFDict) || path.includes(last)) break;
    path.push(last);
  }
  return path;
}

/** Enters the element under the next free number of the parent tree and gives that number. */
export function addToParentTree(doc: PDFDocument, root: PDFDict, element: PDFObject): number {
  const { context } = doc;
  let tree = root.lookup(name('ParentTree'));
  if (!(tree instanceof PDFDict)) {
    tree = context.obj({ Nums: [] });
    root.set(name('ParentTree'), tree);
  }
  const path = lastLeafPath(tree as PDFDict);
  const leaf = path.at(-1)!;
  let numbers = leaf.lookup(name('Nums'));
  if (!(numbers instanceof PDFArray)) {
    numbers = context.obj([]);
    leaf.set(name('Nums'), numbers);
  }
  const entries = numbers as PDFArray;
  const next = root.lookup(name('ParentTreeNextKey'));
  let key = next instanceof PDFNumber ? next.asNumber() : 0;
  for (let at = 0; at < entries.size(); at += 2) {
    const used = entries.lookup(at);
    if (used instanceof PDFNumber) key = Math.max(key, used.asNumber() + 1);
  }
  entries.push(PDFNumber.of(key));
  entries.push(element);
  // Readers look only into nodes whose limits hold the number.
  for (const node of path) {
    const limits = node.lookup(name('Limits'));
    if (limits instanceof PDFArray && limits.size() === 2) limits.set(1, PDFNumber.of(key));
  }
  root.set(name('ParentTreeNextKey'), PDFNumber.of(key + 1));
  return key;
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
      Alt: pdfText(description),
    }),
  );
  appendKid(doc, parent, element);
  const key = addToParentTree(doc, root, element);
  context.lookup(annotation, PDFDict).set(name('StructParent'), PDFNumber.of(key));
}
