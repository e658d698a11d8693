/** Writes the structure collected while laying out into the document, for screen readers and exports. */

import { PDFDict, type PDFDocument, PDFName, type PDFObject, type PDFRef } from '@cantoo/pdf-lib';
import { savePdf } from '../../pdf/document.ts';
import { breathe } from '../../pdf/pause.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { rounded } from '../../pdf/typesetting/page-ink.ts';
import type { FlowLayout, StructNode } from './flow-layout.ts';

function attributes(doc: PDFDocument, attrs: NonNullable<StructNode['attrs']>): PDFObject {
  return doc.context.obj(
    Object.fromEntries(
      Object.entries(attrs).map(([key, value]) => [key, Array.isArray(value) ? value.map(rounded) : value]),
    ),
  );
}

/** Gives the saved document. */
export async function writeStructureTree(doc: PDFDocument, layout: FlowLayout, root: StructNode): Promise<Uint8Array> {
  const { context } = doc;
  const pages = doc.getPages();
  const rootRef = context.nextRef();
  const refs = new Map<StructNode, PDFRef>();

  const write = async (node: StructNode, parent: PDFRef): Promise<PDFRef> => {
    const ref = context.nextRef();
    refs.set(node, ref);
    const kids: PDFObject[] = [];
    let firstPage: number | undefined;
    for (const kid of node.kids) {
      if ('role' in kid) kids.push(await write(kid, ref));
      else if ('mcid' in kid) {
        firstPage ??= kid.page;
        kids.push(context.obj({ Type: 'MCR', Pg: pages[kid.page].ref, MCID: kid.mcid }));
      } else kids.push(context.obj({ Type: 'OBJR', Pg: pages[kid.page].ref, Obj: kid.annot }));
    }
    const element = context.obj({ Type: 'StructElem', S: node.role, P: parent, K: kids });
    if (firstPage !== undefined) element.set(PDFName.of('Pg'), pages[firstPage].ref);
    if (node.alt !== undefined) element.set(PDFName.of('Alt'), pdfText(node.alt));
    if (node.actual !== undefined) element.set(PDFName.of('ActualText'), pdfText(node.actual));
    if (node.attrs) element.set(PDFName.of('A'), attributes(doc, node.attrs));
    context.assign(ref, element);
    await breathe();
    return ref;
  };

  const documentRef = await write(root, rootRef);
  const entries: PDFObject[] = [];
  for (const [index, page] of pages.entries()) {
    page.node.set(PDFName.of('StructParents'), context.obj(index));
    page.node.set(PDFName.of('Tabs'), PDFName.of('S'));
    entries.push(context.obj(index), context.obj(layout.owners[index].map((owner) => refs.get(owner)!)));
  }
  for (const [index, { ref, owner }] of layout.annots.entries()) {
    const key = pages.length + index;
    context.lookup(ref, PDFDict).set(PDFName.of('StructParent'), context.obj(key));
    entries.push(context.obj(key), refs.get(owner)!);
  }
  context.assign(
    rootRef,
    context.obj({
      Type: 'StructTreeRoot',
      K: [documentRef],
      ParentTree: { Nums: entries },
      ParentTreeNextKey: pages.length + layout.annots.length,
    }),
  );
  doc.catalog.set(PDFName.of('StructTreeRoot'), rootRef);
  doc.catalog.set(PDFName.of('MarkInfo'), context.obj({ Marked: true }));
  return savePdf(doc);
}
