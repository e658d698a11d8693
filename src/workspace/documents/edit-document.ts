/** The one way in which a document's content changes: labelled, queued, undoable, and without losing what is typed meanwhile. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { modifyPdf } from '../../pdf/document.ts';
import { appendToPdf } from '../../pdf/incremental-save.ts';
import { PdfError } from '../../pdf/pdf-error.ts';
import { askConfirm } from '../../ui/prompt-store.ts';
import { getDocument, type OpenDocument } from './document-store.ts';
import { runDocumentTask } from './document-task.ts';
import { hasByteRange } from './file-marks.ts';
import { installBytes } from './install-bytes.ts';
import { bytesWithInput, inputWrittenInto } from './pending-input.ts';
import { capUndoHistory } from './undo-history.ts';

export interface EditOptions {
  /**
   * The change only adds or changes comments. In a signed document it is then appended, which keeps the signatures
   * valid and needs no question.
   */
  append?: boolean;
}

/** May a change go ahead that writes the document anew? Asks only when that breaks signatures. */
export async function confirmSignedChange(id: string): Promise<boolean> {
  const record = getDocument(id);
  if (!record || !hasByteRange(record.bytes)) return true;
  const answer = await askConfirm(
    'Signiertes Dokument ändern?',
    'Diese Änderung schreibt das Dokument neu. Die vorhandenen Signaturen sind danach ungültig. Kommentare und Formulareingaben dagegen hängt Parvela an, ohne Signaturen zu brechen.',
    [
      { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
      { key: 'change', label: 'Trotzdem ändern', variant: 'danger' },
    ],
  );
  return answer === 'change';
}

type Change = (doc: PDFDocument) => unknown;

/** Null when the change can't be appended and the person declines to break the signatures. */
async function appendToSigned(
  { id, password }: OpenDocument,
  bytes: Uint8Array,
  change: Change,
): Promise<Uint8Array | null> {
  try {
    return await appendToPdf(bytes, change, password);
  } catch (error) {
    if (!(error instanceof PdfError && error.kind === 'append')) throw error;
    return (await confirmSignedChange(id)) ? modifyPdf(bytes, change, password) : null;
  }
}

/** True when the change was installed; nothing when the person declined, the document is gone or the change failed. */
export async function editDocument(
  id: string,
  label: string,
  change: Change,
  { append = false }: EditOptions = {},
): Promise<true | undefined> {
  if (!append && !(await confirmSignedChange(id))) return undefined;
  return runDocumentTask(id, label, async (record) => {
    const previous = await currentBytes(record);
    const bytes =
      append && hasByteRange(previous)
        ? await appendToSigned(record, previous, change)
        : await modifyPdf(previous, change, record.password);
    if (!bytes) return undefined;
    await replaceDocumentBytes(id, bytes, label, previous);
    return true as const;
  });
}

/** The document's bytes with the input that still waits in the engine. Without such input, the record's own array. */
export function currentBytes(record: Pick<OpenDocument, 'bytes' | 'proxy'>): Promise<Uint8Array> {
  return bytesWithInput(record);
}

/**
 * For tools that rebuild the whole file, from inside a document task. `previous` is the state that undo brings back:
 * give the bytes that `currentBytes` gave when the work began, so that nothing entered since then is lost.
 */
export async function replaceDocumentBytes(
  id: string,
  bytes: Uint8Array,
  label: string,
  previous?: Uint8Array,
): Promise<void> {
  const record = getDocument(id);
  if (!record) return;
  const before = previous ?? (await currentBytes(record));
  const known = inputWrittenInto(bytes, record) ?? inputWrittenInto(before, record) ?? new Map();
  await installBytes(record, bytes, known, ({ undo }) => ({
    undo: capUndoHistory([...undo, { bytes: before, label, at: Date.now() }]),
    redo: [],
  }));
}

/** Writes what was typed or drawn in the view into the bytes. False when there was nothing. */
export function commitAnnotations(id: string): Promise<boolean | undefined> {
  return runDocumentTask(id, 'Anmerkungen übernehmen', async (record) => {
    const bytes = await currentBytes(record);
    if (bytes === record.bytes) return false;
    await replaceDocumentBytes(id, bytes, 'Anmerkungen', record.bytes);
    return true;
  });
}
