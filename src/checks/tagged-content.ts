/** Which marks in a document's content lead to a tag. An id that no list names counts for nothing, to any reader. */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject } from '@cantoo/pdf-lib';
import type { ContentOp } from '../pdf/content/content-ops.ts';
import { flattenNumberTree } from '../pdf/object-readers.ts';
import { dictAt, numberAt } from '../pdf/objects/dict-entries.ts';
import { contentIdOf } from './marked-content.ts';

/** Gives the element of the content that an operation opens. */
export type ElementFinder = (op: ContentOp) => PDFDict | undefined;

/** For the content of a page or form, with the resources that its names refer to. */
export function elementFinders(doc: PDFDocument): (holder: PDFDict, resources: PDFDict | undefined) => ElementFinder {
  const lists: ReadonlyMap<number, PDFObject> = flattenNumberTree(
    doc,
    dictAt(dictAt(doc.catalog, 'StructTreeRoot'), 'ParentTree'),
  );
  return (holder, resources) => {
    const list = doc.context.lookup(lists.get(numberAt(holder, 'StructParents') ?? Number.NaN));
    const named = dictAt(resources, 'Properties');
    return (op) => {
      const id = list instanceof PDFArray ? contentIdOf(op, named) : -1;
      const element = id >= 0 && list instanceof PDFArray && id < list.size() ? list.lookup(id) : undefined;
      // One without a parent hangs in no tree.
      return element instanceof PDFDict && dictAt(element, 'P') ? element : undefined;
    };
  };
}
