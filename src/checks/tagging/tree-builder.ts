/** A structure tree in the making, with the way back from content to its elements. */

import {
  type PDFArray,
  type PDFDict,
  type PDFDocument,
  PDFNumber,
  type PDFObject,
  type PDFPage,
  type PDFRef,
} from '@cantoo/pdf-lib';
import { pdfName } from '../../pdf/objects/dict-entries.ts';

/** An element that holds further elements. */
export interface Group {
  ref: PDFRef;
  kids: PDFArray;
}

export class TreeBuilder {
  /** The one element below the root. */
  readonly document: Group;
  private readonly root: Group;
  private readonly parents: PDFObject[] = [];

  constructor(private readonly doc: PDFDocument) {
    this.root = { ref: doc.context.nextRef(), kids: doc.context.obj([]) };
    this.document = this.addGroup(this.root, 'Document');
  }

  addGroup(parent: Group, type: string): Group {
    const kids = this.doc.context.obj([]);
    return { ref: this.addElement(parent, type, kids).ref, kids };
  }

  addElement(parent: Group, type: string, content: PDFObject, page?: PDFPage): { ref: PDFRef; dict: PDFDict } {
    const { context } = this.doc;
    const dict = context.obj({ Type: 'StructElem', S: type, P: parent.ref, ...(page && { Pg: page.ref }), K: content });
    const ref = context.register(dict);
    parent.kids.push(ref);
    return { ref, dict };
  }

  /** Gives the number under which a page finds its elements, or an annotation its one. */
  addParent(value: PDFObject): PDFNumber {
    return PDFNumber.of(this.parents.push(value) - 1);
  }

  finish(): void {
    const { context, catalog } = this.doc;
    const root = context.obj({
      Type: 'StructTreeRoot',
      K: this.root.kids,
      ParentTree: { Nums: this.parents.flatMap((value, key) => [key, value]) },
      ParentTreeNextKey: this.parents.length,
    });
    context.assign(this.root.ref, root);
    catalog.set(pdfName('StructTreeRoot'), this.root.ref);
    catalog.set(pdfName('MarkInfo'), context.obj({ Marked: true }));
  }
}
