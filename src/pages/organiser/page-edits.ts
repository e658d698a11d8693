/** The organiser's changes of the document, each one step to undo. Pages are indices, a place is the gap before one. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { stateOf } from '../../formats/copied-ranges.ts';
import { listWithMore } from '../../formats/list-text.ts';
import { listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { isEncryptedPdf } from '../../pdf/document.ts';
import { notify } from '../../ui/notify.ts';
import { forPointer } from '../../ui/taps.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { runDocumentTask } from '../../workspace/documents/document-task.ts';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import { notifyUndoable } from '../../workspace/documents/undo.ts';
import { attachmentNames, INVOICE_ATTACHMENTS } from '../../workspace/files/open-notices.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import {
  deletedCommentsNote,
  deletionNote,
  invoiceDataNote,
  lostLinksNote,
  lostWaysNote,
  replacementNote,
} from '../copy-notes.ts';
import { filesToPdfs } from '../files-to-pdf.ts';
import { lockNote, originOf, type PageOrigin, receivePages } from '../lost-restrictions.ts';
import { movedOrder } from '../operations/page-order.ts';
import { areUntagged } from '../operations/page-tags.ts';
import { isEInvoice } from '../operations/several-invoices.ts';
import { pageNumbersNote } from '../page-numbers-note.ts';
import { pageRun } from '../page-range.ts';
import { describePageList } from '../page-texts.ts';
import type { Organiser } from './organiser-store.ts';
import type { CutPages, PageStep, PageStepWatch } from './page-steps.ts';
import { selectOnly } from './selection.ts';

/**
 * labelFor(1, 'drehen') gives "Seite drehen" and labelFor(3, 'drehen') "Seiten drehen"; the number
 * itself isn't named.
 */
const labelFor = (count: number, verb: string) => `${count === 1 ? 'Seite' : 'Seiten'} ${verb}`;

/**
 * The label is made from the pages of the turn, which hide those of the call.
 */
export function rotate({ inTurn, edit }: Organiser, pages: number[], turn: 90 | -90) {
  return inTurn({ pages }, ({ pages }) => edit(labelFor(pages.length, 'drehen'), { kind: 'rotate', pages, turn }));
}

/** Whether the document is an e-invoice and these are its pages. */
async function holdInvoice(documentId: string, pages: readonly number[]): Promise<boolean> {
  // A document that has been closed meanwhile has no proxy and counts as no invoice.
  const { proxy } = getDocument(documentId) ?? {};
  // Looking at the names first spares most documents the loading of the invoice module below.
  if (!proxy || !(await attachmentNames(proxy)).some((name) => INVOICE_ATTACHMENTS.test(name))) return false;
  const { areInvoicePages } = await import('../../einvoice/embedded-invoice.ts');
  // When the pages can't be examined, they count as ordinary ones, and the deletion goes on.
  return areInvoicePages(proxy, pages).catch(() => false);
}

/** True when they are gone. */
async function removeNow(
  { documentId, store, edit }: Organiser,
  pages: number[],
  pageCount: number,
  isStillChosen: () => boolean,
  areCopied = false,
): Promise<boolean> {
  // Of 3 pages 2 may go, but not 3. The count is the one at this turn, as earlier edits may have
  // changed it.
  if (pages.length >= pageCount) {
    notify.error('Alle Seiten zu löschen geht nicht. Ein Dokument braucht mindestens eine Seite.');
    return false;
  }
  let note = '';
  let wasInvoice = false;
  // `before` sees the document with the pages and `after` without them, so what they take along
  // has to be noted in `before`. Both add to one text, which is shown when the edit is done.
  const watch: PageStepWatch = {
    before: (doc) => {
      // For pages that were cut, the note on deleted comments is left out, as the clipboard still
      // has the pages.
      note = (areCopied ? '' : deletedCommentsNote(doc, pages)) + deletionNote(doc, pages);
      wasInvoice = isEInvoice(doc);
    },
    after: (doc, { lost }) => {
      // Told only when this edit made the difference, not for a document that was no e-invoice
      // before.
      if (wasInvoice && !isEInvoice(doc)) note += ' Das Dokument gilt nicht mehr als E-Rechnung.';
      note += invoiceDataNote(doc);
      if (lost) note += lostWaysNote(lost);
      note += pageNumbersNote(doc, pages);
    },
  };
  // Asked before the edit, while the pages can still be looked at. The answer travels with the
  // step.
  const areInvoice = await holdInvoice(documentId, pages);
  const done = await edit(labelFor(pages.length, 'löschen'), { kind: 'delete', pages, areInvoice }, watch);
  if (!done) return false;
  // When isStillChosen says no, the present selection is left alone.
  if (isStillChosen()) store.setState({ selected: new Set() });
  notifyUndoable(documentId, `${describePageList(pages)} gelöscht.${note}`);
  return true;
}

/**
 * `state` stands for the page count and isStillChosen, which inTurn hands on to removeNow.
 */
export function remove(organiser: Organiser, pages: number[]) {
  return organiser.inTurn({ pages }, ({ pages }, ...state) => removeNow(organiser, pages, ...state));
}

/** They go once they are copied. */
export function removeCopied(organiser: Organiser, pages: number[], copying: Promise<CopiedPages | undefined>) {
  return organiser.inTurn({ pages }, async ({ pages }, ...state) => {
    // Waits inside the turn, so the indices still mean the same pages when the copy is finished.
    const copied = await copying;
    if (!copied || !(await removeNow(organiser, pages, ...state, true))) return;
    const record = getDocument(organiser.documentId);
    // The state is taken after the deletion, so it describes the document as the cut left it. A
    // later paste can tell by it whether anything was changed in between. It is written into the
    // object on the clipboard, not into a copy of it.
    if (record) copied.cut = { pages, state: stateOf(record.bytes) };
  });
}

async function moveNow(
  { store, edit }: Organiser,
  { pages, place }: { pages: number[]; place: number },
  pageCount: number,
  isStillChosen: () => boolean,
): Promise<void> {
  // At each new position stands the old index. With 4 pages, moving page 1 to gap 3 gives 0, 2, 1,
  // 3.
  const order = movedOrder(pageCount, pages, place);
  // Gaps 1 and 2 both touch page 1, so dropping it there changes nothing and must not leave a step
  // to undo.
  if (order.every((origin, index) => origin === index)) return;
  const done = await edit(labelFor(pages.length, 'verschieben'), { kind: 'move', pages, place });
  // Moved pages stand side by side afterwards, even if they were scattered. The run therefore
  // starts where the first of them went: in the example above, at 2.
  if (done && isStillChosen()) store.setState(selectOnly(pageRun(order.indexOf(pages[0]), pages.length)));
}

export function move(organiser: Organiser, pages: number[], place: number) {
  return organiser.inTurn({ pages, place }, (aim, ...state) => moveNow(organiser, aim, ...state));
}

export function moveByOne(organiser: Organiser, pages: number[], direction: -1 | 1) {
  return organiser.inTurn({ pages }, ({ pages }, pageCount, isStillChosen) => {
    // Needs at least one page, in ascending order. Up is the gap before the preceding page; down
    // is two past the last one, since the gap right behind it would leave it in place. Of 5 pages,
    // page 2 goes to gap 1 or 4. At either end the limits give the order it already has, and
    // moveNow does nothing.
    const place = direction < 0 ? Math.max(0, pages[0] - 1) : Math.min(pageCount, pages.at(-1)! + 2);
    return moveNow(organiser, { pages, place }, pageCount, isStillChosen);
  });
}

const UNTAGGED = 'Screenreader übergehen, was neu dazugekommen ist: Es hat keine Tags. „Barrierefreiheit“ ergänzt sie.';

/**
 * An edit whose new pages all stand at its place. The attachments that came with them are named, as nobody sees them, and
 * what `note` gives once they are in.
 */
async function editInserting(
  { edit }: Organiser,
  label: string,
  step: PageStep & { place: number },
  note: () => readonly string[] = () => [],
  cut?: CutPages,
): Promise<true | undefined> {
  // Filled by the callbacks during the edit and read after it. If `after` returns early, they stay
  // empty and no toast appears.
  let [known, attached]: string[][] = [[], []];
  let severalInvoices = '';
  const notes = new Set<string>();
  let isUntagged = false;
  const attachmentsOf = (doc: PDFDocument) => listEmbeddedFiles(doc).map(({ id }) => id);
  const done = await edit(label, step, {
    cut,
    // Listed before the insertion, so that `after` can tell which attachments are new.
    before: (doc) => {
      known = attachmentsOf(doc);
    },
    after: (doc, { origins, invoicesNote = '', insertionNotes = [], isMove }) => {
      // The cut pages were moved back instead of inserted: nothing new has come in that would need
      // a note.
      if (isMove) return;
      severalInvoices = invoicesNote;
      // A set, as several files may give the same sentence. `note` is called here and not earlier,
      // so it speaks of pages that are really in.
      for (const text of [...insertionNotes, ...note()]) notes.add(text);
      attached = attachmentsOf(doc).filter((id) => !known.includes(id));
      // New pages have no origin, so counting those gives their number. With 3 of them at place 2,
      // the pages 2, 3 and 4 are checked for tags.
      isUntagged = areUntagged(doc, pageRun(step.place, origins.filter((origin) => origin === undefined).length));
    },
  });
  if (attached.length > 0) {
    const what = attached.length === 1 ? `Die Anlage „${attached[0]}“ ist` : `${attached.length} Anlagen sind`;
    notes.add(`${what} mit den Seiten ins Dokument gekommen.`).add(severalInvoices);
  }
  // Notes may be empty strings, which would leave stray spaces in the joined text.
  const text = [...notes].filter(Boolean).join(' ');
  if (done && isUntagged) notify.info(UNTAGGED);
  if (done && text) notify.info(text);
  return done;
}

export function duplicate(organiser: Organiser, pages: number[]) {
  // The copies go behind the last of the pages and stay together: for pages 1 and 3 the place is
  // 4.
  return organiser.inTurn({ pages }, ({ pages }) =>
    editInserting(organiser, 'Seiten duplizieren', { kind: 'duplicate', pages, place: pages.at(-1)! + 1 }),
  );
}

export function insertBlank(organiser: Organiser, place: number) {
  return organiser.inTurn({ place }, ({ place }) =>
    editInserting(organiser, 'Leere Seite einfügen', { kind: 'blank', place }),
  );
}

const ONLY_PAGES = 'Nur PDF-Dateien und Bilder (PNG, JPG) lassen sich als Seiten einfügen.';

export function insertFiles(organiser: Organiser, files: File[], place: number) {
  const label = 'Seiten einfügen';
  return organiser.inTurn({ place }, async ({ place }) => {
    // Reading the files is a task of its own, and the document is changed only by the edit below.
    // Without a result nothing is inserted.
    const read = await runDocumentTask(organiser.documentId, label, () => filesToPdfs(files));
    if (!read) return;
    const { pdfs, others } = read;
    // Unsuitable files don't hold up the others. They are named only if something else goes in;
    // otherwise the general sentence is enough.
    if (others.length > 0) {
      const names = pdfs.length > 0 ? `${listWithMore(others)} nicht eingefügt. ` : '';
      notify.error(names + ONLY_PAGES);
    }
    if (pdfs.length === 0) return;
    const locked: string[] = [];
    for (const { name, bytes } of pdfs) if (await isEncryptedPdf(bytes)) locked.push(name);
    // Asked after the insertion: locked files are mentioned only if the document has no protection
    // itself.
    const note = () => (getDocument(organiser.documentId)?.protection ? [] : [lockNote(locked)]);
    await editInserting(organiser, label, { kind: 'insert', files: pdfs, place }, note);
  });
}

const pickPageFiles = async (multiple: boolean) =>
  (await pickFiles({ multiple, kinds: ['pdf', 'image'] })).map(({ file }) => file);

/** `place` is asked once the files are chosen. */
export async function insertPickedFiles(organiser: Organiser, place: () => number): Promise<void> {
  const files = await pickPageFiles(true);
  // When no file was chosen, the place isn't even asked for.
  if (files.length > 0) await insertFiles(organiser, files, place());
}

export function insertDocument(organiser: Organiser, otherId: string, place: number) {
  return organiser.inTurn({ place }, async ({ place }) => {
    // Looked up in the turn, as the other document may have been closed during the wait.
    const other = getDocument(otherId);
    if (!other) return;
    const files = [{ bytes: await currentBytes(other), password: other.password }];
    const origin = originOf(other);
    const step = { kind: 'insert', files, place, isConfidential: origin.isConfidential } as const;
    // As a function, so receivePages runs only once the pages have arrived.
    const note = () => [receivePages(organiser.documentId, origin)];
    await editInserting(organiser, `Seiten aus ${other.name} einfügen`, step, note);
  });
}

/**
 * All that a paste needs, so that the document the pages come from may be changed or closed by
 * then.
 */
export interface CopiedPages {
  /** A PDF of them. */
  bytes: Uint8Array;
  /**
   * Has to match the pages in `bytes`, as insertCopied selects that many after pasting.
   */
  count: number;
  /** What they had only in their document, as a sentence. */
  missing: string;
  /** The same in another document than theirs. */
  missingElsewhere: string;
  /**
   * Its id decides whether a paste counts as one into the pages' own document.
   */
  origin: PageOrigin;
  /** They are no longer in their document. */
  cut?: CutPages;
}

export function insertCopied(organiser: Organiser, copied: Promise<CopiedPages | undefined>, place: number) {
  return organiser.inTurn({ place }, async ({ place }) => {
    // Undefined when nothing has been copied yet or the copying gave nothing; then there is only a
    // hint.
    const pages = await copied;
    if (!pages) return notify.info(forPointer('Erst Seiten kopieren (Strg+C).', 'Erst Seiten kopieren.'));
    const label = labelFor(pages.count, 'einfügen');
    const { bytes, origin } = pages;
    const isAtHome = organiser.documentId === origin.id;
    const missing = isAtHome ? pages.missing : pages.missingElsewhere;
    const step = { kind: 'insert', files: [{ bytes }], place, isConfidential: origin.isConfidential } as const;
    const note = () => [missing, receivePages(organiser.documentId, origin)];
    // The indices in `cut` belong to the document the pages were cut from, so no other document
    // may get them.
    const done = await editInserting(organiser, label, step, note, isAtHome ? pages.cut : undefined);
    if (done) organiser.store.setState(selectOnly(pageRun(place, pages.count)));
  });
}

export async function replaceWithPickedFile({ documentId, store, inTurn, edit }: Organiser, index: number) {
  const label = 'Seite ersetzen';
  // Keeps the page and not its index: while the file is being chosen, an edit may shift the pages.
  // Its index is looked up again afterwards.
  const page = store.getState().pages[index];
  const files = await pickPageFiles(false);
  if (files.length === 0) return;
  await inTurn({ pages: [store.getState().pages.indexOf(page)] }, async ({ pages }) => {
    const read = await runDocumentTask(documentId, label, () => filesToPdfs(files));
    const pdf = read?.pdfs[0];
    // A result without a PDF means a file of the wrong kind. Without any result, nothing is said
    // here.
    if (read && !pdf) notify.error(ONLY_PAGES);
    if (!pdf) return;
    // These defaults stand for a replacement with nothing to report. They hold unless the step
    // gives its own findings.
    let replaced = { pagesInFile: 1, hadFields: false, lostLinks: 0 };
    let isUntagged = false;
    let gone = '';
    const watch: PageStepWatch = {
      before: (doc) => {
        // What the old page takes with it can be read only before the edit; the lost links are
        // added after it.
        gone = replacementNote(doc, pages[0]) + invoiceDataNote(doc);
      },
      after: (doc, taken) => {
        replaced = taken.replaced ?? replaced;
        gone += lostLinksNote(replaced.lostLinks);
        isUntagged = areUntagged(doc, pages);
      },
    };
    const done = await edit(label, { kind: 'replace', page: pages[0], bytes: pdf.bytes }, watch);
    // This notice appears only if something was lost with the old page.
    if (done && gone) notifyUndoable(documentId, `${describePageList(pages)} ersetzt.${gone}`);
    if (done && isUntagged) notify.info(UNTAGGED);
    const { pagesInFile, hadFields } = replaced;
    if (done && pagesInFile > 1)
      notify.info(`Von „${pdf.name}“ ist nur die erste von ${pagesInFile} Seiten hier. Mit „Einfügen“ kommen alle.`);
    if (done && hadFields)
      notify.info(`Die Formularfelder von „${pdf.name}“ sind hier fester Text. Mit „Einfügen“ bleiben sie ausfüllbar.`);
  });
}
