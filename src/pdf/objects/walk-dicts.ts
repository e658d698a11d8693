/** Every dictionary of a file, also those written inside another object, such as the resources of a page. */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject, PDFStream } from '@cantoo/pdf-lib';
import { indirectObjects } from '../library/private-members.ts';

/** Levels below an indirect object. */
const MAX_DEPTH = 12;

/** `stream` is given for the dictionary of a stream. */
type Visitor<Result> = (dict: PDFDict, stream: PDFStream | undefined) => Result;

/** Stops at the first dictionary that passes. References aren't followed: their objects have their own turn. */
export function someDict(doc: PDFDocument, test: Visitor<boolean>): boolean {
  const visit = (object: PDFObject, depth: number): boolean => {
    if (depth > MAX_DEPTH) return false;
    if (object instanceof PDFArray) {
      for (let index = 0; index < object.size(); index++) if (visit(object.get(index), depth + 1)) return true;
      return false;
    }
    const stream = object instanceof PDFStream ? object : undefined;
    const dict = stream ? stream.dict : object;
    if (!(dict instanceof PDFDict)) return false;
    return test(dict, stream) || dict.values().some((value) => visit(value, depth + 1));
  };
  return [...indirectObjects(doc).values()].some((object) => visit(object, 0));
}

/** The visitor may change the dictionary it is given; what it deletes is not entered. */
export function walkDicts(doc: PDFDocument, visit: Visitor<void>): void {
  someDict(doc, (dict, stream) => {
    visit(dict, stream);
    return false;
  });
}
