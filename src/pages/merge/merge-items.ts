/** The rows of the merge dialog: how files become rows, and what the rows add up to. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { listWithMore } from '../../formats/list-text.ts';
import { PasswordError } from '../../pdf/pdf-error.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { errorMessage } from '../../ui/error-message.ts';
import { MOST_NOTICES, notify } from '../../ui/notify.ts';
import { losesRestrictions, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { readFileBytes } from '../../workspace/files/files.ts';
import { announceMissingEnd } from '../../workspace/files/open-notices.ts';
import { bytesAsFile } from '../../workspace/files/saving/bytes-for-saving.ts';
import { asPdfBytes } from '../files-to-pdf.ts';
import { pageRun, parsePageRange } from '../page-range.ts';
import { withRenderDocument } from '../with-render-document.ts';

export interface MergeItem {
  key: string;
  name: string;
  /** As picked: what a portfolio takes. */
  fileBytes: Uint8Array;
  /** What is merged; absent for a file that is neither PDF nor picture. */
  pdf?: Uint8Array;
  /** Of `pdf`; 0 without one. */
  pages: number;
  modified?: Date;
  /** As typed; empty for all pages. */
  range: string;
  /** From an open document of which the device keeps no copy. */
  confidential?: boolean;
  /** Opens without a password, but is locked against changes. */
  restricted?: boolean;
}

let madeItems = 0;

const protectedFile = (name: string) =>
  new Error(`${name} lässt sich nicht zusammenführen. Geschützte Dateien zuerst öffnen und den Schutz entfernen.`);

interface Refused {
  name: string;
  error: unknown;
}

/** A file that is missing among many others would be noticed too late, so these notices stay. */
function reportRefused(refused: readonly Refused[]): void {
  if (refused.length > MOST_NOTICES) {
    const names = listWithMore(
      refused.map(({ name }) => name),
      20,
    );
    notify.lasting(
      `${refused.length} Dateien lassen sich nicht zusammenführen: ${names}. Sie sind geschützt, beschädigt oder kein gültiges PDF.`,
    );
    return;
  }
  for (const { name, error } of refused)
    notify.lasting(error instanceof DOMException ? `${name} lässt sich nicht lesen.` : errorMessage(error));
}

async function makeMergeItem(
  name: string,
  fileBytes: Uint8Array,
  pdf?: Uint8Array,
  modified?: Date,
): Promise<MergeItem> {
  try {
    const read = async (doc: PDFDocumentProxy) => ({
      pages: doc.numPages,
      restricted: (await doc.getPermissions()) !== null,
    });
    const found = pdf ? await withRenderDocument({ open: openRenderDocument }, pdf, read) : { pages: 0 };
    return { key: `m${madeItems++}`, name, fileBytes, pdf, modified, range: '', ...found };
  } catch (error) {
    if (error instanceof PasswordError) throw protectedFile(name);
    const message = `${name} lässt sich nicht zusammenführen. Die Datei ist beschädigt oder kein gültiges PDF.`;
    throw new Error(message, { cause: error });
  }
}

/** A file that can't be read is named in a notice and gets no row. */
export async function itemsOfFiles(files: readonly File[]): Promise<MergeItem[]> {
  const items: MergeItem[] = [];
  const refused: Refused[] = [];
  for (const file of files) {
    try {
      const bytes = await readFileBytes(file);
      const modified = file.lastModified ? new Date(file.lastModified) : undefined;
      const pdf = await asPdfBytes(file, bytes);
      items.push(await makeMergeItem(file.name, bytes, pdf, modified));
      // Only of a file that is on the list: of any other, all of it is missing.
      if (pdf) announceMissingEnd(file.name, pdf);
    } catch (error) {
      refused.push({ name: file.name, error });
    }
  }
  reportRefused(refused);
  return items;
}

/** The record says whether it is protected, not its bytes: they are plain after an edit, and encrypted until one. */
export async function itemsOfDocument(record: OpenDocument): Promise<MergeItem[]> {
  try {
    if (record.protection) throw protectedFile(record.name);
    const bytes = await bytesAsFile(record);
    const item = await makeMergeItem(record.name, bytes, bytes);
    return [{ ...item, confidential: record.confidential, restricted: losesRestrictions(record) }];
  } catch (error) {
    reportRefused([{ name: record.name, error }]);
    return [];
  }
}

/** None, and the sentence to show, for a range that can't be read. */
export function chosenPages({ range, pages }: MergeItem): { pages: number[]; error?: string } {
  try {
    return { pages: range.trim() ? parsePageRange(range, pages) : pageRun(0, pages) };
  } catch (error) {
    return { pages: [], error: errorMessage(error) };
  }
}

export const totalPages = (items: readonly MergeItem[]) =>
  items.reduce((sum, item) => sum + chosenPages(item).pages.length, 0);

/** What keeps the rows from becoming one PDF, as sentences. */
export function mergeObstacles(items: readonly MergeItem[]): string[] {
  const others = items.filter(({ pdf }) => !pdf).map(({ name }) => name);
  const invalid = items.find((item) => chosenPages(item).error);
  const verb = others.length === 1 ? 'ist' : 'sind';
  return [
    others.length > 0
      ? `${others.join(', ')} ${verb} kein PDF und kein Bild. Solche Dateien nimmt ein Portfolio auf.`
      : [],
    invalid ? `${invalid.name}: ${chosenPages(invalid).error}` : [],
  ].flat();
}

/** What of the files won't hold for the PDF that they become; empty for nothing. */
export function lostLocks(items: readonly MergeItem[]): string {
  const names = items.filter(({ restricted }) => restricted).map(({ name }) => name);
  const verb = names.length === 1 ? 'ist' : 'sind';
  return names.length > 0
    ? `${names.join(', ')} ${verb} gegen Änderungen gesperrt. Für das neue PDF gilt das nicht.`
    : '';
}

/** "Teil 2" comes before "Teil 10". */
export function sortedByName(items: readonly MergeItem[]): MergeItem[] {
  return items.toSorted((a, b) => a.name.localeCompare(b.name, 'de', { numeric: true }));
}
