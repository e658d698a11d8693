/**
 * The engine takes a comment that is deleted on the page off it, and leaves what answered it behind: as notes that nobody sees.
 * Here they go along, and the document notes that the comment was dealt with, as for one that is deleted in the list.
 * Nobody can be asked at this point, so answers that are locked stay, as notes of their own.
 */

import { type PDFDict, type PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { ANNOT_FLAGS, annotFlags } from '../../../pdf/annotations/annotation-look.ts';
import { loadPdf } from '../../../pdf/document.ts';
import { appendToPdf } from '../../../pdf/incremental-save.ts';
import { pdfName } from '../../../pdf/objects/dict-entries.ts';
import { PdfError } from '../../../pdf/pdf-error.ts';
import type { DeletedDrawing } from '../../../workspace/files/converters.ts';
import { setEntries } from '../../appearances/annotation-entries.ts';
import { removeThread, threadOf } from '../../builders/change-annotation.ts';
import { annotationId, listPageAnnotations } from '../../builders/find-annotation.ts';
import { noteComments } from '../../builders/settled-comments.ts';
import { isLocked } from '../locked-comments.ts';

const ANSWERED = pdfName('IRT');

function standAlone(annot: PDFDict): void {
  setEntries(annot, { IRT: undefined, RT: undefined, F: annotFlags(annot) & ~ANNOT_FLAGS.hidden });
}

function removeAnswers(doc: PDFDocument, pageIndex: number, id: string): void {
  const answersNow = () =>
    listPageAnnotations(doc, pageIndex).flatMap(({ dict }) => {
      const answered = dict.get(ANSWERED);
      return answered instanceof PDFRef && annotationId(answered) === id ? [dict] : [];
    });
  for (const answer of answersNow()) threadOf(doc, pageIndex, answer).filter(isLocked).forEach(standAlone);
  for (const answer of answersNow()) removeThread(doc, pageIndex, answer);
}

/** `deleted` are the comments that the engine has just taken out of `bytes`; `before` is the file that had them. */
export async function deleteAnswers(
  bytes: Uint8Array,
  deleted: readonly DeletedDrawing[],
  before: { bytes: Uint8Array; password?: string },
): Promise<Uint8Array> {
  const { password } = before;
  try {
    const earlier = await loadPdf(before.bytes, password);
    return await appendToPdf(
      bytes,
      (doc) => {
        for (const { id, pageIndex } of deleted) {
          noteComments(doc, [pageIndex], earlier);
          removeAnswers(doc, pageIndex, id);
        }
      },
      password,
    );
  } catch (error) {
    // The comment itself is gone all the same.
    if (error instanceof PdfError) return bytes;
    throw error;
  }
}
