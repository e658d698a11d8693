/** The bookmarks of a document as a plain tree: read whole, written whole. */

import { PDFDict, type PDFDocument, PDFName, PDFNumber, type PDFObject, type PDFRef } from '@cantoo/pdf-lib';
import { resolveDict, resolveItems, resolveObject } from '../object-readers.ts';
import { decodePdfText, pdfText } from '../pdf-strings.ts';
import {
  actionDestination,
  destinationOf,
  type PageTarget,
  pageIndexByRef,
  readDestinationTarget,
} from './destinations.ts';

/**
 * A page target holds an index, not a reference, so it is matched to the page order at the time of
 * writing.
 */
export type OutlineTarget =
  | PageTarget
  /** A named destination or another action: the objects as found, written back unchanged. */
  | { kind: 'keep'; dest?: PDFObject; action?: PDFObject }
  | { kind: 'none' };

export interface OutlineNode {
  title: string;
  target: OutlineTarget;
  children: OutlineNode[];
  /** Shown with its children. */
  open: boolean;
  bold?: boolean;
  italic?: boolean;
  /** Red, green and blue from 0 to 1. */
  color?: [number, number, number];
}

const OUTLINES = PDFName.of('Outlines');
/**
 * Bits of an item's `F` entry; an item with both stores 3.
 */
const ITALIC = 1;
const BOLD = 2;

/**
 * Siblings are read in a loop along `Next`, levels by recursion from `First`. All levels share
 * `seen`, so an item linked from two places appears only where it is met first.
 */
export function readOutline(doc: PDFDocument): OutlineNode[] {
  const root = resolveDict(doc, doc.catalog.get(OUTLINES));
  if (!root) return [];
  const pageIndices = pageIndexByRef(doc);
  const seen = new Set<PDFDict>();
  const entry = (item: PDFDict, key: string) => resolveObject(doc, item.get(PDFName.of(key)));
  // A missing or mistyped `Count` becomes 0, which reads as closed.
  const number = (value: PDFObject | undefined) => (value instanceof PDFNumber ? value.asNumber() : 0);

  function readTarget(item: PDFDict): OutlineTarget {
    const dest = item.get(PDFName.of('Dest'));
    // `Dest` wins over an action. A named destination is no array and gives null here, so it is
    // kept as stored.
    if (dest) return readDestinationTarget(doc, dest, pageIndices) ?? { kind: 'keep', dest };
    const action = item.get(PDFName.of('A'));
    if (!resolveDict(doc, action)) return { kind: 'none' };
    return readDestinationTarget(doc, actionDestination(doc, action), pageIndices) ?? { kind: 'keep', action };
  }

  function readChildren(parent: PDFDict): OutlineNode[] {
    const nodes: OutlineNode[] = [];
    for (let item = entry(parent, 'First'); item instanceof PDFDict && !seen.has(item); item = entry(item, 'Next')) {
      // Marked before its children are read; otherwise an item that is its own descendant would
      // recurse without end.
      seen.add(item);
      const node: OutlineNode = {
        title: decodePdfText(entry(item, 'Title')),
        target: readTarget(item),
        children: readChildren(item),
        open: number(entry(item, 'Count')) > 0,
      };
      const flags = number(entry(item, 'F'));
      if (flags & BOLD) node.bold = true;
      if (flags & ITALIC) node.italic = true;
      const color = resolveItems(doc, entry(item, 'C')).map((part) => number(resolveObject(doc, part)));
      // Lists of another length, such as a single grey value, leave the colour unset.
      if (color.length === 3) node.color = [color[0], color[1], color[2]];
      nodes.push(node);
    }
    return nodes;
  }

  return readChildren(root);
}

/** The number of rows that a reader shows. */
function countVisibleNodes(nodes: readonly OutlineNode[]): number {
  // A closed node counts as 1 however much is below it; an open one with two closed children
  // counts as 3.
  return nodes.reduce((count, node) => count + 1 + (node.open ? countVisibleNodes(node.children) : 0), 0);
}

/**
 * When the target page does not exist, `Dest` is undefined and the item is written without a
 * destination.
 */
function targetEntries(doc: PDFDocument, target: OutlineTarget): { Dest?: PDFObject; A?: PDFObject } {
  if (target.kind === 'keep') return { Dest: target.dest, A: target.action };
  return target.kind === 'page' ? { Dest: destinationOf(doc, target) } : {};
}

function writeSiblings(doc: PDFDocument, nodes: readonly OutlineNode[], parent: PDFRef) {
  const { context } = doc;
  // All siblings get their references first, since `Next` points to an item that is not built yet.
  const refs = nodes.map(() => context.nextRef());
  nodes.forEach((node, index) => {
    // Stored negative for a closed node: the rows that opening it would add. Without children it
    // is 0, so `Count` is left out and the node reads back as closed.
    const visible = countVisibleNodes(node.children);
    const item = context.obj({
      Title: pdfText(node.title),
      Parent: parent,
      Prev: refs[index - 1],
      Next: refs[index + 1],
      ...writeSiblings(doc, node.children, refs[index]),
      Count: (node.open ? visible : -visible) || undefined,
      ...targetEntries(doc, node.target),
      F: (node.italic ? ITALIC : 0) + (node.bold ? BOLD : 0) || undefined,
      C: node.color,
    });
    context.assign(refs[index], item);
  });
  // Spread into the parent's dictionary. For an empty list both are undefined, and the parent gets
  // neither entry.
  return { First: refs.at(0), Last: refs.at(-1) };
}

/** Replaces the whole outline; the old items leave the file when it is saved. */
export function writeOutline(doc: PDFDocument, nodes: readonly OutlineNode[]): void {
  if (nodes.length === 0) {
    doc.catalog.delete(OUTLINES);
    return;
  }
  // Reserved before the items are written, because each top-level item names it as `Parent`, while
  // the root itself needs their first and last references.
  const root = doc.context.nextRef();
  const ends = writeSiblings(doc, nodes, root);
  doc.context.assign(root, doc.context.obj({ Type: 'Outlines', ...ends, Count: countVisibleNodes(nodes) }));
  doc.catalog.set(OUTLINES, root);
}
