/** Removes what a document carries besides its visible pages. Each part is chosen per call. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { indirectObjects } from '../../pdf/library/private-members.ts';
import { dropInvoiceEntries } from '../../pdf/metadata/invoice-entries.ts';
import { deleteEntries, dictAt, dictsAt, hasName, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { pruneUnreachableObjects } from '../../pdf/prune.ts';
import { allAnnots, eraseAnnotations } from './erase-annotations.ts';
import { eraseObjects } from './erase-objects.ts';
import { removeHiddenLayers } from './remove-hidden-layers.ts';
import { removeMetadata } from './remove-metadata.ts';
import { removeScripts } from './remove-scripts.ts';

export interface SanitizeOptions {
  metadata: boolean;
  javascript: boolean;
  attachments: boolean;
  hiddenLayers: boolean;
  comments: boolean;
  thumbnails: boolean;
}

export const DEFAULT_SANITIZE_OPTIONS: SanitizeOptions = {
  metadata: true,
  javascript: true,
  attachments: true,
  hiddenLayers: true,
  comments: false,
  thumbnails: true,
};

export interface SanitizeResult {
  /** True whenever it was chosen. */
  metadata: boolean;
  scripts: number;
  /** One for the document's list of files, however long, and one for each file that hangs on a page. */
  attachments: number;
  comments: number;
  hiddenSections: number;
  objectsRemoved: number;
}

function removeAttachments(doc: PDFDocument): number {
  const { catalog } = doc;
  const files = listEmbeddedFiles(doc).flatMap(({ stream }) => doc.context.lookup(stream) ?? []);
  const hadList = !!dictAt(catalog, 'Names')?.delete(pdfName('EmbeddedFiles'));
  // Without its files a portfolio would open as an empty window.
  deleteEntries(catalog, 'AF', 'Collection');
  if (hasName(catalog, 'PageMode', 'UseAttachments')) deleteEntries(catalog, 'PageMode');
  // Pages, pictures and tags may have files associated with them as well.
  walkDicts(doc, (dict) => {
    if ([dictAt(dict, 'AF'), ...dictsAt(dict, 'AF')].some((file) => dictAt(file, 'EF'))) deleteEntries(dict, 'AF');
  });
  const annots = allAnnots(doc).filter((annot) => hasName(annot, 'Subtype', 'FileAttachment'));
  eraseAnnotations(doc, annots);
  // A link that opens one of the files holds it too.
  eraseObjects(doc, files);
  dropInvoiceEntries(doc);
  return Number(hadList) + annots.length;
}

function removeComments(doc: PDFDocument): number {
  const comments = allAnnots(doc).filter((annot) => !['Link', 'Widget', undefined].includes(nameAt(annot, 'Subtype')));
  eraseAnnotations(doc, comments);
  return comments.length;
}

/** Changes the document in place. Parts that `options` doesn't name stay. */
export function sanitizeDocument(doc: PDFDocument, options: Partial<SanitizeOptions>): SanitizeResult {
  const objectCount = () => indirectObjects(doc).size;
  const before = objectCount();
  if (options.metadata) removeMetadata(doc);
  const scripts = options.javascript ? removeScripts(doc) : 0;
  const attachments = options.attachments ? removeAttachments(doc) : 0;
  const comments = options.comments ? removeComments(doc) : 0;
  const hiddenSections = options.hiddenLayers ? removeHiddenLayers(doc) : 0;
  if (options.thumbnails) for (const { node } of doc.getPages()) deleteEntries(node, 'Thumb');
  pruneUnreachableObjects(doc);
  const objectsRemoved = Math.max(0, before - objectCount());
  return { metadata: !!options.metadata, scripts, attachments, comments, hiddenSections, objectsRemoved };
}

/** The sentence that reports a result. */
export function describeSanitized({
  metadata,
  scripts,
  attachments,
  hiddenSections,
  comments,
}: SanitizeResult): string {
  const parts = [
    metadata && 'Metadaten',
    scripts > 0 && `${scripts} Skripte`,
    attachments > 0 && `${attachments} Anlagen`,
    hiddenSections > 0 && `${hiddenSections} ausgeblendete Bereiche`,
    comments > 0 && `${comments} Kommentare`,
  ].filter(Boolean);
  return parts.length > 0 ? `Entfernt: ${parts.join(', ')}.` : 'Nichts gefunden, das zu entfernen war.';
}
