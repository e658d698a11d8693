/**
 * Runs an export as a task of its document and hands out the file. The state lives here and not in the panel, so that
 * a long export goes on while the person looks at another tab.
 */

import { COMMENTS_TO_OPEN, inThreadOrder } from '../../annotations/comments/comment-item.ts';
import { listComments } from '../../annotations/comments/list-comments.ts';
import { stripExtension } from '../../formats/file-names.ts';
import { parsePageRange } from '../../pages/page-range.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { createStore } from '../../ui/create-store.ts';
import { errorMessage } from '../../ui/error-message.ts';
import { notify } from '../../ui/notify.ts';
import { documentStore, getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { runReadingTask } from '../../workspace/documents/document-task.ts';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import { openFinding } from '../../workspace/documents/open-drafts.ts';
import { downloadBytes } from '../../workspace/files/files.ts';
import { type ExportedFile, type ExportJob, ExportRefusal } from '../export-job.ts';

interface ExportState {
  /** There while an export waits or runs. */
  running?: AbortController;
  /** 0 to 1; undefined while the amount isn't known. */
  progress?: number;
  /** Why the last export gave no file. */
  errors?: readonly string[];
  changes?: ExportedFile['changes'];
  /** The pages that were typed; none for all. */
  pageText?: string;
}

/** By document id. */
export const exportStore = createStore<Record<string, ExportState | undefined>>(() => ({}));

/** The typed pages stay, whatever an export does. */
function setExportState(id: string, state: ExportState): void {
  const pageText = state.pageText ?? exportStore.getState()[id]?.pageText;
  if (getDocument(id)) exportStore.setState({ [id]: { ...state, pageText } });
}

documentStore.subscribe(() => {
  const states = Object.entries(exportStore.getState());
  const closed = states.filter(([id]) => !getDocument(id));
  if (closed.length === 0) return;
  for (const [, state] of closed) state?.running?.abort();
  exportStore.setState(Object.fromEntries(states.filter(([id]) => getDocument(id))), true);
});

export function setPageText(id: string, pageText: string): void {
  setExportState(id, { ...exportStore.getState()[id], pageText });
}

export function showExportErrors(id: string, ...errors: string[]): void {
  setExportState(id, { ...exportStore.getState()[id], errors, changes: undefined });
}

function selectedPages(pageText: string, count: number): number[] {
  try {
    const indexes = pageText.trim()
      ? parsePageRange(pageText, count)
      : Array.from({ length: count }, (_, index) => index);
    return indexes.map((index) => index + 1);
  } catch (error) {
    throw new ExportRefusal(errorMessage(error));
  }
}

/** Pictures show no text that the pages don't. */
const isText = ({ type }: Blob) => !type.startsWith('image/') && type !== 'application/zip';

/** Says what a tool has found and the document doesn't hold yet: the file lacks it, too. */
function missingNote(id: string, blob: Blob): string | undefined {
  const finding = isText(blob) && openFinding(id);
  return finding ? `${finding.text} In der exportierten Datei fehlt er auch.` : undefined;
}

const COMMENTS_NOTE =
  'Was in den Kommentaren steht, ist nicht in der Datei. Die Kommentarliste exportiert es als Tabelle oder PDF.';

const BLACKENED_NOTE =
  'Im PDF steht unter deckenden Flächen noch Text. In der exportierten Datei ist er offen zu lesen.';

const MARKED_NOTE =
  'Die Schwärzungen sind erst markiert. In der exportierten Datei ist der Text darunter offen zu lesen.';

/** Their marks are on the pages, but only a PDF has what is written in them. */
async function losesComments({ proxy }: OpenDocument, { pageNumbers }: ExportJob, blob: Blob): Promise<boolean> {
  if (!isText(blob) || blob.type === 'application/pdf') return false;
  const comments = inThreadOrder(await listComments(proxy).catch(() => []));
  return comments.some(
    ({ page, subtype, contents }) => contents && pageNumbers.includes(page) && COMMENTS_TO_OPEN.includes(subtype),
  );
}

async function showsBlackenedText(job: ExportJob, blob: Blob): Promise<boolean> {
  if (!isText(blob) || blob.type === 'application/pdf') return false;
  const { showsCoveredText } = await import('../text-copy/covered-note.ts');
  return showsCoveredText(job);
}

/** Whoever takes marks for the redaction would hand out what lies below; most formats don't even show them. */
async function noteMarked(id: string, job: ExportJob, blob: Blob): Promise<void> {
  if (!isText(blob)) return;
  const { applyingNow, redactionMarksOf } = await import('../../protection/redaction/panel/mark-commands.ts');
  const rows = await redactionMarksOf(job).then(
    (overview) => overview.rows,
    () => [],
  );
  if (rows.some(({ pageNumber }) => job.pageNumbers.includes(pageNumber))) notify.info(MARKED_NOTE, applyingNow(id));
}

/** A PDF takes along what was cropped away, and nobody sees it there. */
async function croppedNote(
  { bytes, password, pageNumbers, signal }: ExportJob,
  blob: Blob,
): Promise<string | undefined> {
  if (blob.type !== 'application/pdf') return undefined;
  const { croppedWarning } = await import('../../protection/sanitising/cropped-text.ts');
  return pdfDocumentCache(bytes, password)
    .then((doc) =>
      croppedWarning(
        pageNumbers.map((number) => doc.getPage(number - 1)),
        signal,
      ),
    )
    .catch(() => undefined);
}

/** Looking through long documents takes a while, for which the person needn't wait: the file is out. */
async function noteHidden(id: string, job: ExportJob, blob: Blob): Promise<void> {
  await noteMarked(id, job, blob);
  if (await showsBlackenedText(job, blob)) notify.info(BLACKENED_NOTE);
  const cropped = await croppedNote(job, blob);
  if (cropped) notify.info(cropped);
}

/** An empty `pageText` stands for all pages. */
export async function runExport(
  id: string,
  label: string,
  pageText: string,
  makeFile: (job: ExportJob, record: OpenDocument) => Promise<ExportedFile>,
): Promise<void> {
  const running = new AbortController();
  const { signal } = running;
  setExportState(id, { running });
  const outcome = await runReadingTask(id, label, async (record): Promise<ExportState | undefined> => {
    try {
      signal.throwIfAborted();
      const job: ExportJob = {
        pageNumbers: selectedPages(pageText, record.proxy.numPages),
        bytes: await currentBytes(record),
        password: record.password,
        shown: record.proxy,
        baseName: stripExtension(record.name),
        signal,
        onProgress: (progress) => setExportState(id, { running, progress }),
      };
      const { name, blob, notice, changes } = await makeFile(job, record);
      signal.throwIfAborted();
      await downloadBytes(name, blob);
      if (notice) notify[notice.tone](notice.text);
      const missing = missingNote(id, blob);
      if (missing) notify.info(missing);
      if (await losesComments(record, job, blob)) notify.info(COMMENTS_NOTE);
      void noteHidden(id, job, blob);
      return { changes };
    } catch (error) {
      // Of an export that ends with its document, the task tells.
      if (signal.aborted && getDocument(id)) return undefined;
      // A scan has no tables until its text is taken over.
      const finding = openFinding(id);
      if (error instanceof ExportRefusal) return { errors: [...error.reasons, ...(finding ? [finding.text] : [])] };
      throw error;
    }
  });
  setExportState(id, outcome ?? {});
}
