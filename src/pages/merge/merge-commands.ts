/** Makes one PDF or a portfolio of the merge dialog's rows and opens it. A failure leaves the dialog as it is. */

import { dialogStore } from '../../ui/dialog-store.ts';
import { errorMessage } from '../../ui/error-message.ts';
import { notify } from '../../ui/notify.ts';
import type { RunContext } from '../../ui/use-run.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { chosenPages, type MergeItem, totalPages } from './merge-items.ts';
import { mergePdfs } from './merge-pdfs.ts';
import { buildPortfolio } from './portfolio.ts';

/** True when the document is open. */
async function openResult(
  name: string,
  items: readonly MergeItem[],
  making: Promise<Uint8Array>,
  failure: string,
  signal: AbortSignal,
) {
  // The dialog closes only at the end of this block, so an error from making or opening leaves it
  // and its rows in place.
  try {
    const bytes = await making;
    // buildPortfolio is given no signal and finishes even after an abort; its result is dropped
    // here before a document opens.
    signal.throwIfAborted();
    // One confidential row is enough to make the whole result confidential.
    await openDocumentBytes(name, bytes, { dirty: true, confidential: items.some(({ confidential }) => confidential) });
    if (!signal.aborted) dialogStore.getState().close();
    return true;
  } catch (error) {
    // After an abort any error ends silently, with neither a log entry nor a notice.
    if (signal.aborted) return false;
    console.error(error);
    notify.error(`${failure} ${errorMessage(error)}`);
    return false;
  }
}

export async function openMerged(
  items: readonly MergeItem[],
  bookmarkPerFile: boolean,
  { signal, report }: RunContext,
): Promise<void> {
  // Rows without `pdf` must not get here; the dialog keeps them out through mergeObstacles. A
  // blank range becomes undefined, which mergePdfs takes as all pages.
  const files = items.map((item) => ({
    bytes: item.pdf!,
    name: item.name,
    pages: item.range.trim() ? chosenPages(item).pages : undefined,
  }));
  const sentences = [`${items.length} Dateien mit ${totalPages(items)} Seiten zusammengeführt.`];
  // Notes are pushed while merging runs, so the sentences may be joined only after openResult has
  // waited for it.
  const merging = mergePdfs(files, { bookmarkPerFile, signal, report, note: (text) => sentences.push(text) });
  if (await openResult('Zusammengeführt.pdf', items, merging, 'Zusammenführen hat nicht geklappt.', signal)) {
    notify.ok(sentences.join(' '));
  }
}

export async function openPortfolio(items: readonly MergeItem[], signal: AbortSignal): Promise<void> {
  // Takes the bytes as picked, not `pdf`, and ignores the ranges.
  const files = items.map(({ name, fileBytes, modified }) => ({ name, bytes: fileBytes, modified }));
  await openResult(
    'Portfolio.pdf',
    items,
    buildPortfolio(files, 'Portfolio'),
    'Das Portfolio ließ sich nicht erstellen.',
    signal,
  );
}
