/** Removes what nothing refers to any more, so that deleted content really leaves the file. */

import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFInvalidObject,
  PDFName,
  type PDFObject,
  PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../formats/bytes.ts';
import { indirectObjects } from './library/private-members.ts';
import { breathe } from './pause.ts';

/** An object that the library couldn't read is kept as it is, and so is everything it names. */
function refsInText(object: PDFInvalidObject): PDFRef[] {
  const bytes = new Uint8Array(object.sizeInBytes());
  object.copyBytesInto(bytes, 0);
  return Array.from(decodeLatin1(bytes).matchAll(/(?<!\d)(\d+)\s+(\d+)\s+R\b/g), ([, number, generation]) =>
    PDFRef.of(Number(number), Number(generation)),
  );
}

/** Objects that are looked at between two chances to pause. */
const STEP = 2000;

/** Gives all that is reached so far after each step, and at the end. */
function* walkFromTrailer(doc: PDFDocument): Generator<Set<PDFRef>> {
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
  for (let count = 1, object = open.pop(); object; count++, object = open.pop()) {
    if (count % STEP === 0) yield reached;
    if (object instanceof PDFStream) open.push(object.dict);
    else if (object instanceof PDFDict) for (const value of object.values()) visit(value);
    else if (object instanceof PDFArray) for (let index = 0; index < object.size(); index++) visit(object.get(index));
    else if (object instanceof PDFInvalidObject) for (const ref of refsInText(object)) visit(ref);
  }
  yield reached;
}

/** The references of everything that can be reached from the trailer. */
export function reachableRefs(doc: PDFDocument): Set<PDFRef> {
  return [...walkFromTrailer(doc)].at(-1)!;
}

/** What would be left of it without one entry of the catalog. */
export function refsReachedWithout(doc: PDFDocument, key: string): Set<PDFRef> {
  const name = PDFName.of(key);
  const entry = doc.catalog.get(name);
  if (!entry) return reachableRefs(doc);
  doc.catalog.delete(name);
  const reached = reachableRefs(doc);
  doc.catalog.set(name, entry);
  return reached;
}

/** The same as `reachableRefs` without stopping the window. Nobody may change the document meanwhile. */
export async function findReachableRefs(doc: PDFDocument): Promise<Set<PDFRef>> {
  let reached = new Set<PDFRef>();
  for (reached of walkFromTrailer(doc)) await breathe();
  return reached;
}

/** Deletes every object that can't be reached and gives the number deleted. */
export function pruneUnreachableObjects(doc: PDFDocument, reached = reachableRefs(doc)): number {
  let deleted = 0;
  for (const ref of indirectObjects(doc).keys()) {
    if (!reached.has(ref) && doc.context.delete(ref)) deleted++;
  }
  return deleted;
}
