/** One new PDF from the pages of several. */

import { stripExtension } from '../../formats/file-names.ts';
import { listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { dropInvoiceEntries } from '../../pdf/metadata/invoice-entries.ts';
import { hasRedactedPage } from '../../pdf/metadata/title-from-name.ts';
import { entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { errorMessage } from '../../ui/error-message.ts';
import type { RunContext } from '../../ui/use-run.ts';
import { attachmentsNote, missingNote, scriptsNote } from '../copy-notes.ts';
import { markedNote } from '../note-staying-text.ts';
import { tagCopier } from '../operations/copy-tags.ts';
import { insertPagesFrom, loadPageSource } from '../operations/insert-pages.ts';
import { numberInvoices } from '../operations/several-invoices.ts';

const NO_TAGS = 'Die Tags für Screenreader fehlen im neuen PDF, weil nicht alle Dateien welche haben.';

const NAMES_STAY =
  'Die Lesezeichen heißen wie die Dateien. Enthält der Name einer geschwärzten Datei Geschwärztes, dann benenne ihr Lesezeichen um.';

interface MergeFile {
  bytes: Uint8Array;
  password?: string;
  name?: string;
  /** Indices; all pages when absent. */
  pages?: readonly number[];
}

interface MergeOptions extends Partial<RunContext> {
  bookmarkPerFile?: boolean;
  /** Takes a sentence on what the result isn't, if there is one. */
  note?: (text: string) => void;
}

/**
 * Appends the chosen pages of one file after another to an empty PDF. A file that can't be loaded
 * rejects the whole merge, with its name in front of the message if it has one.
 */
export async function mergePdfs(
  files: readonly MergeFile[],
  { bookmarkPerFile = false, signal, report, note }: MergeOptions = {},
): Promise<Uint8Array> {
  const merged = await createPdf();
  const tags = tagCopier(merged);
  // A set, so a note that several files cause is given once. Empty strings get in as well and are
  // skipped at the end.
  const missing = new Set<string>();
  const languages = new Set<string>();
  for (const [done, { bytes, password, name, pages }] of files.entries()) {
    // Counts the files already done: with four files it reports 0, 0.25, 0.5 and 0.75.
    report?.(done / files.length, name);
    const source = await loadPageSource(bytes, password).catch((cause) => {
      throw name ? new Error(`${name}: ${errorMessage(cause)}`, { cause }) : cause;
    });
    const bookmark = bookmarkPerFile ? stripExtension(name ?? '') || 'Dokument' : undefined;
    const indices = pages ?? source.doc.getPageIndices();
    missing.add(scriptsNote(merged, source.doc));
    languages.add(decodePdfText(entryAt(source.doc.catalog, 'Lang')));
    if (bookmark && (await hasRedactedPage(indices.map((index) => source.doc.getPage(index))))) missing.add(NAMES_STAY);
    await insertPagesFrom(merged, source, indices, undefined, { bookmark, tags });
    missing.add(missingNote(source.doc, [indices]));
    // Gives way between files, so that an abort can arrive and be seen on the next line. Within a
    // file the signal isn't checked here.
    await breathe();
    signal?.throwIfAborted();
  }
  // Follows the last insertion, as the copier collects from all files, and precedes the language
  // check below.
  if (tags.finish()) missing.add(NO_TAGS);
  // Tagged files have brought theirs along.
  const [language] = languages;
  // Set only when the files agree: "de" twice leaves one entry, "de" and "en" leave two and no
  // language is set.
  if (languages.size === 1 && language && !merged.catalog.has(pdfName('Lang'))) merged.setLanguage(language);
  const severalInvoices = numberInvoices(merged);
  if (severalInvoices) dropInvoiceEntries(merged);
  missing.add(severalInvoices);
  // Runs before saving, so the caller has every sentence by the time the bytes arrive.
  for (const text of [markedNote(merged.getPages()), attachmentsNote(listEmbeddedFiles(merged)), ...missing])
    if (text) note?.(text);
  return savePdf(merged);
}
