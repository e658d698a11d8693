/** Takes the comments out of returned files, PDF or XFDF. A file that fails is named and stops no other. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../../formats/bytes.ts';
import { decodeXmlFile } from '../../../formats/text-decoding.ts';
import { loadPdf } from '../../../pdf/document.ts';
import { PasswordError } from '../../../pdf/pdf-error.ts';
import type { CommentImportResult } from './import-result.ts';
import { mergeCommentsFromPdf } from './merge-comments.ts';
import { importXfdfComments } from './read-xfdf.ts';

export interface CommentFile {
  name: string;
  bytes: Uint8Array;
}

async function loadReturned(bytes: Uint8Array, passwords: readonly string[]): Promise<PDFDocument> {
  for (const password of passwords) {
    try {
      return await loadPdf(bytes, password);
    } catch (error) {
      if (!(error instanceof PasswordError)) throw error;
    }
  }
  return loadPdf(bytes);
}

/** Some programs put a few bytes before the header. */
const isPdf = (bytes: Uint8Array) => /^[^<]*%PDF-/.test(decodeLatin1(bytes.subarray(0, 1024)));

/** `passwords` are those of the document: its copies come back as protected as they went out. */
export async function importCommentFiles(
  doc: PDFDocument,
  files: readonly CommentFile[],
  passwords: readonly string[] = [],
): Promise<Required<CommentImportResult>> {
  let added = 0;
  const authors = new Set<string>();
  const unreadable: string[] = [];
  for (const { name, bytes } of files) {
    try {
      const result = isPdf(bytes)
        ? await mergeCommentsFromPdf(doc, await loadReturned(bytes, passwords))
        : await importXfdfComments(doc, decodeXmlFile(bytes));
      added += result.added;
      for (const author of result.authors) authors.add(author);
    } catch {
      unreadable.push(name);
    }
  }
  return { added, authors: [...authors], unreadable };
}
