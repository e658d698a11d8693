/** Comments on real files: a note is added and listed, the file's own comments are known again, XFDF is read. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { addStickyNote, NOTE_COLOR } from '../../../src/annotations/builders/add-annotations.ts';
import { setAnnotationStyle } from '../../../src/annotations/builders/change-annotation.ts';
import { type CommentItem, inThreadOrder } from '../../../src/annotations/comments/comment-item.ts';
import { mergeCommentsFromPdf } from '../../../src/annotations/comments/exchange/merge-comments.ts';
import { importXfdfComments, XfdfError } from '../../../src/annotations/comments/exchange/read-xfdf.ts';
import { writeCommentsXfdf } from '../../../src/annotations/comments/exchange/write-xfdf.ts';
import { listComments } from '../../../src/annotations/comments/list-comments.ts';
import { decodeXmlFile } from '../../../src/formats/text-decoding.ts';
import { createPdf, loadPdf, modifyPdf, savePdf } from '../../../src/pdf/document.ts';
import { appendToPdf } from '../../../src/pdf/incremental-save.ts';
import { PdfError } from '../../../src/pdf/pdf-error.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { hasByteRange } from '../../../src/workspace/documents/file-marks.ts';
import { runJudge } from '../../judges/judge.ts';
import { expectQpdfAccepts } from '../../judges/pdf-judges.ts';
import { NotApplicable, Refused, type SweepStep, UnreadableFile } from '../step.ts';

async function threadsOf(bytes: Uint8Array): Promise<readonly CommentItem[]> {
  const proxy = await openRenderDocument(bytes);
  return listComments(proxy).finally(() => proxy.loadingTask.destroy());
}

/**
 * Unlike threadsOf, this blames the file if it can't be opened. Errors while listing the comments
 * are passed on unchanged.
 */
async function originalThreads(bytes: Uint8Array): Promise<readonly CommentItem[]> {
  const proxy = await openRenderDocument(bytes).catch((error) => {
    throw new UnreadableFile(error.message);
  });
  try {
    // Thrown inside the try, so that the proxy is destroyed on this way out as well.
    if (proxy.isPureXfa) throw new NotApplicable('a dynamic form has no pages to comment on');
    return await listComments(proxy);
  } finally {
    await proxy.loadingTask.destroy();
  }
}

/**
 * Returning never lets this stand in a catch without widening the type of the awaited value.
 * Errors of other kinds go on unchanged and count as failures.
 */
function refuse(error: unknown): never {
  throw error instanceof PdfError || error instanceof XfdfError ? new Refused(error.message) : error;
}

async function validSignatures(bytes: Uint8Array): Promise<number> {
  const { stdout } = await runJudge('pdfsig', ['-nocert', 'a.pdf'], { 'a.pdf': bytes });
  // Splitting at a phrase that occurs n times gives n + 1 pieces: two valid signatures make three
  // pieces, and none leaves one piece and the result 0.
  return stdout.split('Signature is Valid').length - 1;
}

export const addNoteStep: SweepStep = {
  name: 'comments: add a note',
  endings: ['pdf'],
  share: 0.15,
  async run({ bytes }) {
    const before = inThreadOrder(await originalThreads(bytes));
    const contents = 'Prüfung (1)';
    const change = (doc: PDFDocument) => addStickyNote(doc, 0, [50, 100], { color: NOTE_COLOR, contents });
    const isSigned = hasByteRange(bytes);
    // A signature covers ranges of the file's bytes, so a signed file must keep them and gets the
    // note appended. Other files are written anew.
    const saved = await (isSigned ? appendToPdf : modifyPdf)(bytes, change).catch(refuse);

    const after = inThreadOrder(await threadsOf(saved));
    if (!after.some((comment) => comment.contents === contents)) throw new Error('the note is not listed');
    // The note must be added to the list without hiding or doubling a comment: three before means
    // exactly four after.
    if (after.length !== before.length + 1) throw new Error(`${before.length} comments became ${after.length}`);
    // The signatures are counted in the input first. If pdfsig finds none valid there, nothing can
    // be lost, and the step ends without a remark.
    const valid = isSigned ? await validSignatures(bytes) : 0;
    if (valid === 0) return undefined;
    // The number must be the same as before, so one signature turning invalid is enough to fail.
    if ((await validSignatures(saved)) !== valid) throw new Error('pdfsig no longer finds the signatures valid');
    return 'signatures still valid';
  },
};

export const ownCommentsStep: SweepStep = {
  name: 'comments: exchange and restyle the file’s own',
  endings: ['pdf'],
  share: 0.3,
  async run({ name, bytes }) {
    const threads = await originalThreads(bytes);
    if (threads.length === 0) throw new NotApplicable('no comments');
    const doc = await loadPdf(bytes).catch(refuse);
    // The document is offered its own comments, once by way of XFDF and once from a separately
    // loaded copy of the same PDF. Each must be recognised as already there, so both counts of
    // added comments have to be 0.
    const fromXfdf = await importXfdfComments(doc, writeCommentsXfdf(threads, name, doc));
    const fromPdf = await mergeCommentsFromPdf(doc, await loadPdf(bytes));
    if (fromXfdf.added + fromPdf.added > 0)
      throw new Error(`taken for new: ${fromXfdf.added} from XFDF, ${fromPdf.added} from the PDF`);

    // The list counts pages from 1, setAnnotationStyle from 0. The ids come from the list made
    // before the imports, so they must still fit the document afterwards.
    for (const { page, id } of threads) await setAnnotationStyle(doc, page - 1, id, { color: [0, 0.5, 0] });
    const saved = await savePdf(doc);
    // Kind and author in thread order serve as a fingerprint: a lost, added or reordered comment
    // changes it, while the new colour doesn't.
    const texts = (list: readonly CommentItem[]) =>
      inThreadOrder(list)
        .map(({ subtype, author }) => subtype + author)
        .join();
    if (texts(await threadsOf(saved)) !== texts(threads)) throw new Error('the list changed with the colours');
    await expectQpdfAccepts(saved, { original: bytes });
  },
};

export const readXfdfStep: SweepStep = {
  name: 'comments: read XFDF',
  endings: ['xfdf'],
  async run({ bytes }) {
    const doc = await createPdf();
    // XFDF comes without its PDF, so ten blank pages stand in for the pages its comments refer to.
    for (let count = 0; count < 10; count++) doc.addPage();
    const { added } = await importXfdfComments(doc, decodeXmlFile(bytes)).catch(refuse);
    // Reading nothing is no fault here, but then there is nothing to save and compare.
    if (added === 0) throw new NotApplicable('no comment of a kind that is read');
    const saved = await savePdf(doc);
    const listed = inThreadOrder(await threadsOf(saved)).length;
    // The importer's own count is held against what a fresh reading of the saved file lists, so a
    // comment that is reported but not written is noticed.
    if (listed !== added) throw new Error(`${added} comments were reported and ${listed} are listed`);
    // There is no original to compare with, as the document was created here.
    await expectQpdfAccepts(saved);
  },
};
