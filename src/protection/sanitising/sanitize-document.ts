/** Removes what a document carries besides its visible pages. Each part is chosen per call. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { showEmptyFields } from '../../forms/rules/stored-rules.ts';
import { indirectObjects } from '../../pdf/library/private-members.ts';
import { deleteEntries, nameAt } from '../../pdf/objects/dict-entries.ts';
import { pruneUnreachableObjects } from '../../pdf/prune.ts';
import { forgetLetters } from '../redaction/forget-letters.ts';
import { allAnnots, eraseAnnotations } from './erase-annotations.ts';
import { eraseUnseenSignatures } from './erase-signatures.ts';
import { removeAttachments } from './remove-attachments.ts';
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
  /** Ended by the change, and on no page. They go with the metadata, as they name who signed. */
  signatures: number;
  scripts: number;
  /** One for the document's list of files, however long, and one for each file that hangs on a page. */
  attachments: number;
  comments: number;
  hiddenSections: number;
  objectsRemoved: number;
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
  const signatures = options.metadata ? eraseUnseenSignatures(doc) : 0;
  const scripts = options.javascript ? removeScripts(doc) : 0;
  const attachments = options.attachments ? removeAttachments(doc) : 0;
  const comments = options.comments ? removeComments(doc) : 0;
  const hiddenSections = options.hiddenLayers ? removeHiddenLayers(doc) : 0;
  if (options.thumbnails) for (const { node } of doc.getPages()) deleteEntries(node, 'Thumb');
  pruneUnreachableObjects(doc);
  const objectsRemoved = Math.max(0, before - objectCount());
  return { metadata: !!options.metadata, signatures, scripts, attachments, comments, hiddenSections, objectsRemoved };
}

/** For a document that goes out: its fonts also lose the letters that only hidden text had. */
export async function cleanDocument(doc: PDFDocument, options: Partial<SanitizeOptions>): Promise<SanitizeResult> {
  if (options.javascript) showEmptyFields(doc);
  const result = sanitizeDocument(doc, options);
  if (result.hiddenSections === 0) return result;
  await forgetLetters(doc);
  pruneUnreachableObjects(doc);
  return result;
}

/** The sentence that reports a result. */
export function describeSanitized({
  metadata,
  signatures,
  scripts,
  attachments,
  hiddenSections,
  comments,
}: SanitizeResult): string {
  const parts = [
    metadata && 'Metadaten',
    signatures > 0 && `${signatures} unsichtbare Signaturen`,
    scripts > 0 && `${scripts} Skripte`,
    attachments > 0 && `${attachments} Anlagen`,
    hiddenSections > 0 && `${hiddenSections} ausgeblendete Bereiche`,
    comments > 0 && `${comments} Kommentare`,
  ].filter(Boolean);
  return parts.length > 0 ? `Entfernt: ${parts.join(', ')}.` : 'Nichts gefunden, das zu entfernen war.';
}
