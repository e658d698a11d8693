/** Deletes and replaces pages, so that nothing of them stays in the file: no picture, field value, comment or tag. */

import { PDFArray, type PDFDocument, PDFName, PDFNull, type PDFObject, PDFPage, PDFRef } from '@cantoo/pdf-lib';
import { flattenForm } from '../../forms/fields/remove-fields.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { dropUnusedResources, listedResources } from '../../pdf/content/unused-resources.ts';
import { copyPages } from '../../pdf/copying/copy-pages.ts';
import { contentStreams, usedResources } from '../../pdf/copying/used-resources.ts';
import { resolveDict, resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { destinationResolver, linkDestination } from '../../pdf/outline/destinations.ts';
import { readPageLabels, writePageLabels } from '../../pdf/outline/page-labels.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { copyTagsInto } from './copy-tags.ts';
import { loadPageSource } from './insert-pages.ts';
import { dropBookmarksOfPages } from './page-bookmarks.ts';
import { dropWidgets, takeBackNames } from './page-fields.ts';
import { dropArticlesWithoutPage, dropDestinationsOfPages, dropUnusedLayers, layersInUse } from './page-names.ts';
import { setPageList } from './page-order.ts';
import { dropTagsOfPages } from './page-tags.ts';
import { keepLinks } from './replaced-links.ts';

const annotationsOf = ({ doc, node }: PDFPage) => resolveItems(doc, node.get(PDFName.Annots));

/** The drawings that may be left without a user. Leaving out a logo that other pages show saves reading them all. */
function drawingsOf(doc: PDFDocument, leaving: readonly PDFPage[], staying: readonly PDFPage[]): Set<PDFObject> {
  const isDrawing = (value: PDFObject) =>
    ['BBox', 'Width', 'PatternType', 'ShadingType'].some((key) => entryAt(resolveDict(doc, value), key));
  // Pages with one shared list need it read once.
  const samples = new Map(leaving.map((page) => [pageResources(page), page])).values();
  const drawings = new Set([...samples].flatMap((page) => [...listedResources(doc, page)]).filter(isDrawing));
  for (const page of staying.slice(0, 2)) {
    const resources = drawings.size > 0 && pageResources(page);
    const used = resources && usedResources(doc, resources, contentStreams(page));
    if (used) for (const value of dictAt(used, 'XObject')?.values() ?? []) drawings.delete(value);
  }
  return drawings;
}

/** Makes `next` the document's pages; what only the `leaving` ones held goes with them. */
function exchangePages(doc: PDFDocument, leaving: readonly PDFPage[], next: readonly PDFPage[]): void {
  const drawings = drawingsOf(doc, leaving, next);
  const layers = layersInUse(doc);
  const staying = new Set(next.flatMap(annotationsOf));
  const annotations = leaving.flatMap(annotationsOf).filter((annotation) => !staying.has(annotation));
  const fields = dropWidgets(doc, annotations);
  // Signing programs list the looks of signatures there too.
  const formDrawings = dictAt(dictAt(dictAt(doc.catalog, 'AcroForm'), 'DR'), 'XObject');
  if (fields.length > 0) for (const drawing of formDrawings?.values() ?? []) drawings.add(drawing);
  const tags = dropTagsOfPages(doc, new Set([...leaving.map(({ ref }) => ref), ...annotations]));
  setPageList(doc, next);
  // Emptied rather than deleted: articles and replies may still refer to them.
  for (const entry of [...leaving.map(({ ref }) => ref), ...annotations, ...fields, ...tags]) {
    if (entry instanceof PDFRef) doc.context.assign(entry, PDFNull);
  }
  if (drawings.size > 0) dropUnusedResources(doc, drawings);
  dropArticlesWithoutPage(doc);
  dropUnusedLayers(doc, layers);
}

/** What led from the pages that stay to those that are gone. */
export interface LostWays {
  links: number;
  bookmarks: number;
}

export function deletePages(doc: PDFDocument, pageIndices: readonly number[]): LostWays {
  const indices = new Set(pageIndices);
  if (indices.size >= doc.getPageCount()) throw new Error('Ein Dokument braucht mindestens eine Seite.');
  const staying = doc.getPages().filter((_, index) => !indices.has(index));
  // A page tree may list one page twice.
  const stayingRefs = new Set(staying.map(({ ref }) => ref));
  const leaving = [...indices].map((index) => doc.getPage(index)).filter(({ ref }) => !stayingRefs.has(ref));

  const resolveDestination = destinationResolver(doc);
  const lost = { links: 0, bookmarks: dropBookmarksOfPages(doc, indices, resolveDestination) };
  const leavingRefs = new Set<PDFObject | undefined>(leaving.map(({ ref }) => ref));
  const stillLeads = (annotation: PDFObject) => {
    const link = resolveDict(doc, annotation);
    return (
      !hasName(link, 'Subtype', 'Link') || !leavingRefs.has(resolveDestination(linkDestination(doc, link!))?.get(0))
    );
  };
  for (const page of staying) {
    const annotations = annotationsOf(page);
    const kept = annotations.filter(stillLeads);
    if (kept.length < annotations.length) page.node.set(PDFName.Annots, doc.context.obj(kept));
    lost.links += annotations.length - kept.length;
  }
  dropDestinationsOfPages(doc, leavingRefs, resolveDestination);
  exchangePages(doc, leaving, staying);
  takeBackNames(doc);
  return lost;
}

/**
 * Bookmarks and links to the old page lead to the new one, which takes over its links. The file's own bookmarks don't
 * come along, and its fields only as what they show: left on the page without their form, they would share values with
 * fields of the same name.
 */
export async function replacePage(
  doc: PDFDocument,
  index: number,
  bytes: Uint8Array,
  sourceIndex = 0,
): Promise<{ pagesInFile: number; hadFields: boolean; lostLinks: number }> {
  const old = doc.getPage(index);
  const addLinks = keepLinks(doc, old);
  const labels = readPageLabels(doc);
  const { doc: source } = await loadPageSource(bytes);
  const hadFields = pageAnnots(source.getPage(sourceIndex)).some((annot) => hasName(annot, 'Subtype', 'Widget'));
  if (hadFields) await flattenForm(source);
  const made = new Map<PDFRef, PDFObject>();
  const [copy] = await copyPages(doc, source, [sourceIndex], undefined, made);
  exchangePages(doc, [old], doc.getPages().with(index, copy));

  for (const annotation of annotationsOf(copy).flatMap((entry) => resolveDict(doc, entry) ?? [])) {
    if (annotation.has(pdfName('P'))) annotation.set(pdfName('P'), old.ref);
    const destination = linkDestination(doc, annotation);
    if (destination instanceof PDFArray && destination.get(0) === copy.ref) destination.set(0, old.ref);
  }
  // The library remembers the reference that it first met a page under.
  const node = copy.node.clone();
  doc.context.assign(old.ref, node);
  const page = PDFPage.of(node, old.ref, doc);
  setPageList(doc, doc.getPages().with(index, page));
  if (labels) writePageLabels(doc, labels);
  doc.context.assign(copy.ref, PDFNull);
  copyTagsInto(doc, source, made.set(source.getPage(sourceIndex).ref, old.ref), [old.ref]);
  return { pagesInFile: source.getPageCount(), hadFields, lostLinks: addLinks(page) };
}
