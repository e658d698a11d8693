/**
 * A file may list one page several times. Its content can only have one set of tags, so each place gets a page of its own,
 * with the same drawings and fonts.
 */

import { PDFArray, PDFDict, type PDFDocument, PDFPage, type PDFRef } from '@cantoo/pdf-lib';
import { setPageList } from '../../pages/operations/page-order.ts';
import { deleteEntries, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { readPageLabels } from '../../pdf/outline/page-labels.ts';

/** Links need a tag for each place. A field stays the same one, or its form would lose track of it. */
function ownAnnotations({ doc: { context }, node, ref }: PDFPage): void {
  const annots = entryAt(node, 'Annots');
  if (!(annots instanceof PDFArray)) return;
  const own = annots.asArray().map((entry) => {
    const annotation = context.lookup(entry);
    if (!(annotation instanceof PDFDict) || !hasName(annotation, 'Subtype', 'Link')) return entry;
    const copy = annotation.clone(context);
    copy.set(pdfName('P'), ref);
    deleteEntries(copy, 'StructParent', 'NM');
    return context.register(copy);
  });
  node.set(pdfName('Annots'), context.obj(own));
}

export function partRepeatedPages(doc: PDFDocument): void {
  const pages = doc.getPages();
  const seen = new Set<PDFRef>();
  const own = pages.map((page) => {
    if (!seen.has(page.ref)) {
      seen.add(page.ref);
      return page;
    }
    const node = page.node.clone(doc.context);
    const copy = PDFPage.of(node, doc.context.register(node), doc);
    ownAnnotations(copy);
    return copy;
  });
  if (seen.size === pages.length) return;
  const labels = readPageLabels(doc)?.map((label, index) => [own[index].ref, label] as const);
  setPageList(doc, own, new Map(labels));
}
