/** Puts other bytes under an open document. Only edits, undo and redo come here; everyone else goes through `edit-document.ts`. */

import { openRenderDocument } from '../../pdf/render-document.ts';
import { documentStore, getDocument, type OpenDocument } from './document-store.ts';
import {
  bytesWithInput,
  carryPendingInput,
  currentInput,
  forwardLateInput,
  type InputState,
  trackFormEdits,
} from './pending-input.ts';

/** Views and long reads may still hold the replaced engine document for a moment. */
const OLD_DOCUMENT_STAYS = 4000;

/**
 * `known` is the input that `bytes` already contain or that is meant to go. What the person enters while the new
 * document opens is carried over. A failure leaves the record as it was.
 */
export async function installBytes(
  record: OpenDocument,
  bytes: Uint8Array,
  known: InputState,
  change: (current: OpenDocument) => Partial<OpenDocument>,
): Promise<void> {
  const { id, proxy: old, password } = record;
  const proxy = await openRenderDocument(bytes, { password });
  if (!getDocument(id)) {
    void proxy.loadingTask.destroy();
    return;
  }
  const entered = currentInput(old);
  if (carryPendingInput(known, old, proxy)) {
    // Views don't show drawings that only lie in the store, so they go into the bytes at once.
    const drawn = await bytesWithInput({ bytes, proxy });
    void proxy.loadingTask.destroy();
    return installBytes(record, drawn, entered, change);
  }
  documentStore.getState().patch(id, (current) => ({
    ...change(current),
    bytes,
    proxy,
    version: current.version + 1,
    dirty: true,
    savedInput: '',
  }));
  trackFormEdits(id, proxy);
  forwardLateInput(old, proxy);
  setTimeout(() => void old.loadingTask.destroy(), OLD_DOCUMENT_STAYS);
}
