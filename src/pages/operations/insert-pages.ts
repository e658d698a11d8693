/** Copies pages with their bookmarks and form fields: into a document, or into a new one. */

import type { PDFDocument, PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { drawEndedSignatures } from '../../forms/fields/remove-fields.ts';
import { agreeOnDrawing } from '../../forms/fields/typed-appearances.ts';
import { copyPages } from '../../pdf/copying/copy-pages.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { loadPdfForChange } from '../../pdf/document-cache.ts';
import { drawChangedFields } from '../../pdf/field-appearances.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { dictAt, dictsAt, entryAt, flagAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { type DestinationResolver, destinationResolver } from '../../pdf/outline/destinations.ts';
import type { OutlineNode } from '../../pdf/outline/outline.ts';
import { placeLabel, readPageLabels } from '../../pdf/outline/page-labels.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { ONLY_FIELDS } from '../../pdf/xfa/hidden-pages.ts';
import { type CopiedPart, copyParts } from './copy-parts.ts';
import { copyTagsInto, type TagCopier, tagCopier } from './copy-tags.ts';
import { type FileOrigin, fileOrigins, filesWithPages, type PartOfWhole } from './file-origins.ts';
import { copyOutlineForPages, outwardTargetCopier, readPageOutline } from './page-bookmarks.ts';
import { adoptCopiedFields } from './page-fields.ts';
import { setPageList } from './page-order.ts';
import { makeFieldsSelfContained } from './self-contained-fields.ts';
import { restoreInvoice } from './several-invoices.ts';

/** A document that pages are taken from, with what is read once however often that happens. */
interface PageSource {
  doc: PDFDocument;
  resolveDestination: DestinationResolver;
  outline: readonly OutlineNode[];
  files: readonly FileOrigin[];
}

/** Fails for a dynamic XFA form, whose pages only say "please wait". */
function pageSource(doc: PDFDocument): PageSource {
  const form = dictAt(doc.catalog, 'AcroForm');
  const isDynamic = flagAt(doc.catalog, 'NeedsRendering') && entryAt(form, 'XFA') && !dictsAt(form, 'Fields').length;
  if (isDynamic) throw new Error(ONLY_FIELDS);
  makeFieldsSelfContained(doc);
  const resolveDestination = destinationResolver(doc);
  return { doc, resolveDestination, outline: readPageOutline(doc, resolveDestination), files: fileOrigins(doc) };
}

export async function loadPageSource(bytes: Uint8Array, password?: string): Promise<PageSource> {
  return pageSource(await loadPdfForChange(bytes, password));
}

const asSource = (source: PDFDocument | PageSource) => ('outline' in source ? source : pageSource(source));

interface InsertOptions {
  /** The title of a bookmark to put those of the pages under. */
  bookmark?: string;
  /** For a new document that takes up those of several files. */
  tags?: TagCopier;
  /** What of the whole document isn't to come with this piece of it. */
  without?: readonly CopiedPart[];
  part?: PartOfWhole;
}

/** Gives the number of pages inserted. */
export async function insertPagesFrom(
  target: PDFDocument,
  source: PDFDocument | PageSource,
  pageIndices: readonly number[],
  at = target.getPageCount(),
  { bookmark, tags, without, part }: InsertOptions = {},
): Promise<number> {
  const { doc, resolveDestination, outline, files } = asSource(source);
  await drawChangedFields(doc, { onlyChanged: true });
  if (target !== doc) await agreeOnDrawing(target, doc);
  const made = new Map<PDFRef, PDFObject>();
  const copies = await copyPages(target, doc, pageIndices, resolveDestination, made);
  const pages = target.getPages();
  const labels = readPageLabels(doc);
  const isLabelled = labels || readPageLabels(target);
  setPageList(
    target,
    [...pages.slice(0, at), ...copies, ...pages.slice(at)],
    new Map(
      isLabelled && copies.map(({ ref }, copy) => [ref, labels?.[pageIndices[copy]] ?? placeLabel(pageIndices[copy])]),
    ),
  );
  const isWhole = new Set(pageIndices).size === doc.getPageCount();
  if (target !== doc) {
    const coming = { isWhole, pageIndices, copies, files: filesWithPages(files, pageIndices, { isWhole, part }) };
    copyParts(doc, target, { isNew: !!tags, isEmpty: pages.length === 0, ...coming, without });
  }
  const outward = target !== doc && isWhole ? outwardTargetCopier(doc, target) : undefined;
  copyOutlineForPages(target, outline, pageIndices, at, bookmark, outward);
  adoptCopiedFields(target, doc, copies);
  if (tags) tags.add(doc, made);
  else
    copyTagsInto(
      target,
      doc,
      made,
      copies.map(({ ref }) => ref),
    );
  drawEndedSignatures(target, copies);
  return copies.length;
}

/** The copies follow the last of the pages. */
export function duplicatePages(doc: PDFDocument, pageIndices: readonly number[]): Promise<number> {
  return insertPagesFrom(doc, doc, pageIndices, Math.max(...pageIndices) + 1);
}

/** `onSource` is given the file before anything of it is in the document. */
export async function insertPdfFile(
  doc: PDFDocument,
  bytes: Uint8Array,
  at: number,
  { password, onSource }: { password?: string; onSource?: (source: PDFDocument) => void } = {},
): Promise<number> {
  const source = await loadPageSource(bytes, password);
  onSource?.(source.doc);
  return insertPagesFrom(doc, source, source.doc.getPageIndices(), at);
}

/** The language too: without it the pages would be read aloud in another. */
function copyDescription(from: PDFDocument, to: PDFDocument): void {
  const language = entryAt(from.catalog, 'Lang');
  if (language) to.catalog.set(pdfName('Lang'), language.clone());
  // The library's readers fail on an entry that is no text, and add an empty dictionary where there is none.
  const info = resolveDict(from, from.context.trailerInfo.Info);
  const [title, author] = ['Title', 'Author'].map((key) => decodePdfText(entryAt(info, key)));
  if (title) to.setTitle(title);
  if (author) to.setAuthor(author);
}

export async function pagesToNewPdf(
  source: PDFDocument | PageSource,
  pageIndices: readonly number[],
  options: Pick<InsertOptions, 'without' | 'part'> = {},
): Promise<Uint8Array> {
  const from = asSource(source);
  const doc = await createPdf();
  const tags = tagCopier(doc);
  await insertPagesFrom(doc, from, pageIndices, undefined, { ...options, tags });
  tags.finish();
  restoreInvoice(doc);
  copyDescription(from.doc, doc);
  return savePdf(doc);
}

export async function extractPages(
  bytes: Uint8Array,
  pageIndices: readonly number[],
  password?: string,
  options?: Pick<InsertOptions, 'without'>,
): Promise<Uint8Array> {
  return pagesToNewPdf(await loadPageSource(bytes, password), pageIndices, options);
}
