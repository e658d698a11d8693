/** Puts links, fields and comments that a tagged document's tags don't know, or know wrongly, in their place. */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { ANNOTATION_TYPE_LABELS } from '../../annotations/comments/comment-item.ts';
import { tagAnnotation } from '../../editing/media/media-structure.ts';
import { inherited } from '../../forms/fields/form-fields.ts';
import { resolveDict, resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, hasName, nameAt, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';
import { describeLink } from '../accessibility/links-and-fields.ts';
import { walkStructTree } from '../accessibility/struct-tree.ts';
import { textAt } from '../catalog-readers.ts';
import { annotationTag } from '../structure-tables.ts';

const LABELS = new Map<string | undefined, string>(Object.entries(ANNOTATION_TYPE_LABELS));

/** What assistive tools say of it; widgets may leave that to their field. Empty for a field that nobody has named. */
export function describeAnnotation(annotation: PDFDict): string {
  const own = textAt(annotation, 'TU') ?? textAt(annotation, 'Contents');
  if (own) return own;
  if (hasName(annotation, 'Subtype', 'Link')) return describeLink(annotation);
  const ofField = decodePdfText(inherited(annotation, 'TU')).trim();
  // A widget returns here even with an empty text, so an unnamed field gets no invented label;
  // callers test for that.
  if (ofField || hasName(annotation, 'Subtype', 'Widget')) return ofField;
  return LABELS.get(nameAt(annotation, 'Subtype')) ?? 'Anmerkung';
}

/** Replaces the mention of `annotation` among the element's contents. */
function moveInto(
  doc: PDFDocument,
  element: PDFRef,
  dict: PDFDict,
  annotation: PDFRef,
  tag: string,
): PDFRef | undefined {
  const kids = dict.get(pdfName('K'));
  // Brings the contents into one list, whether they are an array, a single entry or absent.
  const items = doc.context.lookup(kids) instanceof PDFArray ? resolveItems(doc, kids) : kids ? [kids] : [];
  const isMention = (item: PDFObject) => resolveDict(doc, item)?.get(pdfName('Obj')) === annotation;
  const mention = items.find(isMention);
  if (!mention) return undefined;
  // The mention may name its page itself; otherwise that of the element holds.
  const Pg = resolveDict(doc, mention)?.get(pdfName('Pg')) ?? dict.get(pdfName('Pg'));
  const own = doc.context.obj({ Type: 'StructElem', S: tag, P: element, K: mention });
  if (Pg) own.set(pdfName('Pg'), Pg);
  const ref = doc.context.register(own);
  // The new element takes the exact place of the mention, so the reading order stays: [3, mention,
  // 4] becomes [3, element, 4].
  dict.set(pdfName('K'), doc.context.obj(items.map((item) => (isMention(item) ? ref : item))));
  return ref;
}

/** Gives another element the number under which an annotation finds its own. */
function renumber(doc: PDFDocument, tree: PDFDict | undefined, key: number, element: PDFRef, depth = 0): void {
  const numbers = entryAt(tree, 'Nums');
  if (numbers instanceof PDFArray) {
    // Nums alternates numbers and values, so only even places are compared. In [0 a 7 b], key 7 is
    // found at 2 and its element replaced at 3. The entries are PDF objects, hence the comparison
    // as text.
    const index = numbers.asArray().findIndex((_, at) => at % 2 === 0 && `${numbers.lookup(at)}` === `${key}`);
    if (index >= 0) numbers.set(index + 1, element);
  }
  if (depth < MAX_DEPTH)
    for (const kid of resolveItems(doc, tree?.get(pdfName('Kids'))))
      renumber(doc, resolveDict(doc, kid), key, element, depth + 1);
}

/**
 * Ends the descent in a number tree whose kids lead back to itself.
 */
const MAX_DEPTH = 20;

/** Does nothing in a document without tags. */
export function tagLooseAnnotations(doc: PDFDocument): void {
  const { root, elems } = walkStructTree(doc);
  // From an annotation's reference to the element that mentions it. Where several do, the last one
  // in the walk counts.
  const byMention = new Map<PDFObject, (typeof elems)[number]>();
  for (const node of elems)
    for (const kid of [node.dict.get(pdfName('K')), ...resolveItems(doc, node.dict.get(pdfName('K')))]) {
      const mentioned = resolveDict(doc, kid)?.get(pdfName('Obj'));
      if (mentioned) byMention.set(mentioned, node);
    }
  for (const [pageIndex, page] of doc.getPages().entries()) {
    const annots = entryAt(page.node, 'Annots');
    // The tabulator key must follow the tags.
    if (root && resolveItems(doc, annots).length > 0) page.node.set(pdfName('Tabs'), pdfName('S'));
    for (const [index, entry] of resolveItems(doc, annots).entries()) {
      const annotation = doc.context.lookup(entry);
      const tag = annotation instanceof PDFDict ? annotationTag(nameAt(annotation, 'Subtype')) : undefined;
      if (!tag || !(annotation instanceof PDFDict)) continue;
      // An element can only point at an object of its own.
      const ref = entry instanceof PDFRef ? entry : doc.context.register(annotation);
      // An annotation written straight into the array becomes an object of its own, and the array
      // has to point at it, or the tag would lead to an object that the page doesn't show.
      if (ref !== entry && annots instanceof PDFArray) annots.set(index, ref);
      const description = describeAnnotation(annotation);
      if (tag === 'Link' && !textAt(annotation, 'Contents')) annotation.set(pdfName('Contents'), pdfText(description));
      const holder = byMention.get(ref);
      const key = numberAt(annotation, 'StructParent');
      // A proper tie runs both ways: an element mentions the annotation, and its number leads
      // back. If either is absent, it gets a new tag; one under a wrong type is moved into a new
      // element below the old; a right one at most gains a description.
      if (!holder || key === undefined) tagAnnotation(doc, pageIndex, ref, description, tag);
      else if (holder.type !== tag && holder.ref) {
        const element = moveInto(doc, holder.ref, holder.dict, ref, tag);
        if (!element) continue;
        // The annotation keeps its number; only the element behind that number changes, so other
        // entries of the tree aren't touched.
        renumber(doc, dictAt(root, 'ParentTree'), key, element);
        if (description) resolveDict(doc, element)?.set(pdfName('Alt'), pdfText(description));
      } else if (
        description &&
        !textAt(annotation, 'Contents') &&
        !textAt(annotation, 'TU') &&
        !textAt(holder.dict, 'Alt')
      )
        holder.dict.set(pdfName('Alt'), pdfText(description));
    }
  }
}
