/** Compares two views of a document object by object, along everything that its catalog leads to. */

import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFName,
  PDFNull,
  PDFNumber,
  type PDFObject,
  PDFRawStream,
  PDFRef,
  PDFString,
} from '@cantoo/pdf-lib';
import { bytesEqual } from '../../formats/bytes.ts';
import { demand } from '../../pdf/library/cross-references.ts';
import { unlistedCopy } from '../../pdf/library/listed-copies.ts';
import { asStored } from '../../pdf/library/row-differences.ts';
import { breathe } from '../../pdf/pause.ts';
import type { ObjectView } from './revision.ts';

type Value = PDFObject | undefined;

/** Takes over the comparison of one entry of a dictionary; true when it did. */
export type Exception = (key: string, before: Value, after: Value, owner: PDFDict, laterOwner: PDFDict) => boolean;

export const isText = (value: Value) => value instanceof PDFString || value instanceof PDFHexString;
const DATA = PDFName.of('Data');

/** The document as programs see it that search the file for its objects. */
export function libraryView({ context }: PDFDocument): ObjectView {
  return {
    trailer: (key) => context.trailerInfo[key],
    resolve(value) {
      const object = (value instanceof PDFRef && unlistedCopy(context, value)) || context.lookup(value);
      return !object || object === PDFNull ? undefined : asStored(object);
    },
  };
}

/** Every method fails at the first difference. References are only noted; `finish` follows them. */
export class Comparison {
  private readonly reached = new Set<PDFRef>();
  /** Applies to every dictionary that is met. */
  anywhere?: Exception;
  /** How far numbers may lie apart, as a share: programs write them again with fewer digits. */
  rounding = 0;

  constructor(
    readonly before: ObjectView,
    readonly after: ObjectView,
    /** Within one file a stream is the same only at the same place; two readings of it are compared by content. */
    private readonly streams: 'place' | 'content',
  ) {}

  /** An equal copy under another number doesn't count: layers, pages and fields are told apart by their numbers. */
  values(before: Value, after: Value): void {
    if (before instanceof PDFRef) {
      demand(before === after, `${before} became ${after}`);
      this.reached.add(before);
    } else if (before instanceof PDFDict && after instanceof PDFDict) this.dicts(before, after);
    else if (before instanceof PDFArray && after instanceof PDFArray) this.lists(before.asArray(), after.asArray());
    else if (before instanceof PDFRawStream && after instanceof PDFRawStream) {
      const [a, b] = [before.contents, after.contents];
      const inPlace = a.buffer === b.buffer && a.byteOffset === b.byteOffset && a.length === b.length;
      demand(inPlace || (this.streams === 'content' && bytesEqual(a, b)), 'another stream');
      this.dicts(before.dict, after.dict);
    } else if (before instanceof PDFNumber && after instanceof PDFNumber) {
      const [a, b] = [before.asNumber(), after.asNumber()];
      demand(Math.abs(a - b) <= this.rounding * Math.abs(a), 'another number');
    } else if (isText(before) && isText(after)) {
      demand(before === after || bytesEqual(before.asBytes(), after.asBytes()), 'another text');
    } else demand((before ?? PDFNull) === (after ?? PDFNull), 'another value');
  }

  lists(before: readonly PDFObject[], after: readonly PDFObject[]): void {
    demand(before.length === after.length, 'another list');
    for (const [index, item] of before.entries()) this.values(item, after[index]);
  }

  dicts(before: PDFDict, after: PDFDict, exception?: Exception): void {
    for (const key of before === after ? before.keys() : new Set([...before.keys(), ...after.keys()])) {
      const [a, b] = [before.get(key), after.get(key)];
      // A certifying signature refers back to the catalog, which has its own exceptions.
      if (key === DATA && a === b && a === this.before.trailer('Root') && before.has(PDFName.of('TransformMethod'))) {
        continue;
      }
      const name = key.asString().slice(1);
      const isTaken = (rule?: Exception) => rule?.(name, a, b, before, after);
      if (!isTaken(exception) && !isTaken(this.anywhere)) this.values(a, b);
    }
  }

  /** The exception holds for the catalog as a catalog. Whatever else uses that dictionary sees it whole. */
  catalogs(exception: Exception): void {
    const root = this.before.trailer('Root');
    demand(root === this.after.trailer('Root'), 'another catalog');
    const [before, after] = [this.before.resolve(root), this.after.resolve(root)];
    demand(before instanceof PDFDict && after instanceof PDFDict, 'no catalog');
    this.dicts(before, after, exception);
  }

  /** An object that was missing and is there now is a difference, too. */
  async finish(): Promise<void> {
    let count = 0;
    for (const ref of this.reached) {
      if (++count % 256 === 0) await breathe();
      this.values(this.before.resolve(ref), this.after.resolve(ref));
    }
  }
}
