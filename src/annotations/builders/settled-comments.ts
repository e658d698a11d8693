/**
 * Which comments were dealt with here. Copies that come back later still hold them, and must not bring them back.
 */

import { type PDFDocument, PDFString } from '@cantoo/pdf-lib';
import { sha256 } from '@noble/hashes/sha2.js';
import { toHex } from '../../formats/bytes.ts';
import { dictAt, numberAt } from '../../pdf/objects/dict-entries.ts';
import { setEntries, textOf } from '../appearances/annotation-entries.ts';
import { namedAnnotations } from './annotation-names.ts';

const CATALOG_KEY = 'PARVELA_Kommentare';

/** Letters of a mark. */
const LENGTH = 16;

/** A comment that says something else since is another one. Nobody can read its text out of the mark. */
function markOf(name: string, text: string): string {
  const plain = text.replace(/\s+/g, ' ').trim();
  return toHex(sha256(new TextEncoder().encode(`${name}|${plain}`))).slice(0, LENGTH);
}

function readMarks(doc: PDFDocument): Set<string> {
  return new Set(textOf(doc.catalog, CATALOG_KEY).match(/[\da-f]{16}/g));
}

/**
 * Notes the comments that these pages have now. Of those, one that is missing later was dealt with. Not in a signed
 * document: some programs take any new entry beside the comments for tampering.
 */
export function noteComments(doc: PDFDocument, pageIndices = doc.getPageIndices()): void {
  if (numberAt(dictAt(doc.catalog, 'AcroForm'), 'SigFlags')) return;
  const marks = readMarks(doc);
  for (const pageIndex of pageIndices) {
    for (const { dict, name } of namedAnnotations(doc, pageIndex)) marks.add(markOf(name, textOf(dict, 'Contents')));
  }
  if (marks.size > 0) setEntries(doc.catalog, { [CATALOG_KEY]: PDFString.of([...marks].join('')) });
}

export interface ReturnedComment<T> {
  comment: T;
  /** As the document would name it. */
  name: string;
  text: string;
  isPresent: boolean;
  answers?: T;
}

/** Those that were dealt with. One that got a new answer meanwhile is open again, with all that was answered before. */
export function settledAmong<T>(doc: PDFDocument, returned: readonly ReturnedComment<T>[]): Set<T> {
  const marks = readMarks(doc);
  const missing = returned.filter(({ isPresent }) => !isPresent);
  const settled = new Set(missing.filter(({ name, text }) => marks.has(markOf(name, text))).map((one) => one.comment));
  const parents = new Map(returned.map(({ comment, answers }) => [comment, answers]));
  const reopened = new Set<T>();
  for (const { comment } of missing.filter((one) => !settled.has(one.comment))) {
    let above = parents.get(comment);
    for (; above !== undefined && settled.delete(above); above = parents.get(above)) reopened.add(above);
  }
  for (const above of reopened) {
    for (const { comment, answers } of missing) if (answers === above && settled.delete(comment)) reopened.add(comment);
  }
  return settled;
}
