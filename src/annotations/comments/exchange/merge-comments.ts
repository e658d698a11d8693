/** Copies the comments of another copy of a document, page by page, leaving out those that are already there. */

import { type PDFDict, type PDFDocument, PDFNull, type PDFRef } from '@cantoo/pdf-lib';
import { objectCopier } from '../../../pdf/copying/object-copier.ts';
import { deleteEntries, dictAt, dictOf, nameAt } from '../../../pdf/objects/dict-entries.ts';
import { breathe } from '../../../pdf/pause.ts';
import { setEntries, textOf } from '../../appearances/annotation-entries.ts';
import { appendAnnotation } from '../../builders/annotation-fields.ts';
import { namedAnnotations } from './annotation-names.ts';
import { type CommentImportResult, importResultOf } from './import-result.ts';

export async function mergeCommentsFromPdf(doc: PDFDocument, source: PDFDocument): Promise<CommentImportResult> {
  // One copier, so that shared fonts come once. An action may lead to a page, and through it to the whole file.
  const copier = objectCopier(source, doc, {
    standIn: (_, object) =>
      ['Page', 'Pages', 'Catalog'].includes(nameAt(dictOf(object), 'Type') ?? '') ? PDFNull : undefined,
  });
  const authors: string[] = [];

  for (let pageIndex = 0; pageIndex < Math.min(doc.getPageCount(), source.getPageCount()); pageIndex++) {
    await breathe();
    const present = new Map(namedAnnotations(doc, pageIndex).map(({ identity, ref }) => [identity, ref]));
    const counterparts = new Map<PDFDict | undefined, PDFRef | undefined>();
    const copies = new Map<PDFDict, PDFDict>();
    for (const { dict, identity } of namedAnnotations(source, pageIndex)) {
      if (!present.has(identity)) {
        const alone = dict.clone();
        deleteEntries(alone, 'P', 'Popup', 'IRT', 'StructParent', 'Parent');
        const copy = copier.copy(alone) as PDFDict;
        present.set(identity, appendAnnotation(doc, pageIndex, copy));
        copies.set(dict, copy);
        authors.push(textOf(dict, 'T'));
      }
      counterparts.set(dict, present.get(identity));
    }
    for (const [original, copy] of copies) setEntries(copy, { IRT: counterparts.get(dictAt(original, 'IRT')) });
  }
  return importResultOf(authors);
}
