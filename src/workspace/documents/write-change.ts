/** How `edit-document.ts` changes bytes. It brings the object library, which nobody needs to open and read a document. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readXmpText } from '../../pdf/catalog-metadata.ts';
import { ALLOWS, allowedChanges } from '../../pdf/certification.ts';
import { savePdf } from '../../pdf/document.ts';
import { loadPdfForChange, pdfDocumentCache } from '../../pdf/document-cache.ts';
import { watchFormerLooks } from '../../pdf/former-looks.ts';
import { appendToPdf } from '../../pdf/incremental-save.ts';
import { keepingPages } from '../../pdf/xfa/hidden-pages.ts';
import type { SavedChange } from '../files/converters.ts';
import { contributed } from '../tools/contributed.ts';
import { hasByteRange, holdsTextDocument } from './file-marks.ts';

const LOST_TEXT_DOCUMENT =
  'In dieser Datei steckt auch das Dokument zum Bearbeiten in LibreOffice. Es geht beim Speichern verloren; speichere unter anderem Namen, um es zu behalten.';

const LOST_DRAWING =
  'In dieser Datei steckte auch die Zeichnung für ein Grafikprogramm, mit dem alten Stand der Seite. Sie ist entfernt; speichere unter anderem Namen, um sie zu behalten.';

/**
 * The result is ignored, but a promise is awaited, so a change may be asynchronous.
 */
export type Change = (doc: PDFDocument) => unknown;

/** What is written, where, and under which password. */
interface Changing {
  bytes: Uint8Array;
  change: Change;
  password?: string;
  /** The document's pages are drawn from its XFA form: a change may not touch those that it has as well. */
  isPureXfa: boolean;
}

/**
 * Without a known limit comments are allowed, and likewise when the document can't be loaded.
 * Levels are compared as numbers: whatever permits at least comments passes.
 */
export async function allowsComments(bytes: Uint8Array, password?: string): Promise<boolean> {
  const allowed = await pdfDocumentCache(bytes, password).then(allowedChanges, () => undefined);
  return (allowed ?? ALLOWS.comments) >= ALLOWS.comments;
}

const allowedChange = ({ change, isPureXfa }: Changing) => (isPureXfa ? keepingPages(change) : change);

/**
 * Looks for the marks of PDF/A, PDF/UA and PDF/X in the XMP text; one of them is enough.
 */
const followsStandard = (doc: PDFDocument) => /pdf(a|ua)id:part|GTS_PDFXVersion/.test(readXmpText(doc));

/** A document to change that is then written anew. */
export async function loadForRewriting(bytes: Uint8Array, password?: string): Promise<PDFDocument> {
  const doc = await loadPdfForChange(bytes, password);
  // The converter is fetched only for files with a byte range, and gets the document before any
  // change is made to it.
  const keepComments = hasByteRange(bytes) && (await contributed.converters.deletedComments?.());
  if (keepComments) await keepComments(doc, bytes, password);
  return doc;
}

export async function rewrite(changing: Changing): Promise<SavedChange> {
  const { bytes, password } = changing;
  const doc = await loadForRewriting(bytes, password);
  // Has to start before the change, since it watches for what the change touches. The function it
  // returns must run after the change and before saving, or the outdated pictures and drawings
  // would be written along.
  const dropFormerLooks = watchFormerLooks(doc);
  await allowedChange(changing)(doc);
  const hadDrawing = dropFormerLooks();
  // Asked after the change, so a mark that the change adds or removes already counts.
  const save = followsStandard(doc) && (await contributed.converters.standards?.());
  const saved = save ? await save(doc, bytes, password) : { bytes: await savePdf(doc), lost: [] };
  // Judged by the bytes from before: the rewritten file no longer holds the text document, so they
  // alone can tell that it was there.
  const gone = [...(hadDrawing ? [LOST_DRAWING] : []), ...(holdsTextDocument(bytes) ? [LOST_TEXT_DOCUMENT] : [])];
  return { ...saved, lost: [...saved.lost, ...gone] };
}

export async function append(changing: Changing): Promise<SavedChange> {
  const { bytes: before, password } = changing;
  // An object because the callback below sets it: TypeScript would take a plain variable to be
  // still `false` after the call.
  const file = { isMarked: false };
  const change: Change = (doc) => {
    // Read before the change runs, unlike in `rewrite`: what counts is whether the file was marked
    // when it came in.
    file.isMarked = followsStandard(doc);
    return allowedChange(changing)(doc);
  };
  const bytes = await appendToPdf(before, change, password);
  // Unmarked files skip this converter and report no losses; for marked ones it gets the bytes
  // from before and after and decides on the result.
  const keep = file.isMarked && (await contributed.converters.appendedStandards?.());
  return keep ? keep(bytes, before, password) : { bytes, lost: [] };
}
