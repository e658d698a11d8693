/** Destinations, articles and layers repeat headings and people in their names; they leave with their pages. */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { flattenNameTree, resolveDict, resolveItems, resolveObject } from '../../pdf/object-readers.ts';
import { deleteEntries, dictAt, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { removeDestinationNames } from '../../pdf/outline/destination-names.ts';
import type { DestinationResolver } from '../../pdf/outline/destinations.ts';
import { refsReachedWithout } from '../../pdf/prune.ts';

/** Called while the pages are still there, and after the links to them are gone. */
export function dropDestinationsOfPages(
  doc: PDFDocument,
  leaving: ReadonlySet<PDFObject | undefined>,
  resolveDestination: DestinationResolver,
): void {
  const older = dictAt(doc.catalog, 'Dests')?.entries() ?? [];
  const named = [...older, ...flattenNameTree(doc, 'Dests').map(({ key, value }) => [key, value] as const)];
  const gone = named.filter(([, value]) => leaving.has(resolveDestination(value)?.get(0)));
  removeDestinationNames(doc, new Set(gone.map(([name]) => name.decodeText())));
}

/** Of an article, each with the page it lies on. */
function beadsOf(thread: PDFDict | undefined): Set<PDFDict> {
  const beads = new Set<PDFDict>();
  for (let bead = dictAt(thread, 'F'); bead && !beads.has(bead); bead = dictAt(bead, 'N')) beads.add(bead);
  return beads;
}

/** Articles that lie on none of the document's pages. Called when the others are gone. */
export function dropArticlesWithoutPage(doc: PDFDocument): void {
  const threads = resolveItems(doc, entryAt(doc.catalog, 'Threads'));
  const kept = threads.filter((thread) => [...beadsOf(resolveDict(doc, thread))].some((bead) => dictAt(bead, 'P')));
  if (kept.length < threads.length) doc.catalog.set(pdfName('Threads'), doc.context.obj(kept));
}

/** Those that something lies on. None without layers, as looking for them takes a while. */
export function layersInUse(doc: PDFDocument): PDFRef[] {
  const layers = resolveItems(doc, entryAt(dictAt(doc.catalog, 'OCProperties'), 'OCGs'));
  if (layers.length === 0) return [];
  const used = refsReachedWithout(doc, 'OCProperties');
  return layers.filter((layer) => layer instanceof PDFRef).filter((layer) => used.has(layer));
}

/** `formerly` is what `layersInUse` gave before pages went. */
export function dropUnusedLayers(doc: PDFDocument, formerly: readonly PDFRef[]): void {
  if (formerly.length === 0) return;
  const used = new Set(layersInUse(doc));
  const gone = new Set<PDFObject>(formerly.filter((layer) => !used.has(layer)));
  if (gone.size === 0) return;

  const properties = dictAt(doc.catalog, 'OCProperties');
  const seen = new Set<PDFObject>();
  const isLeft = (list: PDFArray) => list.asArray().some((item) => item instanceof PDFRef || item instanceof PDFArray);
  /** Lists of layers lie in each other, each with a label, and in the settings of the document. */
  const clean = (value: PDFObject | undefined): void => {
    const object = resolveObject(doc, value);
    if (!object || seen.has(object)) return;
    seen.add(object);
    if (object instanceof PDFDict && !hasName(object, 'Type', 'OCG')) object.values().forEach(clean);
    if (!(object instanceof PDFArray)) return;
    for (let index = object.size() - 1; index >= 0; index--) {
      const item = object.lookup(index);
      const hadLayers = item instanceof PDFArray && isLeft(item);
      clean(item);
      if (gone.has(object.get(index)) || (hadLayers && !isLeft(item))) object.remove(index);
    }
  };
  for (const key of ['OCGs', 'D', 'Configs']) clean(entryAt(properties, key));
  if (resolveItems(doc, entryAt(properties, 'OCGs')).length === 0) deleteEntries(doc.catalog, 'OCProperties');
}
