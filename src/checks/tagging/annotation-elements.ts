/** The structure elements for the links, fields and comments of one page. */

import { PDFArray, PDFDict, type PDFPage, PDFRef } from '@cantoo/pdf-lib';
import { entryAt, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { textAt } from '../catalog-readers.ts';
import { annotationTag } from '../structure-tables.ts';
import { describeAnnotation } from './tag-loose-annotations.ts';
import type { TreeBuilder } from './tree-builder.ts';

/** A comment's own text is read anyway; a copy of it would stay behind when the comment is changed or deleted. */
const isReadAnyway = (annotation: PDFDict, tag: string) =>
  tag === 'Annot' && textAt(annotation, 'Contents') !== undefined;

/** Gives the number of links and fields. */
export function tagAnnotations(tree: TreeBuilder, page: PDFPage): number {
  const { context } = page.doc;
  const annots = entryAt(page.node, 'Annots');
  if (!(annots instanceof PDFArray)) return 0;
  let count = 0;
  for (const [index, entry] of annots.asArray().entries()) {
    const annotation = context.lookup(entry);
    // One that is listed twice has its element already.
    if (!(annotation instanceof PDFDict) || entryAt(annotation, 'StructParent')) continue;
    const tag = annotationTag(nameAt(annotation, 'Subtype'));
    if (!tag) continue;
    // An element can only point at an object of its own.
    const ref = entry instanceof PDFRef ? entry : context.register(annotation);
    annots.set(index, ref);
    const element = tree.addElement(tree.document, tag, context.obj({ Type: 'OBJR', Obj: ref, Pg: page.ref }), page);
    const description = isReadAnyway(annotation, tag) ? '' : describeAnnotation(annotation);
    if (description) element.dict.set(pdfName('Alt'), pdfText(description));
    annotation.set(pdfName('StructParent'), tree.addParent(element.ref));
    if (tag !== 'Annot') count++;
  }
  return count;
}
