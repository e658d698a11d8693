/**
 * Copies pages and nothing of the other pages. The library's own copying follows links, fields and shared resources
 * into the rest of the document. Bookmarks and the form's list of fields are left to the caller.
 */

import {
  PDFDict,
  type PDFDocument,
  PDFName,
  PDFNull,
  type PDFObject,
  PDFPage,
  PDFPageLeaf,
  type PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib';
import { dropListedFiles } from '../attachments/embedded-files.ts';
import { resolveDict, resolveItems, resolveText } from '../object-readers.ts';
import { pdfName } from '../objects/dict-entries.ts';
import { endSignature } from '../objects/end-signature.ts';
import { type DestinationResolver, destinationResolver, linkDestination } from '../outline/destinations.ts';
import { copyLayers } from './copy-layers.ts';
import { type CopyRules, objectCopier } from './object-copier.ts';
import { contentStreams, usedResources } from './used-resources.ts';

const { Annots, Contents, Parent, Resources, Type } = PDFName;
const [KIDS, OPT, SUBTYPE, DEST, V] = ['Kids', 'Opt', 'Subtype', 'Dest', 'V'].map(pdfName);

/** What belongs to the document as a whole, and through which everything else could be reached. */
const DOCUMENT_TYPES = new Set(
  ['Catalog', 'Pages', 'Page', 'StructTreeRoot', 'StructElem', 'Outlines', 'Thread', 'Bead', 'DPart'].map(pdfName),
);

/** Places in the source's tag tree; in another place they would point at something foreign. */
const PLACE_KEYS = new Set(['StructParent', 'StructParents', 'SD'].map(pdfName));
const PAGE_PLACE_KEYS = ['Parent', 'B', 'DPart', 'SeparationInfo'].map(pdfName);

const isAnnotationOrField = (dict: PDFDict) =>
  (dict.has(SUBTYPE) && dict.has(pdfName('Rect'))) ||
  dict.has(pdfName('FT')) ||
  (dict.has(pdfName('T')) && (dict.has(KIDS) || dict.has(Parent)));

/** Within one document these are never changed in place, so the copy uses the same ones. */
const isSharable = (dict: PDFDict) =>
  dict.get(SUBTYPE) === pdfName('Image') || ['Font', 'OCG'].some((type) => dict.get(Type) === pdfName(type));

/** The annotations of the pages and the fields above them. */
function annotationsAndFields(doc: PDFDocument, pages: readonly PDFPage[]): Set<PDFObject | undefined> {
  const own = new Set<PDFObject | undefined>();
  for (const page of pages) {
    for (const annotation of resolveItems(doc, page.node.get(Annots))) {
      let dict = resolveDict(doc, annotation);
      const isWidget = dict?.get(SUBTYPE) === pdfName('Widget');
      while (dict && !own.has(dict)) {
        own.add(dict);
        dict = isWidget ? resolveDict(doc, dict.get(Parent)) : undefined;
      }
    }
  }
  return own;
}

/** The field with only the kids that pass; the export values of a group of buttons stand in the kids' order. */
export function keepFieldKids(doc: PDFDocument, field: PDFDict, keep: (kid: PDFObject) => boolean): void {
  const kids = resolveItems(doc, field.get(KIDS));
  const kept = kids.map(keep);
  if (kept.every(Boolean)) return;
  field.set(KIDS, doc.context.obj(kids.filter((_, index) => kept[index])));
  const values = resolveItems(doc, field.get(OPT));
  if (resolveText(doc, field.get(pdfName('FT'))) === 'Btn' && values.length === kids.length) {
    field.set(OPT, doc.context.obj(values.filter((_, index) => kept[index])));
  }
}

function copyDistinctPages(
  source: PDFDocument,
  target: PDFDocument,
  pages: readonly PDFPage[],
  resolveDestination: DestinationResolver,
  made: Map<PDFRef, PDFObject>,
): PDFPage[] {
  const inPlace = source === target;
  const leavesPagesBehind = !inPlace && pages.length < source.getPageCount();
  const chosen = new Set<PDFObject>(pages.map((page) => page.ref));
  const own = annotationsAndFields(source, pages);

  const isSignature = (value: PDFObject | undefined) => !!resolveDict(source, value)?.has(pdfName('ByteRange'));

  /** The destination spelled out, as the target doesn't know the source's names; undefined when it stays behind. */
  const followedDestination = (destination: PDFObject | undefined) => {
    const array = resolveDestination(destination);
    return array && (inPlace || chosen.has(array.get(0))) ? array : undefined;
  };
  const leadsNowhere = (annotation: PDFObject) => {
    const link = resolveDict(source, annotation);
    if (link?.get(SUBTYPE) !== pdfName('Link')) return !link;
    const destination = linkDestination(source, link);
    return !!destination && !followedDestination(destination);
  };
  const withUsedResources = (dict: PDFDict, streams: PDFObject[]) => {
    const resources = leavesPagesBehind && resolveDict(source, dict.get(Resources));
    const used = resources && usedResources(source, resources, streams);
    if (used && used !== resources) dict.set(Resources, used);
  };

  const rules: CopyRules = {
    standIn(ref, object) {
      const dict = object instanceof PDFStream ? object.dict : object;
      if (!(dict instanceof PDFDict) || own.has(dict)) return undefined;
      const foreign = DOCUMENT_TYPES.has(dict.get(Type) as PDFName) || (dict === object && isAnnotationOrField(dict));
      if (inPlace) return foreign || isSharable(dict) ? ref : undefined;
      return foreign ? PDFNull : undefined;
    },
    entriesOf(original, owner) {
      let dict = original;
      const change = () => (dict = dict === original ? original.clone() : dict);
      if (owner instanceof PDFStream && dict.has(Resources)) withUsedResources(change(), [owner]);
      const letters = dict.has(Resources) && resolveDict(source, dict.get(pdfName('CharProcs')));
      if (letters) withUsedResources(change(), letters.values());
      if (own.has(original)) keepFieldKids(source, change(), (kid) => own.has(resolveDict(source, kid)));
      const key = dict.get(pdfName('S')) === pdfName('GoTo') ? pdfName('D') : own.has(original) && DEST;
      if (key && dict.has(key)) change().set(key, followedDestination(dict.get(key)) ?? source.context.obj([]));
      if (isSignature(dict.get(V))) endSignature(change());
      return dict.entries().filter(([entry]) => !PLACE_KEYS.has(entry));
    },
  };
  const copier = objectCopier(source, target, rules);
  const refs = pages.map(() => target.context.nextRef());
  for (const [index, page] of pages.entries()) copier.copies.set(page.ref, refs[index]);

  const copies = pages.map((page, index) => {
    const { node } = page;
    const dict = PDFDict.fromMapWithContext(new Map(node.entries()), source.context);
    for (const key of PDFPageLeaf.InheritableEntries) {
      const value = node.getInheritableAttribute(pdfName(key));
      if (value) dict.set(pdfName(key), value);
    }
    for (const key of PAGE_PLACE_KEYS) dict.delete(key);
    if (!inPlace) dropListedFiles(source, dict);
    // Lists of its own: the library changes them in place, and pages may share theirs.
    const streams = contentStreams(page);
    if (dict.has(Contents)) dict.set(Contents, streams.length === 1 ? streams[0] : source.context.obj(streams));
    const annotations = resolveItems(source, dict.get(Annots)).filter((annotation) => !leadsNowhere(annotation));
    if (annotations.length > 0) dict.set(Annots, source.context.obj(annotations));
    else dict.delete(Annots);
    withUsedResources(dict, streams);

    const leaf = PDFPageLeaf.fromMapWithContext(new Map((copier.copy(dict) as PDFDict).entries()), target.context);
    // What the source leaves open, the copy must not inherit from its new parent.
    if (!leaf.has(Resources)) leaf.set(Resources, target.context.obj({}));
    if (!leaf.has(PDFName.MediaBox)) leaf.set(PDFName.MediaBox, target.context.obj([0, 0, 612, 792]));
    target.context.assign(refs[index], leaf);
    return PDFPage.of(leaf, refs[index], target);
  });
  if (!inPlace) copyLayers(source, target, copier);
  for (const [ref, copy] of copier.copies) if (!made.has(ref)) made.set(ref, copy);
  return copies;
}

/**
 * The copies belong to `target` but are not yet inserted. Links among them lead to the copies; links to other pages are
 * dropped, or stay as they are when `source` is `target`. Who copies from one source many times hands in its resolver.
 * `made` takes up what each object of the source has become.
 */
export async function copyPages(
  target: PDFDocument,
  source: PDFDocument,
  pageIndices: readonly number[],
  resolveDestination = destinationResolver(source),
  made = new Map<PDFRef, PDFObject>(),
): Promise<PDFPage[]> {
  await source.flush();
  const runs: Map<PDFRef, PDFPage>[] = [new Map()];
  for (const index of pageIndices) {
    const page = source.getPages()[index];
    if (!page) throw new Error(`Das Dokument hat keine Seite ${index + 1}.`);
    // A page that is asked for twice needs annotations of its own each time.
    if (runs.at(-1)!.has(page.ref)) runs.push(new Map());
    runs.at(-1)!.set(page.ref, page);
  }
  return runs.flatMap((run) => copyDistinctPages(source, target, [...run.values()], resolveDestination, made));
}
