/** Asks for returned files and reads their comments in; offers a document's comments as files. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { stripExtension } from '../../../formats/file-names.ts';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { isCertificateProtection } from '../../../pdf/encryption/protection-record.ts';
import { notify } from '../../../ui/notify.ts';
import { getDocument, isConfidential, type OpenDocument } from '../../../workspace/documents/document-store.ts';
import { GivenUpError, runReadingTask } from '../../../workspace/documents/document-task.ts';
import { commitAnnotations } from '../../../workspace/documents/edit-document.ts';
import { hasByteRange } from '../../../workspace/documents/file-marks.ts';
import { downloadBytes, readFileBytes } from '../../../workspace/files/files.ts';
import { openDocumentBytes, withoutCertificateLock } from '../../../workspace/files/open-document.ts';
import { pickFiles } from '../../../workspace/files/pick-files.ts';
import { recallComments } from '../../builders/settled-comments.ts';
import { editComments } from '../comment-commands.ts';
import { listComments } from '../list-comments.ts';
import { buildCommentSummaryPdf, writeCommentsCsv } from './comment-reports.ts';
import { compareReturned } from './compare-returned.ts';
import { type CommentFile, importCommentFiles } from './import-files.ts';
import { type CommentImportResult, describeCommentImport } from './import-result.ts';
import { withMarkedWords } from './marked-words.ts';
import { pageLooks } from './match-pages.ts';
import { describeUnsure } from './unsure-places.ts';
import { notInXfdf, writeCommentsXfdf } from './write-xfdf.ts';

/** A file that can't be read or unlocked goes on without bytes, and is named among the unreadable ones. */
async function readReturnedFile(file: File): Promise<CommentFile> {
  // One catch covers both steps, so a failed read and a failed unlocking end the same way.
  const unlocked = await readFileBytes(file)
    .then((bytes) => withoutCertificateLock(file.name, bytes))
    .catch(() => null);
  return { name: file.name, bytes: unlocked?.bytes ?? new Uint8Array() };
}

/** What it was opened with, and what its copies are saved with. */
function passwordsOf({ password, protection }: OpenDocument): string[] {
  // Protection by certificate has no user password that could be tried on a copy.
  const saved = isCertificateProtection(protection) ? undefined : protection?.userPassword;
  // The opening password comes first. When both are the same, the set leaves one: 'a' and 'a'
  // become ['a'].
  return [...new Set([password, saved])].filter((known) => known !== undefined);
}

/** One undoable step; `alsoChange` joins it. */
export async function importComments(
  documentId: string,
  label: string,
  alsoChange?: (doc: PDFDocument, result: CommentImportResult) => void,
): Promise<void> {
  const picked: CommentFile[] = [];
  for (const { file } of await pickFiles({ kinds: ['pdf', 'formdata'] })) picked.push(await readReturnedFile(file));
  // Looked up after the picker has closed, since the document may have been closed while it was
  // open.
  const record = getDocument(documentId);
  if (picked.length === 0 || !record) return;
  // The questions about moved or changed pages are asked here, before anything is edited. The
  // result is undefined when the document was closed and empty when each file was skipped; both
  // end the import.
  const files = await compareReturned(documentId, label, picked, passwordsOf(record));
  if (files?.length) await readIn(documentId, label, files, alsoChange);
}

/**
 * Runs the import as one edit and reports it. The button in the notice calls it again with
 * `withSettled`, so that comments already dealt with come in after all.
 */
async function readIn(
  documentId: string,
  label: string,
  files: readonly CommentFile[],
  alsoChange?: (doc: PDFDocument, result: CommentImportResult) => void,
  withSettled = false,
): Promise<void> {
  // Looked up again because questions, or the time until someone presses the button in the notice,
  // lie between.
  const record = getDocument(documentId);
  if (!record) return;
  // Assigned inside the edit. It is read below only when the edit went through or gave up for want
  // of changes, and in both cases the assignment has happened.
  let result!: Awaited<ReturnType<typeof importCommentFiles>>;
  let isUnchanged = false;
  const isDone = await editComments(documentId, label, async (doc) => {
    const { bytes } = getDocument(documentId) ?? record;
    // Must come before the import, which decides what is settled here from what it finds in `doc`.
    if (hasByteRange(bytes)) await recallComments(doc, bytes, record.password);
    result = await importCommentFiles(doc, files, passwordsOf(record), withSettled);
    alsoChange?.(doc, result);
    // With `alsoChange` the edit counts as a change even when no comment was added.
    isUnchanged = result.added === 0 && !alsoChange;
    // Throwing ends the edit without an undo step. The flag is set beforehand, so that this exit
    // can be told from a real failure.
    if (isUnchanged) throw new GivenUpError();
  });
  // Any other edit that didn't finish stops here, since `result` may not have been set.
  if (!isDone && !isUnchanged) return;
  // Unreadable files or left-out kinds make it an error only if nothing came in; otherwise they
  // are named in the ordinary notice.
  const hasFailed = result.added === 0 && (result.unreadable?.length || result.leftOut?.size);
  // Uses the same files with the places already found, so the person isn't asked about the pages a
  // second time.
  const takeAll = { label: 'Doch übernehmen', run: () => void readIn(documentId, label, files, alsoChange, true) };
  if (result.unsure.length > 0) notify.lasting(describeUnsure(result.unsure));
  notify[hasFailed ? 'error' : 'ok'](describeCommentImport(result), result.hasSettled ? takeAll : undefined);
}

/**
 * All three formats start from the same list of threads; they differ in what is added to it and in
 * where the result goes.
 */
export async function exportComments(documentId: string, format: 'csv' | 'xfdf' | 'summary'): Promise<void> {
  // What was just highlighted or drawn belongs in the file too.
  await commitAnnotations(documentId);
  await runReadingTask(documentId, 'Kommentare exportieren', async (record, { signal }) => {
    const { name, proxy, bytes, password } = record;
    const listed = await listComments(proxy);
    // The table and the summary are made for reading, so highlights without a text get the words
    // they mark. XFDF is read in again as comments and takes the list as it is.
    const threads = format === 'xfdf' ? listed : await withMarkedWords(proxy, listed);
    // Checked after each longer step, so that a cancelled export neither downloads nor opens
    // anything.
    signal.throwIfAborted();
    const base = stripExtension(name);
    if (format === 'csv')
      await downloadBytes(`${base} Kommentare.csv`, writeCommentsCsv(threads), 'text/csv;charset=utf-8');
    else if (format === 'xfdf') {
      const doc = await pdfDocumentCache(bytes, password);
      // A page that can't be read must not keep the comments from leaving.
      const looks = await pageLooks({ doc, proxy }).catch(() => []);
      signal.throwIfAborted();
      const xfdf = writeCommentsXfdf(threads, name, doc, looks);
      await downloadBytes(`${base}.xfdf`, xfdf, 'application/vnd.adobe.xfdf');
      // Named after the download, because the file is still useful without these comments.
      const missing = notInXfdf(threads);
      if (missing.length > 0) notify.info(`Nicht in der XFDF-Datei: ${missing.join(', ')}.`);
    } else {
      const summary = await buildCommentSummaryPdf(name, threads);
      signal.throwIfAborted();
      // Opens as an unsaved document and inherits the confidentiality of the one it was drawn
      // from.
      await openDocumentBytes(`${base} Kommentare.pdf`, summary, { dirty: true, confidential: isConfidential(record) });
    }
  });
}
