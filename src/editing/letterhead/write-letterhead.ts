/** Puts the paper that a dialog has described under the pages, also when the program ended meanwhile. */

import { resampleImage } from '../../pages/compress/resample-image.ts';
import { runReadingTask } from '../../workspace/documents/document-task.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { applyLetterhead, type LetterheadPages, type Paper } from './letterhead.ts';

interface Letterhead {
  label: string;
  paper: Paper;
  pages: LetterheadPages;
}

const writePaper = lastingEdit('letterhead', (documentId, { label, paper, pages }: Letterhead) =>
  editDocument(documentId, label, (doc) => applyLetterhead(doc, { ...paper, pages }, resampleImage)),
);

/** `readPaper` may fetch it, and is asked once. */
export async function writeLetterhead(
  documentId: string,
  label: string,
  pages: LetterheadPages,
  readPaper: () => Promise<Paper>,
): Promise<void> {
  const paper = await runReadingTask(documentId, label, readPaper);
  if (paper) await writePaper(documentId, { label, paper, pages });
}
