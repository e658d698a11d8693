/** Splits an open document into tabs or a ZIP file. The document itself stays as it is. */

import { stripExtension, uniqueNamer } from '../../formats/file-names.ts';
import { createZipCollector } from '../../formats/zip.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { breathe } from '../../pdf/pause.ts';
import { notify } from '../../ui/notify.ts';
import { askConfirm } from '../../ui/prompt-store.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { runReadingTask, type TaskContext } from '../../workspace/documents/document-task.ts';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import { downloadBytes } from '../../workspace/files/files.ts';
import { attachmentNames } from '../../workspace/files/open-notices.ts';
import { missingNote } from '../copy-notes.ts';
import { noteStayingText } from '../note-staying-text.ts';
import { openPageCopies } from '../open-page-copies.ts';
import { pageRun } from '../page-range.ts';
import { describePageList } from '../page-texts.ts';
import { splitBySize, splitIntoParts } from './split-document.ts';
import { numberedPartName, type SplitPlan } from './split-plan.ts';

export type SplitOutput = 'tabs' | 'zip';

/** None when the document stays whole, which is said. */
async function makeParts(record: OpenDocument, plan: SplitPlan, progress: TaskContext['onProgress']) {
  const bytes = await currentBytes(record);
  if ('parts' in plan) {
    const parts = await splitIntoParts(
      bytes,
      plan.parts.map(({ pages }) => pages),
      record.password,
      progress,
    );
    // Names are matched by index, so the parts have to come back in the plan's order, one for each
    // entry.
    return parts.map((part, index) => ({ ...part, name: plan.parts[index].name }));
  }
  const parts = await splitBySize(bytes, plan.limit, record.password, progress);
  const tooLarge = parts.filter((part) => part.bytes.length > plan.limit).length;
  // Fewer than two parts means nothing was divided. The empty list lets the caller go on without
  // notes, tabs or a download.
  if (parts.length < 2) {
    notify.info(
      tooLarge
        ? 'Das Dokument hat nur eine Seite; kleiner wird es mit „Komprimieren“.'
        : `Das Dokument ist schon kleiner als ${plan.sizeText} MB und bleibt ganz.`,
    );
    return [];
  }
  // Attachments are looked up only when the first part is the single one over the limit; otherwise
  // the size is put down to the page itself.
  if (tooLarge === 1 && parts[0].bytes.length > plan.limit && (await attachmentNames(record.proxy)).length > 0)
    notify.info('Der erste Teil ist größer, weil er die Anlagen enthält.');
  else if (tooLarge === 1) notify.info('Eine Seite ist allein schon größer und bildet einen eigenen Teil.');
  if (tooLarge > 1) notify.info(`${tooLarge} Seiten sind allein schon größer und bilden eigene Teile.`);
  return parts.map((part, index) => ({ ...part, name: numberedPartName(record.name, index) }));
}

/** Empty unless the person named ranges that leave a gap. */
function leftOutNote(pageCount: number, parts: readonly { pages: readonly number[] }[]): string {
  // A set, since ranges may overlap. With five pages and the parts [0, 1] and [3], the indices 2
  // and 4 are left.
  const taken = new Set(parts.flatMap(({ pages }) => pages));
  const left = pageRun(0, pageCount).filter((index) => !taken.has(index));
  return left.length > 0 ? `In keinem Teil: ${describePageList(left)}.` : '';
}

/** More have to be saved or closed one by one, and opening them takes minutes. */
const MOST_TABS = 50;

async function outputFor(count: number, wanted: SplitOutput, signal: AbortSignal): Promise<SplitOutput | null> {
  // Exactly 50 tabs still open without a question, 51 do not. A ZIP file is never asked about.
  if (wanted === 'zip' || count <= MOST_TABS) return wanted;
  const answer = await askConfirm(
    `${count} Tabs öffnen?`,
    'Jeder Teil ist dann ein eigenes Dokument, das du einzeln speichern musst. In einer ZIP-Datei hast du alle zusammen.',
    [
      { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
      { key: 'tabs', label: 'Als Tabs öffnen' },
      { key: 'zip', label: 'Als ZIP speichern', variant: 'primary' },
    ],
    signal,
  );
  // Whatever is not one of the two outputs counts as a refusal. The answer may also turn wanted
  // tabs into a ZIP file.
  return answer === 'tabs' || answer === 'zip' ? answer : null;
}

/**
 * The parts are made before the question about tabs, because a plan by size has no count until
 * then. Notes on what is left out or missing come next, and only then the tabs or the download.
 */
export function splitDocument(id: string, plan: SplitPlan, wanted: SplitOutput): Promise<void> {
  return runReadingTask(id, 'Teilen', async (record, { signal, onProgress }) => {
    // Opening the parts takes longer than making them.
    const shares = wanted === 'tabs' ? 2 : 1;
    // For 400 parts as tabs, making them moves the progress from 0 to 400 of 800, and opening them
    // covers the rest.
    const parts = await makeParts(record, plan, (done, total) => onProgress(done, shares * total));
    // A cancelled task stops here, before it can ask or show anything more.
    signal.throwIfAborted();
    const output = await outputFor(parts.length, wanted, signal);
    // Declining drops the finished parts: no note appears, no tab opens and nothing is downloaded.
    if (!output) return;
    if (parts.length > 0) {
      const source = await pdfDocumentCache(record.bytes, record.password);
      const missing = missingNote(
        source,
        parts.map(({ pages }) => pages),
      );
      // An empty note is dropped, so that the others share one message and none appears without
      // text.
      const notes = [leftOutNote(source.getPageCount(), parts), missing].filter(Boolean);
      if (notes.length > 0) notify.info(notes.join(' '));
      // A page that goes into several parts is listed once for each of them.
      const going = parts.flatMap(({ pages }) => pages.map((index) => source.getPage(index)));
      // Not awaited, so the output does not wait for this check.
      void noteStayingText(going, parts);
    }
    if (output === 'tabs') {
      await openPageCopies(record, parts, (done, total) => onProgress(total + done, 2 * total));
    } else if (parts.length > 0) {
      // One namer serves the whole archive, because names in a plan may repeat.
      const unique = uniqueNamer([], String);
      const archive = createZipCollector();
      for (const { name, bytes } of parts) {
        archive.add({ name: unique(name), bytes });
        await breathe();
      }
      // The archive is finished only after the last part was added. Akte.pdf becomes "Akte
      // (geteilt).zip".
      await downloadBytes(`${stripExtension(record.name)} (geteilt).zip`, archive.finish());
      notify.ok(`${parts.length === 1 ? '1 Teil wird' : `${parts.length} Teile werden`} als ZIP heruntergeladen.`);
    }
  });
}
