/** Removes what nothing refers to any more, so that deleted content really leaves the file. */

import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFInvalidObject,
  type PDFObject,
  PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../formats/bytes.ts';
import { indirectObjects } from './library/private-members.ts';

/** An object that the library couldn't read is kept as it is, and so is everything it names. */
function refsInText(object: PDFInvalidObject): PDFRef[] {
  const bytes = new Uint8Array(object.sizeInBytes());
  object.copyBytesInto(bytes, 0);
  return Array.from(decodeLatin1(bytes).matchAll(/(?<!\d)(\d+)\s+(\d+)\s+R\b/g), ([, number, generation]) =>
    PDFRef.of(Number(number), Number(generation)),
  );
}

/** The references of everything that can be reached from the trailer. */
export function reachableRefs(doc: PDFDocument): Set<PDFRef> {
  const { context } = doc;
  const { Root, Info, Encrypt } = context.trailerInfo;
  const reached = new Set<PDFRef>();
  const open: PDFObject[] = [];
  const visit = (value: PDFObject | undefined) => {
    if (value instanceof PDFRef) {
      if (reached.has(value)) return;
      reached.add(value);
      const target = context.lookup(value);
      if (target instanceof PDFRef) visit(target);
      else if (target) open.push(target);
    } else if (value instanceof PDFDict || value instanceof PDFArray || value instanceof PDFStream) open.push(value);
  };
  visit(Root);
  visit(Info);
  visit(Encrypt);
  for (let object = open.pop(); object; object = open.pop()) {
    if (object instanceof PDFStream) open.push(object.dict);
    else if (object instanceof PDFDict) for (const value of object.values()) visit(value);
    else if (object instanceof PDFArray) for (let index = 0; index < object.size(); index++) visit(object.get(index));
    else if (object instanceof PDFInvalidObject) for (const ref of refsInText(object)) visit(ref);
  }
  return reached;
}

/** Deletes every object that can't be reached and gives the number deleted. */
export function pruneUnreachableObjects(doc: PDFDocument): number {
  const reached = reachableRefs(doc);
  let deleted = 0;
  for (const ref of indirectObjects(doc).keys()) {
    if (!reached.has(ref) && doc.context.delete(ref)) deleted++;
  }
  return deleted;
}
