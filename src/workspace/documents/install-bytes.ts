/** Puts other bytes under an open document, with an entry to undo. Nothing that is entered meanwhile gets lost. */

import { openRenderDocument } from '../../pdf/render-document.ts';
import { type DocumentFile, documentStore, getDocument, type OpenDocument, type UndoEntry } from './document-store.ts';
import { runDocumentTask } from './document-task.ts';
import { drawingSteps } from './drawing-steps.ts';
import { basedOn } from './earlier-bytes.ts';
import { tellOfEarlierWordings } from './earlier-wordings.ts';
import { hasByteRange, lookForSignatures } from './file-marks.ts';
import { noteDraft } from './open-drafts.ts';
import {
  addDrawing,
  bytesWithInput,
  carryPendingInput,
  currentInput,
  finishInput,
  forwardLateInput,
  type InputState,
  inputWritten,
  inputWrittenInto,
  isOnScreen,
  keepTyped,
  replacesTexts,
  trackFormEdits,
  typedSinceStep,
} from './pending-input.ts';
import { capUndoHistory, withoutCaches } from './undo-history.ts';
import { findWrittenDrawings } from './written-drawings.ts';

/** Views and long reads may still hold the replaced engine document for a moment. */
const OLD_DOCUMENT_STAYS = 4000;

/**
 * `known` is the input that `bytes` already contain or that is meant to go. What the person enters while the new
 * document opens is carried over, and `typed` stands in its fields. A failure leaves the record as it was.
 */
export async function installBytes(
  record: OpenDocument,
  bytes: Uint8Array,
  known: InputState,
  change: (current: OpenDocument) => Partial<OpenDocument>,
  typed?: UndoEntry['typed'],
): Promise<void> {
  const { id, proxy: old, password } = record;
  const proxy = await openRenderDocument(bytes, { password });
  const written = await findWrittenDrawings(known, proxy);
  await keepTyped(proxy, typed);
  await lookForSignatures(bytes);
  if (!getDocument(id)) {
    void proxy.loadingTask.destroy();
    return;
  }
  // A text box that has been saved and is still being written would otherwise come back twice.
  finishInput(old);
  const entered = currentInput(old);
  if (carryPendingInput(known, old, proxy, written)) {
    // Views don't show drawings that only lie in the store, so they go into the bytes at once.
    const drawn = await bytesWithInput({ bytes, proxy, password });
    const steps = drawingSteps({ proxy, bytes }, currentInput(proxy));
    void proxy.loadingTask.destroy();
    /** It is no part of the change: undo takes it back by itself. */
    const changeAndDraw = (current: OpenDocument) => {
      const changed = change(current);
      if (steps.length === 0) return changed;
      const { undo, typed } = { ...current, ...changed };
      const drawnSince = steps.map((step) => ({ ...step, typed }));
      return { ...changed, undo: capUndoHistory(basedOn(drawn, [...undo, ...drawnSince])), redo: [] };
    };
    return installBytes(record, drawn, entered, changeAndDraw, typed);
  }
  documentStore.getState().patch(id, (current) => ({
    dirty: true,
    storedFile: undefined,
    ...change(current),
    bytes,
    proxy,
    version: current.version + 1,
    hasInput: false,
    savedInput: '',
  }));
  trackFormEdits(id, proxy);
  // What is drawn in the old view ends up in the store only when that view lets go of it.
  const stopForwarding = forwardLateInput(old, proxy, written, () => void commitAnnotations(id));
  const letGo = async () => {
    if (isOnScreen(old)) return void setTimeout(letGo, OLD_DOCUMENT_STAYS);
    stopForwarding();
    await inputWritten(old);
    void old.loadingTask.destroy();
  };
  setTimeout(letGo, OLD_DOCUMENT_STAYS);
}

type ReadableDocument = Pick<OpenDocument, 'bytes' | 'proxy' | 'password'>;

/** Copies for a crash don't come this way: nobody is told in the middle of a word. */
async function bytesToUse(record: ReadableDocument): Promise<Uint8Array> {
  const bytes = await bytesWithInput(record);
  if (bytes === record.bytes || !hasByteRange(bytes)) return bytes;
  const { proxy } = record;
  const open = documentStore.getState().docs.find((each) => each.proxy === proxy);
  if (open && replacesTexts(proxy, inputWrittenInto(bytes, record) ?? new Map())) tellOfEarlierWordings(open.id);
  return bytes;
}

/**
 * The document's bytes with the input that still waits in the engine; what is half drawn is finished first. Without such
 * input, the record's own array.
 */
export function currentBytes(record: ReadableDocument): Promise<Uint8Array> {
  finishInput(record.proxy);
  return bytesToUse(record);
}

/** The same for those who only hand the document out: whoever writes in a text box goes on in it. */
export function bytesWhileTyping(record: ReadableDocument): Promise<Uint8Array> {
  finishInput(record.proxy, true);
  return bytesToUse(record);
}

/**
 * For tools that rebuild the whole file, from inside a document task. `previous` is the state that undo brings back:
 * give the bytes that `currentBytes` gave when the work began, so that nothing entered since then is lost. With `file`
 * the document goes by that name and is saved there, until the step is undone.
 */
export async function replaceDocumentBytes(
  id: string,
  bytes: Uint8Array,
  label: string,
  previous?: Uint8Array,
  file?: DocumentFile,
): Promise<void> {
  const record = getDocument(id);
  if (!record) return;
  const before = previous ?? (await currentBytes(record));
  const installed = inputWrittenInto(bytes, record);
  const known = installed ?? inputWrittenInto(before, record) ?? new Map();
  const drawn = drawingSteps(record, known);
  // Bytes that only take up what was drawn are no step besides.
  const isStep = !installed || drawn.length === 0;
  await installBytes(record, bytes, known, (current) => {
    const { undo, name, handle, dirty, storedFile } = current;
    const typed = typedSinceStep(current, known);
    const step = {
      bytes: withoutCaches(before),
      typed: installed ? current.typed : typed,
      label,
      at: Date.now(),
      file: file && { name, handle },
    };
    return {
      // Bytes that only take up what was entered say no more than the file does once that is saved.
      ...(installed && { dirty, storedFile }),
      ...(file && { ...file, dirty: true }),
      undo: capUndoHistory(
        basedOn(bytes, [...undo, ...drawn.map((entry) => ({ ...entry, typed })), ...(isStep ? [step] : [])]),
      ),
      redo: [],
      typed: undefined,
    };
  });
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

/** What is being drawn or written on a page has changed. The document counts as changed before the engine has it. */
export function noteUnfinished(id: string): void {
  if (!getDocument(id)?.dirty) documentStore.getState().patch(id, { dirty: true });
  noteDraft(id);
}

/** For what was still being drawn or written on a page when the program ended. */
export async function takeUpDrawing(id: string, drawing: unknown): Promise<void> {
  const record = getDocument(id);
  if (!record) return;
  addDrawing(record.proxy, drawing as object);
  await commitAnnotations(id);
}
