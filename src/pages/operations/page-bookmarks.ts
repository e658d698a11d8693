/** Bookmarks follow their pages: into another document, and out of this one. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { objectCopier } from '../../pdf/copying/object-copier.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { nameAt } from '../../pdf/objects/dict-entries.ts';
import {
  actionDestination,
  type DestinationResolver,
  type PageTarget,
  pageIndexByRef,
  readDestinationTarget,
} from '../../pdf/outline/destinations.ts';
import { type OutlineNode, type OutlineTarget, readOutline, writeOutline } from '../../pdf/outline/outline.ts';

/** The page that a bookmark leads to, also by way of a named destination. */
function pageTargetReader(doc: PDFDocument, resolveDestination: DestinationResolver) {
  const pageIndices = pageIndexByRef(doc);
  return (target: OutlineTarget): PageTarget | null => {
    if (target.kind !== 'keep') return target.kind === 'page' ? target : null;
    const destination = resolveDestination(target.dest ?? actionDestination(doc, target.action));
    return readDestinationTarget(doc, destination, pageIndices);
  };
}

/** The outline with named destinations as pages: another document doesn't know the names. */
export function readPageOutline(doc: PDFDocument, resolveDestination: DestinationResolver): OutlineNode[] {
  const pageOf = pageTargetReader(doc, resolveDestination);
  const spellOut = (nodes: OutlineNode[]): OutlineNode[] =>
    nodes.map((node) => ({ ...node, target: pageOf(node.target) ?? node.target, children: spellOut(node.children) }));
  return spellOut(readOutline(doc));
}

/** Those that lead out of their document: to an address, or into another file. */
const OUTWARD_ACTIONS: ReadonlySet<string | undefined> = new Set(['URI', 'GoToR']);

/** For the bookmarks of a whole file: what another document can do with those that lead to none of its pages. */
export function outwardTargetCopier(source: PDFDocument, target: PDFDocument) {
  const copier = objectCopier(source, target);
  return (old: OutlineTarget): OutlineTarget | undefined => {
    if (old.kind === 'none') return old;
    const action = old.kind === 'keep' ? resolveDict(source, old.action) : undefined;
    if (!action || !OUTWARD_ACTIONS.has(nameAt(action, 'S'))) return undefined;
    return { kind: 'keep', action: copier.copy(action) };
  };
}

/**
 * Appends the bookmarks of the `copied` pages, which now stand from `insertAt` on; with `fileBookmark`, below one new
 * bookmark of that title. `outward` says what becomes of those that lead to no page; else they stay behind.
 */
export function copyOutlineForPages(
  target: PDFDocument,
  sourceOutline: readonly OutlineNode[],
  copied: readonly number[],
  insertAt: number,
  fileBookmark?: string,
  outward?: (target: OutlineTarget) => OutlineTarget | undefined,
): void {
  const places = new Map(copied.map((index, offset) => [index, insertAt + offset]));
  const follow = (nodes: readonly OutlineNode[]): OutlineNode[] =>
    nodes.flatMap((node) => {
      const children = follow(node.children);
      if (node.target.kind !== 'page') {
        const target = outward?.(node.target) ?? (children.length > 0 ? { kind: 'none' } : undefined);
        return target ? { ...node, target, children } : [];
      }
      const page = places.get(node.target.page);
      return page === undefined ? children : { ...node, target: { ...node.target, page }, children };
    });
  const children = follow(sourceOutline);
  const added: OutlineNode[] =
    fileBookmark === undefined
      ? children
      : [{ title: fileBookmark, target: { kind: 'page', page: insertAt }, children, open: false }];
  if (added.length > 0) writeOutline(target, [...readOutline(target), ...added]);
}

/** Called while the pages are still there. What hangs below a dropped bookmark takes its place. Gives how many went. */
export function dropBookmarksOfPages(
  doc: PDFDocument,
  leaving: ReadonlySet<number>,
  resolveDestination: DestinationResolver,
): number {
  const pageOf = pageTargetReader(doc, resolveDestination);
  let dropped = 0;
  const keep = (nodes: OutlineNode[]): OutlineNode[] =>
    nodes.flatMap((node) => {
      const children = keep(node.children);
      if (!leaving.has(pageOf(node.target)?.page ?? -1)) return { ...node, children };
      dropped++;
      return children;
    });
  const kept = keep(readOutline(doc));
  if (dropped > 0) writeOutline(doc, kept);
  return dropped;
}
