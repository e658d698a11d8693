/** The organiser's changes of the document, each one step to undo. Pages are indices, a place is the gap before one. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { listWithMore } from '../../formats/list-text.ts';
import { listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { isEncryptedPdf } from '../../pdf/document.ts';
import { errorMessage } from '../../ui/error-message.ts';
import { notify } from '../../ui/notify.ts';
import { forPointer } from '../../ui/taps.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { runDocumentTask } from '../../workspace/documents/document-task.ts';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import { notifyUndoable } from '../../workspace/documents/undo.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import { deletionNote, insertionNote, lostWaysNote } from '../copy-notes.ts';
import { filesToPdfs } from '../files-to-pdf.ts';
import { lockNote, originOf, type PageOrigin, receivePages } from '../lost-restrictions.ts';
import { deletePages, replacePage } from '../operations/delete-pages.ts';
import { duplicatePages, insertPdfFile } from '../operations/insert-pages.ts';
import { insertBlankPage, movedOrder, movePages, rotatePages } from '../operations/page-order.ts';
import { areUntagged } from '../operations/page-tags.ts';
import { numberInvoices } from '../operations/several-invoices.ts';
import { pageRun } from '../page-range.ts';
import { describePageList } from '../page-texts.ts';
import type { Organiser, PageOrigins } from './organiser-store.ts';
import { selectOnly } from './selection.ts';

const labelFor = (count: number, verb: string) => `${count === 1 ? 'Seite' : 'Seiten'} ${verb}`;

export function rotate({ inTurn, edit }: Organiser, pages: number[], turn: 90 | -90) {
  return inTurn({ pages }, ({ pages }) =>
    edit(
      labelFor(pages.length, 'drehen'),
      (doc) => {
        rotatePages(doc, pages, turn);
        return doc.getPageIndices();
      },
      pages,
    ),
  );
}

async function removeNow({ documentId, store, edit }: Organiser, pages: number[], pageCount: number): Promise<void> {
  if (pages.length >= pageCount) {
    notify.error('Alle Seiten zu löschen geht nicht. Ein Dokument braucht mindestens eine Seite.');
    return;
  }
  const leaving = new Set(pages);
  let note = '';
  const done = await edit(labelFor(pages.length, 'löschen'), (doc) => {
    note = deletionNote(doc, pages);
    note += lostWaysNote(deletePages(doc, pages));
    return pageRun(0, pageCount).filter((index) => !leaving.has(index));
  });
  if (!done) return;
  store.setState({ selected: new Set() });
  notifyUndoable(documentId, `${describePageList(pages)} gelöscht.${note}`);
}

/** `allowed` is asked when its turn has come. */
export function remove(organiser: Organiser, pages: number[], allowed?: Promise<boolean>) {
  return organiser.inTurn({ pages }, async ({ pages }, pageCount) => {
    if (await (allowed ?? true)) await removeNow(organiser, pages, pageCount);
  });
}

async function moveNow({ store, edit }: Organiser, pages: number[], place: number, pageCount: number): Promise<void> {
  const order = movedOrder(pageCount, pages, place);
  if (order.every((origin, index) => origin === index)) return;
  const done = await edit(labelFor(pages.length, 'verschieben'), (doc) => {
    movePages(doc, pages, place);
    return order;
  });
  if (done) store.setState(selectOnly(pageRun(order.indexOf(pages[0]), pages.length)));
}

export function move(organiser: Organiser, pages: number[], place: number) {
  return organiser.inTurn({ pages, place }, (aim, pageCount) => moveNow(organiser, aim.pages, aim.place, pageCount));
}

export function moveByOne(organiser: Organiser, pages: number[], direction: -1 | 1) {
  return organiser.inTurn({ pages }, ({ pages }, pageCount) => {
    const place = direction < 0 ? Math.max(0, pages[0] - 1) : Math.min(pageCount, pages.at(-1)! + 2);
    return moveNow(organiser, pages, place, pageCount);
  });
}

const UNTAGGED = 'Screenreader übergehen, was neu dazugekommen ist: Es hat keine Tags. „Barrierefreiheit“ ergänzt sie.';

/**
 * An edit whose new pages all stand at `place`. The attachments that came with them are named, as nobody sees them, and
 * what `insert` notes on the way.
 */
async function editInserting(
  { edit }: Organiser,
  label: string,
  place: number,
  insert: (doc: PDFDocument, note: (text: string) => void) => unknown,
): Promise<true | undefined> {
  let attached: string[] = [];
  let severalInvoices = '';
  const notes = new Set<string>();
  let isUntagged = false;
  const done = await edit(label, async (doc): Promise<PageOrigins> => {
    const before = doc.getPageIndices();
    const known = new Set(listEmbeddedFiles(doc).map(({ id }) => id));
    await insert(doc, (text) => notes.add(text));
    severalInvoices = numberInvoices(doc, known);
    attached = listEmbeddedFiles(doc).flatMap(({ id }) => (known.has(id) ? [] : id));
    const added = Array.from({ length: doc.getPageCount() - before.length }, () => undefined);
    isUntagged = areUntagged(doc, pageRun(place, added.length));
    return [...before.slice(0, place), ...added, ...before.slice(place)];
  });
  if (done) for (const text of notes) if (text) notify.info(text);
  if (done && isUntagged) notify.info(UNTAGGED);
  if (done && attached.length > 0) {
    const what = attached.length === 1 ? `Die Anlage „${attached[0]}“ ist` : `${attached.length} Anlagen sind`;
    notify.info(`${what} mit den Seiten ins Dokument gekommen. ${severalInvoices}`.trimEnd());
  }
  return done;
}

export function duplicate(organiser: Organiser, pages: number[]) {
  return organiser.inTurn({ pages }, ({ pages }) =>
    editInserting(organiser, 'Seiten duplizieren', pages.at(-1)! + 1, (doc) => duplicatePages(doc, pages)),
  );
}

export function insertBlank(organiser: Organiser, place: number) {
  return organiser.inTurn({ place }, ({ place }) =>
    editInserting(organiser, 'Leere Seite einfügen', place, (doc) => insertBlankPage(doc, place)),
  );
}

const ONLY_PAGES = 'Nur PDF-Dateien und Bilder (PNG, JPG) lassen sich als Seiten einfügen.';

export function insertFiles(organiser: Organiser, files: File[], place: number) {
  const label = 'Seiten einfügen';
  return organiser.inTurn({ place }, async ({ place }) => {
    const read = await runDocumentTask(organiser.documentId, label, () => filesToPdfs(files));
    if (!read) return;
    const { pdfs, others } = read;
    if (others.length > 0) {
      const names = pdfs.length > 0 ? `${listWithMore(others)} nicht eingefügt. ` : '';
      notify.error(names + ONLY_PAGES);
    }
    if (pdfs.length === 0) return;
    await editInserting(organiser, label, place, async (doc, note) => {
      let at = place;
      const locked: string[] = [];
      for (const { name, bytes } of pdfs) {
        const onSource = (source: PDFDocument) => note(insertionNote(source));
        at += await insertPdfFile(doc, bytes, at, { onSource }).catch((cause) => {
          throw new Error(`${name}: ${errorMessage(cause)}`, { cause });
        });
        if (await isEncryptedPdf(bytes)) locked.push(name);
      }
      if (!getDocument(organiser.documentId)?.protection) note(lockNote(locked));
    });
  });
}

const pickPageFiles = async (multiple: boolean) =>
  (await pickFiles({ multiple, kinds: ['pdf', 'image'] })).map(({ file }) => file);

/** `place` is asked once the files are chosen. */
export async function insertPickedFiles(organiser: Organiser, place: () => number): Promise<void> {
  const files = await pickPageFiles(true);
  if (files.length > 0) await insertFiles(organiser, files, place());
}

export function insertDocument(organiser: Organiser, otherId: string, place: number) {
  return organiser.inTurn({ place }, async ({ place }) => {
    const other = getDocument(otherId);
    if (!other) return;
    await editInserting(organiser, `Seiten aus ${other.name} einfügen`, place, async (doc, note) => {
      const onSource = (source: PDFDocument) => note(insertionNote(source));
      await insertPdfFile(doc, await currentBytes(other), place, { password: other.password, onSource });
      note(receivePages(organiser.documentId, originOf(other)));
    });
  });
}

export interface CopiedPages {
  /** A PDF of them. */
  bytes: Uint8Array;
  count: number;
  origin: PageOrigin;
  /** What they had only in their document, as a sentence. */
  missing: string;
}

export function insertCopied(organiser: Organiser, copied: Promise<CopiedPages | undefined>, place: number) {
  return organiser.inTurn({ place }, async ({ place }) => {
    const pages = await copied;
    if (!pages) return notify.info(forPointer('Erst Seiten kopieren (Strg+C).', 'Erst Seiten kopieren.'));
    const label = labelFor(pages.count, 'einfügen');
    const done = await editInserting(organiser, label, place, async (doc, note) => {
      await insertPdfFile(doc, pages.bytes, place);
      note(pages.missing);
      note(receivePages(organiser.documentId, pages.origin));
    });
    if (done) organiser.store.setState(selectOnly(pageRun(place, pages.count)));
  });
}

export async function replaceWithPickedFile({ documentId, store, inTurn, edit }: Organiser, index: number) {
  const label = 'Seite ersetzen';
  const page = store.getState().pages[index];
  const files = await pickPageFiles(false);
  if (files.length === 0) return;
  await inTurn({ pages: [store.getState().pages.indexOf(page)] }, async ({ pages }) => {
    const read = await runDocumentTask(documentId, label, () => filesToPdfs(files));
    const pdf = read?.pdfs[0];
    if (read && !pdf) notify.error(ONLY_PAGES);
    if (!pdf) return;
    let replaced = { pagesInFile: 1, hadFields: false };
    let isUntagged = false;
    const done = await edit(
      label,
      async (doc) => {
        replaced = await replacePage(doc, pages[0], pdf.bytes);
        isUntagged = areUntagged(doc, pages);
        return doc.getPageIndices();
      },
      pages,
    );
    if (done && isUntagged) notify.info(UNTAGGED);
    const { pagesInFile, hadFields } = replaced;
    if (done && pagesInFile > 1)
      notify.info(`Von „${pdf.name}“ ist nur die erste von ${pagesInFile} Seiten hier. Mit „Einfügen“ kommen alle.`);
    if (done && hadFields)
      notify.info(`Die Formularfelder von „${pdf.name}“ sind hier fester Text. Mit „Einfügen“ bleiben sie ausfüllbar.`);
  });
}
