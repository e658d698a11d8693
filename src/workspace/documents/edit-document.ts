/** The one way in which a document's content changes: labelled, queued, undoable, and without losing what is typed meanwhile. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { PdfError } from '../../pdf/pdf-error.ts';
import { notify } from '../../ui/notify.ts';
import { askConfirm } from '../../ui/prompt-store.ts';
import type { SavedChange } from '../files/converters.ts';
import { getDocument, type OpenDocument } from './document-store.ts';
import { runDocumentTask, type TaskContext } from './document-task.ts';
import { hasByteRange, isSigned } from './file-marks.ts';
import {
  bytesWhileTyping,
  commitAnnotations,
  currentBytes,
  noteUnfinished,
  replaceDocumentBytes,
  takeUpDrawing,
} from './install-bytes.ts';
import type { Change } from './write-change.ts';

export { bytesWhileTyping, commitAnnotations, currentBytes, noteUnfinished, replaceDocumentBytes, takeUpDrawing };

interface EditOptions {
  /**
   * The change only adds or changes comments. In a signed document it is then appended, which keeps the signatures
   * valid and needs no question, unless the document is certified against comments.
   */
  append?: boolean;
}

const writing = () => import('./write-change.ts');

async function allowsComments({ bytes, password }: OpenDocument): Promise<boolean> {
  return (await writing()).allowsComments(bytes, password);
}

export async function askAboutSignatures(title: string, body: string): Promise<boolean> {
  const answer = await askConfirm(title, body, [
    { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
    { key: 'change', label: 'Trotzdem ändern', variant: 'danger' },
  ]);
  return answer === 'change';
}

/** May a change go ahead that writes the document anew? Asks only when that breaks signatures. */
export async function confirmSignedChange(id: string): Promise<boolean> {
  const record = getDocument(id);
  if (!record || !isSigned(record.bytes)) return true;
  const broken = 'Diese Änderung schreibt das Dokument neu. Die vorhandenen Signaturen sind danach ungültig.';
  const harmless = 'Kommentare und Formulareingaben dagegen hängt Parvela an, ohne Signaturen zu brechen.';
  const body = (await allowsComments(record)) ? `${broken} ${harmless}` : broken;
  return askAboutSignatures('Signiertes Dokument ändern?', body);
}

/** Documents whose certification the person gave up for a comment, so that the next one doesn't ask again. */
const commentedAnyway = new Set<string>();

async function askAboutComment(id: string): Promise<boolean> {
  const accepted = await askAboutSignatures(
    'Zertifiziertes Dokument kommentieren?',
    'Wer dieses Dokument zertifiziert hat, hat Kommentare ausgeschlossen. Andere Programme zeigen die Zertifizierung danach als ungültig.',
  );
  if (accepted) commentedAnyway.add(id);
  return accepted;
}

/** Choosing a tool may ask while the marking of text that was selected for it does. */
const askedNow = new Map<string, Promise<boolean>>();

/** Also for tools whose comments the rendering engine writes on saving, which would be too late to ask. */
export async function confirmComment(id: string): Promise<boolean> {
  const record = getDocument(id);
  if (!record || !isSigned(record.bytes) || commentedAnyway.has(id) || (await allowsComments(record))) return true;
  const answer = askedNow.get(id) ?? askAboutComment(id).finally(() => askedNow.delete(id));
  askedNow.set(id, answer);
  return answer;
}

/** Null when the change can't be appended and the person declines to break the signatures. */
async function writeChange(
  { id, password, proxy: { isPureXfa } }: OpenDocument,
  bytes: Uint8Array,
  change: Change,
  isAppended: boolean,
): Promise<SavedChange | null> {
  const { append, rewrite } = await writing();
  const changing = { bytes, change, password, isPureXfa };
  if (!isAppended) return rewrite(changing);
  try {
    return await append(changing);
  } catch (error) {
    if (!(error instanceof PdfError && error.kind === 'append')) throw error;
    return (await confirmSignedChange(id)) ? rewrite(changing) : null;
  }
}

/** Documents whose last change the person declined. */
const declined = new Set<string>();

/** Tells a change that wasn't wanted after all from one that failed. */
export const isLastChangeDeclined = (id: string) => declined.has(id);

function isSignedNow(id: string): boolean {
  const record = getDocument(id);
  return !!record && isSigned(record.bytes);
}

/** True when the change was installed; nothing when the person declined, the document is gone or the change failed. */
export async function editDocument(
  id: string,
  label: string,
  change: (doc: PDFDocument, context: TaskContext) => unknown,
  { append = false }: EditOptions = {},
): Promise<true | undefined> {
  declined.delete(id);
  const wasSigned = isSignedNow(id);
  const isAllowed = async () => {
    const isConfirmed = await (append ? confirmComment(id) : confirmSignedChange(id));
    if (!isConfirmed) declined.add(id);
    return isConfirmed;
  };
  if (!(await isAllowed())) return undefined;
  return runDocumentTask(id, label, async (record, context) => {
    // It was signed while the change waited for its turn.
    if (!wasSigned && isSignedNow(id) && !(await isAllowed())) return undefined;
    const previous = await currentBytes(record);
    const whileOpen: Change = async (doc) => {
      context.signal.throwIfAborted();
      await change(doc, context);
      context.signal.throwIfAborted();
    };
    const changed = await writeChange(record, previous, whileOpen, append && hasByteRange(previous));
    if (!changed) return undefined;
    await replaceDocumentBytes(id, changed.bytes, label, previous);
    for (const sentence of changed.lost) notify.info(sentence);
    return context.signal.aborted ? undefined : (true as const);
  });
}
