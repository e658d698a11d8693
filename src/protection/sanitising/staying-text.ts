/** What people would not expect to be still readable in a document that goes out, each with the sentence that says so. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { commentWords } from '../../pdf/annotations/comment-words.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { nameAt } from '../../pdf/objects/dict-entries.ts';
import { listRedactionMarks } from '../redaction/redaction-marks.ts';
import { blackenedTextWarning } from './blackened-text.ts';
import { croppedWarning } from './cropped-text.ts';
import { cutPicturesWarning } from './cut-pictures.ts';
import { allAnnots } from './erase-annotations.ts';
import { hasHiddenEntries } from './hidden-fields.ts';

/** What they say stands on the page itself, or is no comment. */
const IN_SIGHT = ['FreeText', 'Stamp', 'Link', 'Widget', 'Redact', 'Popup', 'FileAttachment'];

const hasComments = (doc: PDFDocument) =>
  allAnnots(doc).some((annot) => !IN_SIGHT.includes(nameAt(annot, 'Subtype') ?? '') && commentWords(annot).trim());

export const MARKED_TEXT_WARNING =
  'Im Dokument sind Schwärzungen markiert, aber nicht angewendet. Der Text darunter bleibt lesbar.';

const STAYING: readonly { isIn: (doc: PDFDocument) => boolean; warning: string }[] = [
  {
    isIn: (doc) => listRedactionMarks(doc).some(({ rects }) => rects.length > 0),
    warning: MARKED_TEXT_WARNING,
  },
  {
    isIn: hasComments,
    warning:
      'Die Kommentare des Dokuments bleiben lesbar, mit den Namen derer, die sie geschrieben haben. „Dokument bereinigen“ entfernt sie mit dem Häkchen bei „Kommentare“.',
  },
  {
    isIn: hasHiddenEntries,
    warning:
      'In ausgeblendeten Formularfeldern stehen Einträge, die sich auslesen lassen. „Abflachen“ im Werkzeug „Formular erstellen“ entfernt sie, danach lässt sich nichts mehr ausfüllen.',
  },
];

export async function stayingTextWarnings(doc: PDFDocument, signal?: AbortSignal): Promise<string[]> {
  const warnings = STAYING.filter(({ isIn }) => isIn(doc)).map(({ warning }) => warning);
  const cropped = await croppedWarning(doc.getPages(), signal);
  const cut = await cutPicturesWarning(doc, signal);
  const blackened = await blackenedTextWarning(doc, signal);
  return [...warnings, cropped, cut, blackened].filter((warning) => warning !== undefined);
}

const told = new WeakSet<Uint8Array>();

/** Whether the warnings of a file have been there to read. */
export const isToldOf = (bytes: Uint8Array): boolean => told.has(bytes);

/** To show before a document goes out. */
export async function warningsOf(bytes: Uint8Array, password?: string, signal?: AbortSignal): Promise<string[]> {
  const warnings = await stayingTextWarnings(await pdfDocumentCache(bytes, password), signal);
  signal?.throwIfAborted();
  told.add(bytes);
  return warnings;
}
