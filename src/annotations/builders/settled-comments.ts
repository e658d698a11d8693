/**
 * Which comments were dealt with here. Copies that come back later still hold them, and must not bring them back.
 */

import { type PDFDocument, PDFString } from '@cantoo/pdf-lib';
import { sha256 } from '@noble/hashes/sha2.js';
import { indexOfText, lastIndexOfText, toHex } from '../../formats/bytes.ts';
import { acroFormOf, allFields } from '../../forms/fields/form-fields.ts';
import { commentWords } from '../../pdf/annotations/comment-words.ts';
import { loadPdf } from '../../pdf/document.ts';
import { dictAt, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { setEntries, textOf } from '../appearances/annotation-entries.ts';
import { describedName, namedAnnotations } from './annotation-names.ts';

const CATALOG_KEY = 'PARVELA_Kommentare';
const BYTE_RANGE = pdfName('ByteRange');

/** Letters of a mark. */
const LENGTH = 16;

/** A comment that says something else since is another one. Nobody can read its text out of the mark. */
function markOf(name: string, text: string): string {
  const plain = text.replace(/\s+/g, ' ').trim();
  return toHex(sha256(new TextEncoder().encode(`${name}|${plain}`))).slice(0, LENGTH);
}

/** Of signed documents, by what their earlier versions had. */
const earlierMarks = new WeakMap<PDFDocument, ReadonlySet<string>>();

function readMarks(doc: PDFDocument): Set<string> {
  return new Set([...(textOf(doc.catalog, CATALOG_KEY).match(/[\da-f]{16}/g) ?? []), ...(earlierMarks.get(doc) ?? [])]);
}

function marksOn(doc: PDFDocument, pageIndex: number): string[] {
  return namedAnnotations(doc, pageIndex).flatMap(({ dict, name }) =>
    // Some programs drop the names.
    [name, describedName(dict, pageIndex)].map((known) => markOf(known, commentWords(dict))),
  );
}

/** 1 only says that there is a place to sign, which may be empty. */
function isSignedForm(doc: PDFDocument): boolean {
  const flags = numberAt(acroFormOf(doc), 'SigFlags') ?? 0;
  return flags > 1 || (flags === 1 && allFields(doc).some(({ dict }) => dictAt(dict, 'V')?.has(BYTE_RANGE)));
}

/**
 * Notes the comments that these pages have now. Of those, one that is missing later was dealt with. Not in a signed
 * document: some programs take any new entry beside the comments for tampering. See `recallComments`. `from` is what the
 * document was, where it has lost some already.
 */
export function noteComments(doc: PDFDocument, pageIndices = doc.getPageIndices(), from = doc): void {
  if (isSignedForm(doc)) return;
  writeMarks(doc, [...readMarks(doc), ...pageIndices.flatMap((pageIndex) => marksOn(from, pageIndex))]);
}

function writeMarks(doc: PDFDocument, marks: readonly string[]): void {
  if (marks.length > 0) setEntries(doc.catalog, { [CATALOG_KEY]: PDFString.of([...new Set(marks)].join('')) });
}

const END = '%%EOF';

/**
 * Changes are appended to a signed file, so it still holds the comments that were deleted. `bytes` are those that `doc`
 * was read from.
 */
export async function recallComments(doc: PDFDocument, bytes: Uint8Array, password?: string): Promise<void> {
  const marks = new Set<string>();
  const last = lastIndexOfText(bytes, END);
  for (let at = indexOfText(bytes, END); at >= 0 && at < last; at = indexOfText(bytes, END, at + END.length)) {
    await breathe();
    // The first part of a file made for the web ends so too, and is none by itself.
    const earlier = await loadPdf(bytes.subarray(0, at + END.length), password).catch(() => undefined);
    for (const pageIndex of earlier?.getPageIndices() ?? []) {
      for (const mark of marksOn(earlier!, pageIndex)) marks.add(mark);
    }
  }
  earlierMarks.set(doc, marks);
}

/** For a signed file that is written anew, which its earlier versions don't outlive. */
export async function keepRecalled(doc: PDFDocument, bytes: Uint8Array, password?: string): Promise<void> {
  await recallComments(doc, bytes, password);
  writeMarks(doc, [...readMarks(doc)]);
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
