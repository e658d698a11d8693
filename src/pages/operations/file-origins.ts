/**
 * Which attachments came into a document with which of its pages. Pages that leave it take their own along and not those
 * of others: no customer is to read another one's invoice.
 */

import { type PDFDocument, PDFHexString, PDFNumber, type PDFObject, type PDFPage } from '@cantoo/pdf-lib';
import { toHex } from '../../formats/bytes.ts';
import { type EmbeddedFile, listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { entryAt, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';

/** On a page: the mark that it shares with its files, and its place among their pages. On a file: the mark and their number. */
const ORIGIN = 'PVOrigin';

function readMark(entry: PDFObject | undefined): { mark: string; number: number } | undefined {
  const [mark, number] = itemsOf(entry);
  return number instanceof PDFNumber ? { mark: decodePdfText(mark), number: number.asNumber() } : undefined;
}

const markOf = ({ node }: PDFPage) => readMark(entryAt(node, ORIGIN));

export interface FileOrigin {
  file: EmbeddedFile;
  /** Indices in the list of the pages it came with, of which none may be left; undefined for a file of the whole document. */
  pages: number[] | undefined;
  /** All that it came with are still there. */
  isWhole: boolean;
}

export function fileOrigins(
  doc: PDFDocument,
  files: readonly EmbeddedFile[] = listEmbeddedFiles(doc),
  pages: readonly PDFPage[] = doc.getPages(),
): FileOrigin[] {
  if (files.length === 0) return [];
  const places = new Map<string, Map<number, number[]>>();
  for (const [index, page] of pages.entries()) {
    const { mark, number } = markOf(page) ?? {};
    if (mark === undefined || number === undefined) continue;
    const group = places.get(mark) ?? new Map<number, number[]>();
    places.set(mark, group.set(number, [...(group.get(number) ?? []), index]));
  }
  return files.map((file) => {
    const { mark, number } = readMark(entryAt(resolveDict(doc, file.spec), ORIGIN)) ?? {};
    if (mark === undefined) return { file, pages: undefined, isWhole: true };
    const group = places.get(mark) ?? new Map<number, number[]>();
    return { file, pages: [...group.values()].flat().sort((a, b) => a - b), isWhole: group.size === number };
  });
}

/** What has come from elsewhere before keeps its mark. `pageCount` are the files' pages, where some are left out. */
export function markOrigin(
  doc: PDFDocument,
  pages: readonly (readonly [page: PDFPage, place: number])[],
  files: readonly EmbeddedFile[],
  pageCount?: number,
): void {
  const newPages = pages.filter(([page]) => !markOf(page));
  const specs = files.flatMap(({ spec }) => resolveDict(doc, spec) ?? []).filter((spec) => !entryAt(spec, ORIGIN));
  if (newPages.length === 0 || specs.length === 0) return;
  const mark = PDFHexString.of(toHex(crypto.getRandomValues(new Uint8Array(8))));
  const key = pdfName(ORIGIN);
  for (const [{ node }, place] of newPages) node.set(key, doc.context.obj([mark, place]));
  for (const spec of specs) spec.set(key, doc.context.obj([mark, pageCount ?? newPages.length]));
}

/** For a file that others have brought as well. */
export function forgetOrigin(doc: PDFDocument, { spec }: EmbeddedFile): void {
  resolveDict(doc, spec)?.delete(pdfName(ORIGIN));
}

/** Those that no mark binds to other files' pages. */
export const countOwnPages = (doc: PDFDocument) => doc.getPages().filter((page) => !markOf(page)).length;

/** Of the parts that a document is split into the first gets what belongs to the whole, and none gets a file twice. */
export type PartOfWhole = 'first' | 'later';

/** Those of a document's attachments that go with these pages. One whose own pages are deleted goes with all pages only. */
export function filesWithPages(
  files: readonly FileOrigin[],
  pageIndices: readonly number[],
  { isWhole, part }: { isWhole: boolean; part?: PartOfWhole },
): EmbeddedFile[] {
  const chosen = new Set(pageIndices);
  const comes = (pages: readonly number[] | undefined) =>
    pages ? isWhole || (part ? pages.slice(0, 1) : pages).some((index) => chosen.has(index)) : part !== 'later';
  return files.filter(({ pages }) => comes(pages)).map(({ file }) => file);
}
