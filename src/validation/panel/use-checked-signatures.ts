/** What bar and panel say of a document's signatures: about the saved file, as soon as that holds all that was typed. */

import { type Loaded, useLoaded } from '../../ui/use-loaded.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { type CheckedSignatures, checkSignatures, withWaitingInput } from '../signature-checks.ts';
import { useWaitingInput } from './use-waiting-input.ts';

export interface Findings extends Loaded<CheckedSignatures> {
  /** What was checked, and its signatures as the check gave them: by these their ratings are found. */
  checked: { bytes: Uint8Array; signatures: CheckedSignatures['signatures'] };
}

/** View hook. */
export function useCheckedSignatures(doc: OpenDocument): Findings {
  const { bytes, password, storedFile, dirty, protection } = doc;
  const hasInput = useWaitingInput(doc);
  const found = useLoaded(() => checkSignatures(bytes, password), [bytes, password]);
  const isSigned = !!found.value?.signatures.length;
  const file = isSigned && hasInput && !dirty && !protection ? storedFile : undefined;
  const saved = useLoaded(() => file && checkSignatures(file), [file]).value;
  if (file && saved) return { value: saved, loading: false, checked: { bytes: file, signatures: saved.signatures } };
  const value = found.value && hasInput ? withWaitingInput(found.value) : found.value;
  return { ...found, value, checked: { bytes, signatures: found.value?.signatures ?? [] } };
}
