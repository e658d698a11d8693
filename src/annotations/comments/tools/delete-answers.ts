/**
 * The engine takes a comment that is deleted on the page off it, and leaves what answered it behind: as notes that nobody sees.
 * Here they go along, and the document notes that the comment was dealt with, as for one that is deleted in the list.
 */

import { PDFRef } from '@cantoo/pdf-lib';
import { loadPdf } from '../../../pdf/document.ts';
import { appendToPdf } from '../../../pdf/incremental-save.ts';
import { pdfName } from '../../../pdf/objects/dict-entries.ts';
import { PdfError } from '../../../pdf/pdf-error.ts';
import type { DeletedDrawing } from '../../../workspace/files/converters.ts';
import { removeThread } from '../../builders/change-annotation.ts';
import { annotationId, listPageAnnotations } from '../../builders/find-annotation.ts';
import { noteComments } from '../../builders/settled-comments.ts';

const ANSWERED = pdfName('IRT');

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
          for (const { dict } of listPageAnnotations(doc, pageIndex)) {
            const answered = dict.get(ANSWERED);
            if (answered instanceof PDFRef && annotationId(answered) === id) removeThread(doc, pageIndex, dict);
          }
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
