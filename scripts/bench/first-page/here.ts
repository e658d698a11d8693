/*
 * Opens a document in the program's own window and waits until its first page is drawn. The window
 * is shown once in prepare, and later runs open into the same one.
 */
import { documentStore, getDocument } from '../../../src/workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../../src/workspace/files/open-document.ts';
import { pageStands, showProgram } from '../program-window.tsx';
import { longDocument } from './document.ts';

export async function prepare() {
  const bytes = await longDocument();
  showProgram();

  return async () => {
    // Has to be read before opening, as the new document becomes the active one.
    const before = documentStore.getState().active;
    const id = (await openDocumentBytes('Vertrag.pdf', bytes))!;
    await pageStands(id);
    // After the time is taken, like the other side.
    setTimeout(() => close(before));
  };
}

/**
 * On the first run there may be no document before, so null is accepted and does nothing.
 */
function close(id: string | null) {
  const doc = id && getDocument(id);
  if (!doc) return;
  documentStore.getState().remove(doc.id);
  void doc.proxy.loadingTask.destroy();
}
