/** Takes the comments out of returned files, PDF or XFDF. A file that fails is named and stops no other. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../../formats/bytes.ts';
import { decodeXmlFile } from '../../../formats/text-decoding.ts';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { PasswordError } from '../../../pdf/pdf-error.ts';
import { noteComments } from '../../builders/settled-comments.ts';
import type { CommentImportResult } from './import-result.ts';
import type { PageMatch, PagePlaces } from './match-pages.ts';
import { mergeCommentsFromPdf } from './merge-comments.ts';
import { importXfdfComments } from './read-xfdf.ts';
import { commentsOn, type UnsureComment } from './unsure-places.ts';

export interface CommentFile {
  name: string;
  bytes: Uint8Array;
  /** Where its pages are in the document; the same places when absent. */
  places?: PagePlaces;
  /** How its pages lie on the document's, by their index in the file. */
  shifts?: PageMatch['shifts'];
  /** The document's pages that show something else than the file's. */
  otherPages?: readonly number[];
}

/** `passwords` are those of the document: its copies come back as protected as they went out. */
export async function openReturned(
  bytes: Uint8Array,
  passwords: readonly string[],
): Promise<{ doc: PDFDocument; password?: string }> {
  for (const password of passwords) {
    try {
      return { doc: await pdfDocumentCache(bytes, password), password };
    } catch (error) {
      if (!(error instanceof PasswordError)) throw error;
    }
  }
  return { doc: await pdfDocumentCache(bytes) };
}

/** Some programs put a few bytes before the header. */
export const isPdf = (bytes: Uint8Array) => /^[^<]*%PDF-/.test(decodeLatin1(bytes.subarray(0, 1024)));

export async function importCommentFiles(
  doc: PDFDocument,
  files: readonly CommentFile[],
  passwords: readonly string[] = [],
  withSettled = false,
): Promise<Required<CommentImportResult> & { unsure: UnsureComment[] }> {
  let added = 0;
  let hasSettled = false;
  let hasNameless = false;
  const authors = new Set<string>();
  const leftOut = new Map<string, number>();
  const unreadable: string[] = [];
  const unsure: UnsureComment[] = [];
  for (const { name, bytes, places, shifts, otherPages = [] } of files) {
    const before = new Set(commentsOn(doc, otherPages).map(({ annot }) => annot));
    try {
      const result = isPdf(bytes)
        ? await mergeCommentsFromPdf(doc, (await openReturned(bytes, passwords)).doc, places, withSettled, shifts)
        : await importXfdfComments(doc, decodeXmlFile(bytes), places, withSettled, shifts);
      added += result.added;
      hasSettled ||= !!result.hasSettled;
      hasNameless ||= !!result.hasNameless;
      unsure.push(...commentsOn(doc, otherPages).filter(({ annot }) => !before.has(annot)));
      for (const author of result.authors) authors.add(author);
      for (const [what, count] of result.leftOut ?? []) leftOut.set(what, (leftOut.get(what) ?? 0) + count);
    } catch {
      unreadable.push(name);
    }
  }
  noteComments(doc);
  return { added, authors: [...authors], hasNameless, leftOut, hasSettled, unreadable, unsure };
}
