/** Removes what nothing refers to any more, so that deleted content really leaves the file. */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject, PDFRef, PDFStream } from '@cantoo/pdf-lib';

/** Deletes every object that can't be reached from the trailer and gives the number deleted. */
export function pruneUnreachableObjects(doc: PDFDocument): number {
  const { context } = doc;
  const { Root, Info, Encrypt } = context.trailerInfo;
  const reached = new Set<PDFRef>();
  const open: PDFObject[] = [];
  const visit = (object: PDFObject | undefined) => {
    if (object instanceof PDFRef) {
      if (reached.has(object)) return;
      reached.add(object);
      const target = context.lookup(object);
      if (target) open.push(target);
    } else if (object instanceof PDFDict || object instanceof PDFArray || object instanceof PDFStream) {
      open.push(object);
    }
  };
  visit(Root);
  visit(Info);
  visit(Encrypt);
  for (let object = open.pop(); object; object = open.pop()) {
    if (object instanceof PDFRef) visit(object);
    else if (object instanceof PDFStream) open.push(object.dict);
    else if (object instanceof PDFDict) for (const [, value] of object.entries()) visit(value);
    else if (object instanceof PDFArray) for (let index = 0; index < object.size(); index++) visit(object.get(index));
  }
  let deleted = 0;
  for (const [ref] of context.enumerateIndirectObjects()) {
    if (!reached.has(ref) && context.delete(ref)) deleted++;
  }
  return deleted;
}
