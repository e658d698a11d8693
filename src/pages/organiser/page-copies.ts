/** The organiser's commands that read pages: the page clipboard, extracts, print layouts and the search for blank ones. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { stripExtension } from '../../formats/file-names.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { notify } from '../../ui/notify.ts';
import { askConfirm } from '../../ui/prompt-store.ts';
import { forPointer } from '../../ui/taps.ts';
import { getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { runReadingTask } from '../../workspace/documents/document-task.ts';
import { commitAnnotations, currentBytes } from '../../workspace/documents/edit-document.ts';
import { downloadBytes } from '../../workspace/files/files.ts';
import { resampleImage } from '../compress/resample-image.ts';
import { extractNotes, insertionNote, pastingNote, printLayoutNote } from '../copy-notes.ts';
import { bleedNote } from '../format/bleed-note.ts';
import { picturesNote } from '../format/outside/pictures-note.ts';
import { makeBooklet, makeNUp } from '../format/print-layouts.ts';
import { confirmLostRestrictions, originOf } from '../lost-restrictions.ts';
import { markedNote, noteStayingText } from '../note-staying-text.ts';
import { openPageCopies } from '../open-page-copies.ts';
import { extractPages, loadPageSource } from '../operations/insert-pages.ts';
import { describePageList } from '../page-texts.ts';
import { findBlankPagesBeneathMarks } from './blank-pages.ts';
import type { Organiser } from './organiser-store.ts';
import { copiedPages, keepCopied } from './page-clipboard.ts';
import { type CopiedPages, insertCopied, removeCopied } from './page-edits.ts';
import { selectOnly } from './selection.ts';

/** True when it went well. */
async function withExtract(
  { documentId, inTurn }: Organiser,
  label: string,
  pages: number[],
  use: (bytes: Uint8Array, pages: number[], record: OpenDocument, source: PDFDocument) => unknown,
  options?: Parameters<typeof extractPages>[3],
): Promise<boolean> {
  // Set as the very last step: a task that is aborted or throws on the way leaves it false.
  let done = false;
  // The inner `pages`, handed over by inTurn, hide the caller's list. Whatever runs in the turn
  // has to use these.
  await inTurn({ pages }, ({ pages }) =>
    runReadingTask(documentId, label, async (record, { signal }) => {
      // Source and extract come from the same bytes, so the page indices fit both. `use` gets the
      // whole source to look up what the extract leaves behind.
      const current = await currentBytes(record);
      const source = await pdfDocumentCache(current, record.password);
      const bytes = await extractPages(current, pages, record.password, options);
      // The last chance to stop: after this, `use` changes the clipboard, opens a tab or starts a
      // download.
      signal.throwIfAborted();
      await use(bytes, pages, record, source);
      done = true;
    }),
  );
  return done;
}

/**
 * The result tells whether this copy succeeded. The pages themselves go another way: `keep` puts
 * them into `copied` while the task runs, and the clipboard reads them once it has settled.
 */
export function copy(organiser: Organiser, pages: number[]): Promise<boolean> {
  let copied: CopiedPages | undefined;
  const keep = (bytes: Uint8Array, taken: number[], record: OpenDocument, source: PDFDocument) => {
    const count = taken.length;
    // Both notes are made now, while the source is at hand. insertCopied later picks one,
    // depending on whether it pastes into the document the pages come from.
    copied = {
      bytes,
      count,
      origin: originOf(record),
      missing: insertionNote(source, taken),
      missingElsewhere: pastingNote(source, taken),
    };
    const what = count === 1 ? 'Eine Seite' : `${count} Seiten`;
    const way = forPointer('Strg+V', '„Einfügen“ und „Kopierte Seiten“');
    notify.info(`${what} kopiert. Mit ${way} einfügen, auch in einem anderen Dokument.`);
  };
  const copying = withExtract(organiser, 'Kopieren', pages, keep, { without: ['attachments'] });
  // Handed over while the extract is still being made, so that a paste right after it waits. If
  // nothing was copied, `copied` is still undefined and the clipboard keeps what it had.
  keepCopied(copying.then(() => copied));
  return copying;
}

/**
 * Copies first and deletes after that. copy has to be called before removeCopied, which waits for
 * the copy inside its own turn.
 */
export async function cut(organiser: Organiser, pages: number[]): Promise<void> {
  const copying = copy(organiser, pages);
  // Taken at once, before anything else can be copied. It gives the very object the clipboard
  // holds, so the `cut` that removeCopied writes into it is there when it is pasted.
  const copied = copiedPages();
  // The check of isDone is needed because, after a failed copy, `copied` gives what was on the
  // clipboard before. Without it the pages would be deleted though they were never copied.
  await removeCopied(
    organiser,
    pages,
    copying.then((isDone) => (isDone ? copied : undefined)),
  );
}

/**
 * The clipboard is read at the call, not when the turn comes: something copied in between doesn't
 * change what this paste inserts.
 */
export const paste = (organiser: Organiser, place: number) => insertCopied(organiser, copiedPages(), place);

async function confirmUnprotected(): Promise<boolean> {
  const answer = await askConfirm(
    'Ohne Schutz herunterladen?',
    'Die heruntergeladene Datei ist nicht verschlüsselt. Als neues Dokument geöffnet, behalten die Seiten ihren Schutz.',
    [
      { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
      { key: 'download', label: 'Ohne Schutz herunterladen', variant: 'danger' },
    ],
  );
  // Closing the question in another way than by the download button counts as no.
  return answer === 'download';
}

export async function extract(organiser: Organiser, pages: number[], output: 'tab' | 'download'): Promise<void> {
  // A new tab isn't asked about, as the pages keep their protection there.
  const losesProtection = output === 'download' && getDocument(organiser.documentId)?.protection;
  if (losesProtection && !(await confirmUnprotected())) return;
  if (!(await confirmLostRestrictions(organiser.documentId))) return;
  // The file goes out first and the notes follow, so nothing is said about an extract that could
  // not be opened or saved. Names and notes use `extracted`, the pages of the turn, and not the
  // list from the call.
  await withExtract(organiser, 'Extrahieren', pages, async (bytes, extracted, record, source) => {
    const name = `${stripExtension(record.name)} (${describePageList(extracted)}).pdf`;
    if (output === 'tab') await openPageCopies(record, [{ name, bytes }]);
    else await downloadBytes(name, bytes);
    const notes = extractNotes(source, extracted);
    if (notes) notify.info(notes);
    const going = extracted.map((index) => source.getPage(index));
    // Not waited for: the turn ends and the extract counts as done while this is still looking.
    void noteStayingText(going, [{ name, bytes }]);
  });
}

/**
 * Fixes the number of pages per sheet and gives a function with the signature of makeBooklet, so
 * that openPrintLayout can call all layouts alike.
 */
const nUp =
  (perSheet: 2 | 4): typeof makeBooklet =>
  (doc, cutting) =>
    makeNUp(doc, perSheet, cutting);

/**
 * The suffix goes into the file name: "Akte.pdf" becomes "Akte (2 pro Blatt).pdf".
 */
export const PRINT_LAYOUTS = [
  { label: '2 Seiten pro Blatt', suffix: '2 pro Blatt', make: nUp(2) },
  { label: '4 Seiten pro Blatt', suffix: '4 pro Blatt', make: nUp(4) },
  { label: 'Broschüre (A5 auf A4)', suffix: 'Broschüre', make: makeBooklet },
];

export async function openPrintLayout(
  { documentId, inTurn }: Organiser,
  { suffix, make }: (typeof PRINT_LAYOUTS)[number],
): Promise<void> {
  if (!(await confirmLostRestrictions(documentId))) return;
  await inTurn({}, () =>
    runReadingTask(documentId, 'Drucklayout', async (record, { signal }) => {
      const { doc } = await loadPageSource(await currentBytes(record), record.password);
      // On the sheets the marks are drawings, which can't be applied any more.
      const notes = [markedNote(doc.getPages()), printLayoutNote(doc), bleedNote(doc.getPages())];
      // Called while `make` runs, so the notes are complete only after it. That is why they are
      // shown at the end, where empty ones are skipped.
      const onWhole = (pictures: number) => notes.push(picturesNote(pictures) ?? '');
      const bytes = await make(doc, { resample: resampleImage, onWhole });
      const name = `${stripExtension(record.name)} (${suffix}).pdf`;
      signal.throwIfAborted();
      await openPageCopies(record, [{ name, bytes }]);
      for (const note of notes) if (note) notify.info(note);
    }),
  );
}

export async function selectBlankPages({ documentId, store, inTurn }: Organiser) {
  // What was just drawn on a page makes it one that isn't blank.
  await commitAnnotations(documentId);
  // Search and selection share one turn: an edit between them could shift the pages, and the
  // indices found would select others.
  return inTurn({}, async () => {
    const blank = await runReadingTask(documentId, 'Leere Seiten suchen', (record, { onProgress }) =>
      findBlankPagesBeneathMarks(record, (pageNumber) => onProgress(pageNumber, record.proxy.numPages)),
    );
    // Undefined means that the search gave no result, which differs from an empty list: nobody may
    // be told then that there are no blank pages.
    if (!blank) return;
    if (blank.length === 0) return notify.info('Keine leeren Seiten gefunden.');
    store.setState(selectOnly(blank));
    notify.ok(
      `${blank.length === 1 ? 'Eine leere Seite' : `${blank.length} leere Seiten`} ausgewählt.${forPointer(' Mit Entf löschen.', '')}`,
    );
  });
}
