/** The steps of a review round. */

import { safeFileName, stripExtension } from '../../formats/file-names.ts';
import { notify } from '../../ui/notify.ts';
import { runDocumentTask } from '../../workspace/documents/document-task.ts';
import { downloadBytes } from '../../workspace/files/files.ts';
import { bytesForSaving } from '../../workspace/files/saving/bytes-for-saving.ts';
import { settleDrafts } from '../../workspace/files/saving/settle-drafts.ts';
import { currentAuthor } from '../../workspace/settings/settings.ts';
import { noteComments } from '../builders/settled-comments.ts';
import { editComments } from '../comments/comment-commands.ts';
import { importComments } from '../comments/exchange/exchange-commands.ts';
import {
  deleteReviewRound,
  markReviewReturns,
  type ReviewRound,
  readReviewRound,
  startReviewRound,
  writeReviewRound,
} from './review-round.ts';

/** `day` is "2026-03-05", or empty for no due date. */
export async function startReview(
  documentId: string,
  names: readonly string[],
  day: string,
  note: string,
): Promise<void> {
  // Without a zone the time is local, so the whole due day still counts. An empty day gives
  // "T23:59:59", an invalid date whose time is NaN, and that becomes null.
  const end = new Date(`${day}T23:59:59`);
  const due = Number.isNaN(end.getTime()) ? null : end;
  const isDone = await editComments(documentId, 'Prüfung starten', (doc) => {
    startReviewRound(doc, currentAuthor(), names, due, note);
    // They go out with the copies.
    noteComments(doc);
  });
  // Said only once the edit went through.
  if (isDone) notify.ok('Prüfung gestartet. Schick jetzt das Prüfexemplar an die Teilnehmenden.');
}

/** Offers the document as saving would write it, named "Vertrag (remark).pdf". True once it was offered. */
export async function downloadCopy(documentId: string, label: string, remark: string): Promise<boolean | undefined> {
  // Drafts are settled before the bytes are made; if that fails, nothing is offered.
  if (!(await settleDrafts(documentId))) return false;
  return runDocumentTask(documentId, label, async (record) => {
    const bytes = await bytesForSaving(record);
    // Without bytes there is no download and the result is false, which keeps the callers from
    // preparing a mail about a file that nobody has.
    if (bytes) await downloadBytes(`${stripExtension(record.name)} (${safeFileName(remark)}).pdf`, bytes);
    return !!bytes;
  });
}

export function readReturns(documentId: string, shown: ReviewRound): Promise<void> {
  // The round in the document comes first; `shown` stands in when the document holds none, and is
  // then written into it. Authors are matched to participants by name, and receipts already noted
  // keep their time, so the same copy can be read in twice.
  return importComments(documentId, 'Rückläufer einlesen', (doc, { authors }) =>
    writeReviewRound(doc, markReviewReturns(readReviewRound(doc) ?? shown, authors)),
  );
}

/**
 * Takes only the round's entry out of the catalog; this step touches no comments.
 */
export function endReview(documentId: string): Promise<true | undefined> {
  return editComments(documentId, 'Prüfung beenden', deleteReviewRound);
}
