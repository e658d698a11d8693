/**
 * What is done to a document's pages, as plain records: a step that was being written when the program ended is written
 * again. Pages are indices, a place is the gap before one.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { type FileState, stateOf } from '../../formats/copied-ranges.ts';
import { listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { errorMessage } from '../../ui/error-message.ts';
import { notify } from '../../ui/notify.ts';
import { runDocumentTask } from '../../workspace/documents/document-task.ts';
import { bytesOfState } from '../../workspace/documents/drawing-steps.ts';
import { currentBytes, editDocument, replaceDocumentBytes } from '../../workspace/documents/edit-document.ts';
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { rewrite } from '../../workspace/documents/write-change.ts';
import { insertionNote, scriptsNote } from '../copy-notes.ts';
import { deletePages, type LostWays, replacePage } from '../operations/delete-pages.ts';
import { duplicatePages, insertPdfFile } from '../operations/insert-pages.ts';
import { insertBlankPage, movedOrder, movePages, rotatePages } from '../operations/page-order.ts';
import { endDeletedInvoices, numberInvoices } from '../operations/several-invoices.ts';
import { pageRun } from '../page-range.ts';

interface InsertedFile {
  bytes: Uint8Array;
  /** Said when it can't be inserted. */
  name?: string;
  password?: string;
}

export type PageStep =
  | { kind: 'rotate'; pages: readonly number[]; turn: number }
  | { kind: 'delete'; pages: readonly number[]; areInvoice?: boolean }
  | { kind: 'move'; pages: readonly number[]; place: number }
  | { kind: 'duplicate'; pages: readonly number[]; place: number }
  | { kind: 'blank'; place: number }
  | { kind: 'insert'; files: readonly InsertedFile[]; place: number; isConfidential?: boolean }
  | { kind: 'replace'; page: number; bytes: Uint8Array };

/** For each page after a step the index it had before; undefined for a new one. */
export type PageOrigins = readonly (number | undefined)[];

interface TakenStep {
  origins: PageOrigins;
  /** Of a page that another took the place of. */
  replaced?: Awaited<ReturnType<typeof replacePage>>;
  /** What led to deleted pages. */
  lost?: LostWays;
  /** What the inserted pages had only in their file, as sentences. */
  insertionNotes?: string[];
  /** Said when e-invoices came together. */
  invoicesNote?: string;
  /** The pages were cut out before, and have moved with all that belongs to them. */
  isMove?: true;
}

/** Pages that look different afterwards. */
export function redrawnPages(step: PageStep): readonly number[] {
  if (step.kind === 'rotate') return step.pages;
  return step.kind === 'replace' ? [step.page] : [];
}

async function insertFiles(doc: PDFDocument, files: readonly InsertedFile[], place: number): Promise<string[]> {
  let at = place;
  const notes: string[] = [];
  const onSource = (source: PDFDocument) => void notes.push(insertionNote(source), scriptsNote(doc, source));
  for (const { name, bytes, password } of files) {
    at += await insertPdfFile(doc, bytes, at, { password, onSource }).catch((cause) => {
      throw name ? new Error(`${name}: ${errorMessage(cause)}`, { cause }) : cause;
    });
  }
  return notes;
}

async function takeStep(doc: PDFDocument, step: PageStep): Promise<TakenStep> {
  const before = doc.getPageIndices();
  const files = new Set(listEmbeddedFiles(doc).map(({ id }) => id));
  let insertionNotes: string[] | undefined;
  switch (step.kind) {
    case 'rotate':
      rotatePages(doc, step.pages, step.turn);
      return { origins: before };
    case 'replace':
      return { origins: before, replaced: await replacePage(doc, step.page, step.bytes) };
    case 'delete':
      endDeletedInvoices(doc, step.pages, step.areInvoice);
      return {
        lost: deletePages(doc, step.pages),
        origins: before.filter((index) => !step.pages.includes(index)),
      };
    case 'move':
      movePages(doc, step.pages, step.place);
      return { origins: movedOrder(before.length, step.pages, step.place) };
    case 'duplicate':
      await duplicatePages(doc, step.pages);
      break;
    case 'blank':
      insertBlankPage(doc, step.place);
      break;
    case 'insert':
      insertionNotes = await insertFiles(doc, step.files, step.place);
  }
  const added = pageRun(0, doc.getPageCount() - before.length).map(() => undefined);
  return {
    origins: [...before.slice(0, step.place), ...added, ...before.slice(step.place)],
    insertionNotes,
    invoicesNote: numberInvoices(doc, files),
  };
}

interface PageEdit {
  label: string;
  step: PageStep;
}

/** Whoever wants to tell of the step what only the document knows. */
export interface PageStepWatch {
  before?: (doc: PDFDocument) => void;
  after?: (doc: PDFDocument, taken: TakenStep) => void;
  /** What is inserted was cut out of this document. */
  cut?: CutPages;
}

export interface CutPages {
  /** Their indices before the cut. */
  pages: readonly number[];
  /** The document without them. */
  state: FileState;
}

/**
 * The pages move in the document as it was before the cut: a copy would lack the links to and from other pages, and its
 * bookmarks would stand at the end. Gives nothing when the document has changed since.
 */
function moveCutPages(documentId: string, label: string, place: number, { before, after, cut }: PageStepWatch) {
  return runDocumentTask(documentId, label, async (record, { signal }) => {
    const present = await currentBytes(record);
    const cutting = record.undo.at(-1);
    if (!cut || !cutting || stateOf(present) !== cut.state) return undefined;
    const { password } = record;
    const change = (doc: PDFDocument) => {
      before?.(doc);
      const count = doc.getPageCount();
      const staying = doc.getPageIndices().filter((index) => !cut.pages.includes(index));
      const target = staying[place] ?? count;
      movePages(doc, cut.pages, target);
      const placesNow = new Map(staying.map((index, now) => [index, now]));
      const origins = movedOrder(count, cut.pages, target).map((index) => placesNow.get(index));
      after?.(doc, { origins, isMove: true });
    };
    const bytes = await bytesOfState(cutting, password);
    const moved = await rewrite({ bytes, change, password, isPureXfa: false });
    signal.throwIfAborted();
    await replaceDocumentBytes(documentId, moved.bytes, label, present);
    for (const sentence of moved.lost) notify.info(sentence);
    return true as const;
  });
}

async function write(documentId: string, { label, step }: PageEdit, watch: PageStepWatch = {}) {
  const { before, after, cut } = watch;
  if (cut && step.kind === 'insert' && (await moveCutPages(documentId, label, step.place, watch))) return true;
  return editDocument(documentId, label, async (doc) => {
    before?.(doc);
    const taken = await takeStep(doc, step);
    after?.(doc, taken);
  });
}

const writeLasting = lastingEdit('pages', write);

/** The device keeps no copy of pages from such a document. */
const isConfidential = (step: PageStep) => step.kind === 'insert' && !!step.isConfidential;

export const writePageStep: typeof write = (documentId, edit, watch) =>
  (isConfidential(edit.step) ? write : writeLasting)(documentId, edit, watch);
