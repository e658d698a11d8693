/** What the accessibility panel does with the open document. */

import { stripExtension } from '../../formats/file-names.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { runningLinesFor } from '../../pdf/text/page-blocks.ts';
import { notify } from '../../ui/notify.ts';
import { getDocument, isConfidential, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { documentTaskQueue, runReadingTask } from '../../workspace/documents/document-task.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { readConformanceClaims } from '../conformance-claims.ts';
import { checkedBytes } from '../evidence/checked-bytes.ts';
import type { TaggingCounts } from '../tagging/auto-tag.ts';
import { readTextAhead } from '../text-ahead.ts';
import { checkAccessibility } from './check-accessibility.ts';
import type { CheckItem } from './check-item.ts';
import { type FigureEntry, listFigures } from './figures.ts';
import { markPdfUa } from './mark-pdf-ua.ts';
import { repairAccessibility } from './repair-accessibility.ts';
import { walkStructTree } from './struct-tree.ts';

export interface AccessibilityState {
  items: CheckItem[];
  figures: FigureEntry[];
  claimsPdfUa: boolean;
}

export async function readAccessibility(
  { id, bytes, password, proxy }: Pick<OpenDocument, 'id' | 'bytes' | 'password' | 'proxy'>,
  signal: AbortSignal,
): Promise<AccessibilityState> {
  // A version that the next edit is about to replace isn't worth checking.
  await documentTaskQueue.get(id);
  signal.throwIfAborted();
  // Tagging needs all the text, which the engine can read while the file is parsed and the person reads the findings.
  // The engine's own types still call the map a record.
  const marks = (await proxy.getMarkInfo()) as Map<string, boolean> | null;
  if (!marks?.get('Marked')) {
    // First, or tagging couldn't begin before the engine has worked its way to the pages that these are taken from.
    void runningLinesFor(proxy);
    readTextAhead(proxy, signal);
  }
  const doc = await pdfDocumentCache(bytes, password);
  const tree = walkStructTree(doc);
  return {
    items: await checkAccessibility({ doc, proxy }, signal, tree),
    figures: listFigures(doc, tree),
    claimsPdfUa: readConformanceClaims(doc).some((claim) => claim.startsWith('PDF/UA')),
  };
}

export async function repairFindings(id: string, findings: readonly string[]): Promise<void> {
  let counts: TaggingCounts | undefined;
  const isDone = await editDocument(id, 'Barrierefreiheit verbessern', async (doc, context) => {
    // Taken only now: the text must be that of these bytes, and other edits may have come first.
    const record = getDocument(id);
    if (record) counts = await repairAccessibility(doc, record, findings, context);
  });
  if (!isDone) return;
  notify.ok(
    counts
      ? `Getaggt: ${counts.blocks} Absätze und Überschriften, ${counts.figures} Abbildungen, ${counts.annotations} Links und Felder. Prüfe die Reihenfolge und ergänze Alternativtexte.`
      : 'Behoben. Die Prüfung läuft erneut.',
  );
}

export async function markOpenDocument(id: string): Promise<void> {
  if (await editDocument(id, 'Als PDF/UA kennzeichnen', markPdfUa)) notify.ok('Als PDF/UA-1 gekennzeichnet.');
}

/** `items` are the findings for the bytes of this very record. */
export function openAccessibilityReport(record: OpenDocument, items: readonly CheckItem[]) {
  const { id, name } = record;
  return runReadingTask(id, 'Prüfbericht Barrierefreiheit', async (_, { signal }) => {
    const { writeAccessibilityReport } = await import('../evidence/accessibility-report.ts');
    const report = await writeAccessibilityReport(name, await checkedBytes(record), items);
    signal.throwIfAborted();
    await openDocumentBytes(`Prüfbericht Barrierefreiheit ${stripExtension(name)}.pdf`, report, {
      dirty: true,
      confidential: isConfidential(record),
    });
  });
}
