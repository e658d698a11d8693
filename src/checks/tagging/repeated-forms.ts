/**
 * The content of a tagged form belongs to its tags once. Where the form is drawn again, say as the outline or the shade
 * of a text, a copy without marks stands there, which nobody reads a second time. Only a form with a place in the list of
 * tags has any.
 */

import { type PDFDict, type PDFDocument, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { indexOfText } from '../../formats/bytes.ts';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { type ContentEdit, readPageContent, spliceContent, writePageContent } from '../../pdf/content/page-content.ts';
import { deleteEntries, dictAt, dictOf, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import {
  pageResources,
  rewriteForms,
  tryDecodeStream,
  tryReadPage,
  uniqueResourceName,
} from '../../pdf/resources/stream-content.ts';
import { sequenceWatcher } from '../marked-content.ts';
import { drawnName } from './content-spans.ts';
import { contentIdRemovals } from './old-marks.ts';

function isTaggedForm(doc: PDFDocument, ref: PDFRef): boolean {
  const form = dictOf(doc.context.lookup(ref));
  return hasName(form, 'Subtype', 'Form') && entryAt(form, 'StructParents') !== undefined;
}

/** Without its marks. Undefined for a form that has none. */
function plainContent(doc: PDFDocument, ref: PDFRef): Uint8Array | undefined {
  const form = doc.context.lookup(ref);
  if (!(form instanceof PDFStream) || !hasName(form.dict, 'Subtype', 'Form')) return undefined;
  const content = tryDecodeStream(doc, form) ?? new Uint8Array();
  const removals = indexOfText(content, 'MCID') < 0 ? [] : contentIdRemovals(parseContentOps(content));
  // An entry in the list of tags is reason enough for a copy, even with nothing to cut: the
  // content then comes back as it was, and `plainCopy` drops the entry.
  return entryAt(form.dict, 'StructParents') || removals.length > 0 ? spliceContent(content, removals) : undefined;
}

function plainCopy(doc: PDFDocument, ref: PDFRef): PDFRef | undefined {
  const content = plainContent(doc, ref);
  const form = doc.context.lookup(ref);
  if (!content || !(form instanceof PDFStream)) return undefined;
  const copy = doc.context.flateStream(content);
  // Keys that the new stream has already win, so its own Filter isn't replaced by that of the old
  // encoding.
  for (const [key, value] of form.dict.entries()) if (!copy.dict.has(key)) copy.dict.set(key, value);
  // DecodeParms describes the old encoding and would spoil the decoding of the new one. The other
  // two would tie the copy to the tags of the first form.
  deleteEntries(copy.dict, 'DecodeParms', 'StructParent', 'StructParents');
  return doc.context.register(copy);
}

interface DrawnAgain {
  op: ContentOp;
  ref: PDFRef;
  isInside: boolean;
}

/** `drawn` holds the forms that stand already, and takes up those of this content. */
function formsDrawnAgain(content: Uint8Array, forms: PDFDict | undefined, drawn: Set<PDFRef>): DrawnAgain[] {
  if (!forms || indexOfText(content, 'Do') < 0) return [];
  // Any marked sequence counts here, artifacts too. The watcher follows the sequences as they open
  // and close, so it has to see the operations before the `continue` below skips those that draw
  // no form.
  const isMarked = sequenceWatcher(() => true);
  const again: DrawnAgain[] = [];
  for (const op of parseContentOps(content)) {
    const isInside = isMarked(op);
    const ref = forms.get(pdfName(drawnName(op)));
    if (!(ref instanceof PDFRef)) continue;
    // Asked before the form is added, so its first drawing stays out of the result. A form drawn
    // three times in one content is returned twice.
    if (drawn.has(ref)) again.push({ op, ref, isInside });
    drawn.add(ref);
  }
  return again;
}

/** Whether `unmarkRepeatedForms` has anything to do. */
export function hasRepeatedForms(doc: PDFDocument): boolean {
  const drawn = new Set<PDFRef>();
  let found = false;
  const look = (content: Uint8Array, resources: PDFDict | undefined) => {
    found ||= formsDrawnAgain(content, dictAt(resources, 'XObject'), drawn).some(({ ref }) => isTaggedForm(doc, ref));
    return undefined;
  };
  for (const page of doc.getPages()) look(tryReadPage(page) ?? new Uint8Array(), pageResources(page));
  rewriteForms(doc, look);
  return found;
}

export async function unmarkRepeatedForms(doc: PDFDocument): Promise<void> {
  const drawn = new Set<PDFRef>();
  // Holds undefined for a form that needs no copy, which is why `has` is asked and not `get`: such
  // a form isn't decoded again at its next drawing.
  const copies = new Map<PDFRef, PDFRef | undefined>();

  const rewrite = (content: Uint8Array, resources: PDFDict | undefined): Uint8Array | undefined => {
    const forms = dictAt(resources, 'XObject');
    const edits: ContentEdit[] = [];
    for (const { op, ref, isInside } of formsDrawnAgain(content, forms, drawn)) {
      if (!copies.has(ref)) copies.set(ref, plainCopy(doc, ref));
      const copy = copies.get(ref);
      if (!copy) continue;
      // Repeats share one copy, but each edit brings a name of its own. It is entered at once, so
      // that the next search for a free name sees it.
      const name = uniqueResourceName(forms!, 'Again');
      forms!.set(pdfName(name), copy);
      // Outside of marks the copy would count as untagged content, so it becomes an artifact;
      // within a sequence, it belongs to that one already.
      edits.push({ start: op.start, end: op.end, text: isInside ? `/${name} Do` : `/Artifact BMC /${name} Do EMC` });
    }
    return edits.length > 0 ? spliceContent(content, edits) : undefined;
  };

  // Pages go first and share `drawn` with the forms below, so a form that a page draws keeps its
  // tags there, and a drawing of it inside another form gets the copy.
  for (const page of doc.getPages()) {
    await breathe();
    const changed = rewrite(readPageContent(doc, page), pageResources(page));
    if (changed) writePageContent(doc, page, changed);
  }
  rewriteForms(doc, rewrite);
}
