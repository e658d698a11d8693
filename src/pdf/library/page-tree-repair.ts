/**
 * Makes the page tree what the library takes it for. It knows the catalog, the tree and the pages only by their Type
 * entry, and finds the page to remove by the tree's counts: where a program wrote either wrong, documents would have no
 * pages, or lose the wrong one. A page that names a wrong parent can't be changed, or keeps deleted pages in the file, and
 * one whose turn is no number can't be drawn on.
 */

import {
  PDFArray,
  PDFCatalog,
  type PDFContext,
  PDFDict,
  PDFName,
  PDFNull,
  PDFNumber,
  type PDFObject,
  PDFPageLeaf,
  PDFPageTree,
  PDFRef,
} from '@cantoo/pdf-lib';

type DictKind = typeof PDFCatalog | typeof PDFPageTree | typeof PDFPageLeaf;

/** The dictionary a reference leads to, as the kind it must be. */
function asKind(context: PDFContext, ref: PDFObject | undefined, kind: DictKind, type: string): PDFDict | undefined {
  const object = context.lookup(ref);
  if (!(object instanceof PDFDict) || object instanceof kind) return object as PDFDict | undefined;
  const typed = kind.fromMapWithContext(new Map(object.entries()), context);
  typed.set(PDFName.Type, PDFName.of(type));
  if (ref instanceof PDFRef) context.assign(ref, typed);
  return typed;
}

const PAGES = PDFName.of('Pages');
const KIDS = PDFName.of('Kids');
const COUNT = PDFName.of('Count');
const PARENT = PDFName.of('Parent');
const ROTATE = PDFName.of('Rotate');
const ANNOTS = PDFName.of('Annots');
const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'].map((key) => PDFName.of(key));

/** What the node takes from the parents it names, which is how the page is shown. */
function inheritedValue(node: PDFDict, key: PDFName): PDFObject | undefined {
  const seen = new Set<PDFObject>();
  for (let at: PDFObject | undefined = node; at instanceof PDFDict && !seen.has(at); at = at.lookup(PARENT)) {
    const value = at.get(key);
    if (value) return value;
    seen.add(at);
  }
  return undefined;
}

function mendParent(node: PDFDict, parent: PDFObject | undefined): void {
  if (node.get(PARENT) === parent) return;
  for (const key of INHERITED) {
    const value = inheritedValue(node, key);
    if (value) node.set(key, value);
  }
  if (parent) node.set(PARENT, parent);
  else node.delete(PARENT);
}

/** Readers show such a page upright, whatever those above it say. */
function mendTurn(node: PDFDict): void {
  const turn = node.lookup(ROTATE);
  if (turn && turn !== PDFNull && !(turn instanceof PDFNumber)) node.set(ROTATE, PDFNumber.of(0));
}

/** Strict readers refuse a file that lists such a page. */
const isMissing = (context: PDFContext, kid: PDFObject) => [undefined, PDFNull].includes(context.lookup(kid) as never);

/** Gives the number of pages below. */
function mendNode(context: PDFContext, ref: PDFObject | undefined, above: readonly PDFObject[]): number {
  const node = context.lookup(ref);
  if (!ref || !(node instanceof PDFDict)) return 0;
  mendParent(node, above.at(-1));
  mendTurn(node);
  const kids = node.lookup(KIDS);
  if (!(kids instanceof PDFArray)) {
    asKind(context, ref, PDFPageLeaf, 'Page');
    return 1;
  }
  const tree = asKind(context, ref, PDFPageTree, 'Pages')!;
  const path = [...above, ref];
  let count = 0;
  for (let index = kids.size() - 1; index >= 0; index--) {
    const kid = kids.get(index);
    if (path.includes(kid) || isMissing(context, kid)) {
      kids.remove(index);
      continue;
    }
    if (kid instanceof PDFDict) kids.set(index, context.register(kid));
    count += mendNode(context, kids.get(index), path);
  }
  const written = tree.lookup(COUNT);
  if (!(written instanceof PDFNumber) || written.asNumber() !== count) tree.set(COUNT, PDFNumber.of(count));
  return count;
}

/** Documents that listed one page several times. Nothing can be appended to them: their list of pages is another now. */
export const partedPages = new WeakSet<PDFContext>();

/** A page that is listed again becomes one of its own, or turning one of them would turn them all. */
function partPages(context: PDFContext, ref: PDFObject | undefined, seen: Set<PDFObject>): void {
  const node = context.lookup(ref);
  const kids = node instanceof PDFPageTree ? node.Kids() : undefined;
  for (const [index, kid] of kids?.asArray().entries() ?? []) {
    if (!seen.has(kid)) {
      seen.add(kid);
      partPages(context, kid, seen);
      continue;
    }
    const page = context.lookup(kid);
    if (!(page instanceof PDFPageLeaf)) continue;
    const own = page.clone();
    const notes = own.lookup(ANNOTS);
    if (notes instanceof PDFArray) own.set(ANNOTS, notes.clone());
    kids!.set(index, context.register(own));
    partedPages.add(context);
  }
}

export function mendPageTree(context: PDFContext): void {
  const catalog = asKind(context, context.trailerInfo.Root, PDFCatalog, 'Catalog');
  const root = catalog?.get(PAGES);
  const node = context.lookup(root);
  if (catalog && node instanceof PDFPageLeaf) {
    const tree = PDFPageTree.withContext(context);
    const treeRef = context.register(tree);
    tree.Kids().push(root!);
    node.setParent(treeRef);
    catalog.set(PAGES, treeRef);
  }
  mendNode(context, catalog?.get(PAGES), []);
  partPages(context, catalog?.get(PAGES), new Set());
}
