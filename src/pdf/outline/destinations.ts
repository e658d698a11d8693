/** Where a link, a bookmark or an action leads within its document. */

import { PDFArray, type PDFDict, type PDFDocument, PDFName, PDFNumber, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { flattenNameTree, resolveDict, resolveObject, resolveText } from '../object-readers.ts';

export interface PageTarget {
  kind: 'page';
  /** Counts from 0. */
  page: number;
  /** In points of the page; undefined shows the whole page. */
  top?: number;
  /** How the page is shown, as stored, where that says more than the top edge: a detail, or how large. */
  view?: readonly (string | number | null)[];
}

/** Which element of a destination holds the top edge. */
const TOP_ELEMENT = new Map([
  ['XYZ', 3],
  ['FitH', 2],
  ['FitBH', 2],
]);

/** Undefined where `destinationOf` writes the same by itself. */
function readView(doc: PDFDocument, destination: PDFArray): PageTarget['view'] {
  const [, stored, ...numbers] = destination.asArray();
  const kind = resolveText(doc, stored);
  const places = numbers.map((stored) => {
    const number = resolveObject(doc, stored);
    return number instanceof PDFNumber ? number.asNumber() : null;
  });
  const isPlain = kind === 'XYZ' ? !places[0] && !places[2] : kind === 'Fit';
  return kind === undefined || isPlain ? undefined : [kind, ...places];
}

export function pageIndexByRef(doc: PDFDocument): Map<PDFObject, number> {
  return new Map(doc.getPages().map((page, index) => [page.ref, index]));
}

/** Null for a named destination and for one that leads to no page of the document. Loops hand in `pageIndices`. */
export function readDestinationTarget(
  doc: PDFDocument,
  destination: PDFObject | undefined,
  pageIndices = pageIndexByRef(doc),
): PageTarget | null {
  const array = resolveObject(doc, destination);
  const page = array instanceof PDFArray ? pageIndices.get(array.get(0)) : undefined;
  if (!(array instanceof PDFArray) || page === undefined) return null;
  const element = TOP_ELEMENT.get(resolveText(doc, array.get(1)) ?? '');
  const top = element === undefined ? undefined : resolveObject(doc, array.get(element));
  const view = readView(doc, array);
  return { kind: 'page', page, ...(top instanceof PDFNumber && { top: top.asNumber() }), ...(view && { view }) };
}

/** Undefined when the document has no such page. */
export function destinationOf(doc: PDFDocument, { page, top, view }: PageTarget): PDFArray | undefined {
  const ref = doc.getPages()[page]?.ref;
  if (ref && view) return doc.context.obj([ref, ...view]);
  return ref && doc.context.obj(top === undefined ? [ref, 'Fit'] : [ref, 'XYZ', null, top, null]);
}

/** The destination of a GoTo action, as stored. */
export function actionDestination(doc: PDFDocument, action: PDFObject | undefined): PDFObject | undefined {
  const dict = resolveDict(doc, action);
  return resolveText(doc, dict?.get(PDFName.of('S'))) === 'GoTo' ? dict?.get(PDFName.of('D')) : undefined;
}

/** Where a link leads, as stored; undefined for one that does something else. */
export function linkDestination(doc: PDFDocument, link: PDFDict): PDFObject | undefined {
  return link.get(PDFName.of('Dest')) ?? actionDestination(doc, link.get(PDFName.of('A')));
}

function namedDestinations(doc: PDFDocument): Map<string, PDFObject> {
  const older = resolveDict(doc, doc.catalog.get(PDFName.of('Dests')))?.entries() ?? [];
  return new Map([
    ...older.map(([name, value]) => [name.decodeText(), value] as const),
    ...flattenNameTree(doc, 'Dests').map(({ key, value }) => [key.decodeText(), value] as const),
  ]);
}

/** Any destination as an array that begins with the reference of a page; undefined when it leads nowhere. */
export type DestinationResolver = (destination: PDFObject | undefined) => PDFArray | undefined;

/** Reads the document's names once, when the first is asked for. */
export function destinationResolver(doc: PDFDocument): DestinationResolver {
  let names: Map<string, PDFObject> | undefined;
  return (destination) => {
    let found = resolveObject(doc, destination);
    const name = resolveText(doc, found);
    if (name !== undefined) {
      names ??= namedDestinations(doc);
      found = resolveObject(doc, names.get(name));
    }
    if (!(found instanceof PDFArray)) found = resolveObject(doc, resolveDict(doc, found)?.get(PDFName.of('D')));
    if (!(found instanceof PDFArray)) return undefined;
    const [first, ...view] = found.asArray();
    if (first instanceof PDFRef) return found;
    // Meant for links into other files, but some programs write a page index here too.
    const page = first instanceof PDFNumber ? doc.getPages()[first.asNumber()] : undefined;
    return page && doc.context.obj([page.ref, ...view]);
  };
}
