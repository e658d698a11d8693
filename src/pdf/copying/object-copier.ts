/** Copies objects with all they refer to. The caller's rules say where that ends. */

import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFInvalidObject,
  type PDFName,
  PDFNull,
  type PDFObject,
  PDFRawStream,
  PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib';

export interface CopyRules {
  /** What stands in the copy in place of the object; undefined has it copied, `PDFNull` leaves it out. */
  standIn?(ref: PDFRef, object: PDFObject): PDFObject | undefined;
  /** The entries of a dictionary, or of a stream's, that are to be copied. */
  entriesOf?(dict: PDFDict, owner: PDFDict | PDFStream): [PDFName, PDFObject][];
}

export interface ObjectCopier {
  /** An object that was copied before is not copied again. */
  copy(object: PDFObject): PDFObject;
  /** What each reference met so far has become. May be filled beforehand. */
  copies: Map<PDFRef, PDFObject>;
}

export function objectCopier(source: PDFDocument, target: PDFDocument, rules: CopyRules = {}): ObjectCopier {
  const { context } = target;
  const copies = new Map<PDFRef, PDFObject>();
  // A list instead of recursion: chains of references can be thousands long.
  const waiting: [PDFRef, PDFObject][] = [];

  function copyRef(ref: PDFRef): PDFObject {
    let copy = copies.get(ref);
    if (copy) return copy;
    const object = source.context.lookup(ref);
    copy = !object || object instanceof PDFInvalidObject ? PDFNull : rules.standIn?.(ref, object);
    if (!copy) {
      copy = context.nextRef();
      waiting.push([copy as PDFRef, object!]);
    }
    copies.set(ref, copy);
    return copy;
  }

  function copyDict(dict: PDFDict, owner: PDFDict | PDFStream): PDFDict {
    const entries = new Map<PDFName, PDFObject>();
    for (const [key, value] of rules.entriesOf?.(dict, owner) ?? dict.entries()) {
      const copy = copyValue(value);
      if (copy !== PDFNull) entries.set(key, copy);
    }
    return PDFDict.fromMapWithContext(entries, context);
  }

  function copyValue(value: PDFObject): PDFObject {
    if (value instanceof PDFRef) return copyRef(value);
    if (value instanceof PDFDict) return copyDict(value, value);
    if (value instanceof PDFArray) return context.obj(value.asArray().map(copyValue));
    // Nothing changes the bytes of a stream in place, so both documents can hold the same.
    if (value instanceof PDFStream) return PDFRawStream.of(copyDict(value.dict, value), value.getContents());
    return value;
  }

  function copy(object: PDFObject): PDFObject {
    const result = copyValue(object);
    for (let next = waiting.pop(); next; next = waiting.pop()) context.assign(next[0], copyValue(next[1]));
    return result;
  }

  return { copy, copies };
}
