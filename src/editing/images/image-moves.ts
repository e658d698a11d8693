/** Moves with the arrow keys: presses in a row become one change of the document, written after a short pause. */

import { registerDraftEditor } from '../../workspace/documents/open-drafts.ts';

/** Milliseconds without another press. */
const PAUSE = 450;

interface OpenMove {
  documentId: string;
  write: () => Promise<unknown>;
}

let open: OpenMove | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Writes what is still open, in one document or wherever it is. Ends with the change. */
export async function writeMove(documentId?: string): Promise<void> {
  if (!open || (documentId && open.documentId !== documentId)) return;
  const { write } = open;
  open = null;
  clearTimeout(timer);
  await write();
}

/** `write` must write everything since the last writing; it takes the place of the one before. */
export function writeMoveSoon(documentId: string, write: () => Promise<unknown>): void {
  if (open?.documentId !== documentId) void writeMove();
  open = { documentId, write };
  clearTimeout(timer);
  timer = setTimeout(() => void writeMove(), PAUSE);
}

const isOpen = (documentId: string) => open?.documentId === documentId;

registerDraftEditor({
  isTyping: isOpen,
  write: writeMove,
  discard(documentId) {
    if (isOpen(documentId)) open = null;
  },
});
