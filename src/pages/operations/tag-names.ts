/**
 * The names that tags have. Notes need one of their own, and the cells of a table say by them which headings they have,
 * so a copy whose name is taken gets a new one, and its table follows.
 */

import { PDFArray, type PDFDict, type PDFDocument, type PDFObject, type PDFRef, PDFString } from '@cantoo/pdf-lib';
import { walkStructTree } from '../../checks/accessibility/struct-tree.ts';
import { readNameTree } from '../../pdf/object-readers.ts';
import { dictAt, dictOf, entryAt, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';

const [ID, HEADERS] = ['ID', 'Headers'].map(pdfName);

/** `root` is the tree that the document has before anything is copied into it. */
export function tagNames(target: PDFDocument, root: PDFDict | undefined) {
  const listed = new Map<string, [name: PDFObject, tag: PDFObject]>(
    readNameTree(target, dictAt(root, 'IDTree')).map(({ key, value }) => [`${key}`, [key, value]]),
  );
  const taken = new Set(listed.keys());
  // Not every program lists them.
  if (root) for (const { dict } of walkStructTree(target).elems) if (dict.has(ID)) taken.add(`${dict.get(ID)}`);
  let count = 0;

  function freeName(): PDFObject {
    let name: PDFObject;
    do name = PDFString.of(`tag${++count}`);
    while (taken.has(`${name}`));
    return name;
  }

  return {
    /** For the copies of one document. Call `take` for each of them, and `follow` in the end. */
    ofCopies() {
      const renamed = new Map<string, PDFObject>();
      const copies: PDFDict[] = [];
      return {
        take(copy: PDFDict, ref: PDFRef): void {
          copies.push(copy);
          const old = copy.get(ID);
          if (!old) return;
          const name = taken.has(`${old}`) ? freeName() : old;
          copy.set(ID, name);
          taken.add(`${name}`);
          listed.set(`${name}`, [name, ref]);
          if (name !== old) renamed.set(`${old}`, name);
        },
        follow(): void {
          if (renamed.size === 0) return;
          const attributes = copies.flatMap((copy) => {
            const entry = entryAt(copy, 'A');
            return (entry instanceof PDFArray ? itemsOf(entry) : [entry]).map(dictOf);
          });
          for (const dict of new Set(attributes)) {
            const headers = entryAt(dict, 'Headers');
            if (!dict || !(headers instanceof PDFArray)) continue;
            dict.set(HEADERS, target.context.obj(headers.asArray().map((name) => renamed.get(`${name}`) ?? name)));
          }
        },
      };
    },

    /** What the tree's list of names holds, sorted as readers search it. */
    list(): PDFObject[] {
      return [...listed.keys()].sort().flatMap((name) => listed.get(name)!);
    },
  };
}
