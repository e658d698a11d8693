/** What leads out of the comparison: to a change in the document, and to the report. */

import { stripExtension } from '../../formats/file-names.ts';
import { notify } from '../../ui/notify.ts';
import { viewReady } from '../../viewer/search/open-search-hit.ts';
import { findInView, goToPage } from '../../viewer/view-commands.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { type CompareReport, writeCompareReport } from './compare-report.ts';
import type { TextChange } from './text-changes.ts';

const SEARCHED_WORDS = 6;

/** `isNew` says which of the two versions the document is. */
export async function jumpToChange(documentId: string, change: TextChange, isNew: boolean): Promise<void> {
  const [page, words] = isNew ? [change.pageB, change.after] : [change.pageA, change.before];
  if (!page) {
    notify.info(`Diese Stelle gibt es nur in der ${isNew ? 'ursprünglichen' : 'anderen'} Fassung.`);
    return;
  }
  documentStore.getState().patch(documentId, { tool: null, page });
  if (!(await viewReady(documentId))) return;
  goToPage(documentId, page);
  const text = (change.kind !== 'formatted' && words) || `${change.lead ?? ''} ${change.context}`;
  const query = text.trim().split(/\s+/, SEARCHED_WORDS).join(' ');
  if (query) findInView(documentId, { query });
}

/** The report quotes both versions, so it is `confidential` when one of them is. */
export async function openCompareReport(
  report: CompareReport,
  confidential: boolean,
  signal: AbortSignal,
): Promise<void> {
  const bytes = await writeCompareReport(report);
  signal.throwIfAborted();
  await openDocumentBytes(`Änderungsbericht ${stripExtension(report.before)}.pdf`, bytes, {
    dirty: true,
    confidential,
  });
}
