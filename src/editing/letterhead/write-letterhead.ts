/** Puts the paper that a dialog has described under the pages, also when the program ended meanwhile. */

import { resampleImage } from '../../pages/compress/resample-image.ts';
import { describePageList } from '../../pages/page-texts.ts';
import { notify } from '../../ui/notify.ts';
import { runReadingTask } from '../../workspace/documents/document-task.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { pagesHidingPaper } from './hidden-paper.ts';
import { applyLetterhead, chosenPages, type LetterheadPages, type Paper } from './letterhead.ts';

interface Letterhead {
  label: string;
  paper: Paper;
  pages: LetterheadPages;
}

/** `onHidden` is given the pages on which nothing of the paper can be seen. */
const writePaper = lastingEdit(
  'letterhead',
  (documentId, { label, paper, pages }: Letterhead, onHidden?: (hidden: number[]) => void) =>
    editDocument(documentId, label, async (doc) => {
      onHidden?.(pagesHidingPaper(doc, chosenPages(doc, pages)));
      await applyLetterhead(doc, { ...paper, pages }, resampleImage);
    }),
);

/** `readPaper` may fetch it, and is asked once. */
export async function writeLetterhead(
  documentId: string,
  label: string,
  pages: LetterheadPages,
  readPaper: () => Promise<Paper>,
): Promise<void> {
  const paper = await runReadingTask(documentId, label, readPaper);
  if (!paper) return;
  let hidden: number[] = [];
  const done = await writePaper(documentId, { label, paper, pages }, (found) => {
    hidden = found;
  });
  if (!done || hidden.length === 0) return;
  notify.info(
    `Auf ${describePageList(hidden)} verdeckt ein Bild, etwa ein Scan, das ganze Blatt. Was darunter liegt, ist dort nicht zu sehen.`,
  );
}
