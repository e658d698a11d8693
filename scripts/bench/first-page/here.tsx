/*
 * Starts the whole program in the page and measures how long a document takes from its bytes to
 * its first drawn page. The window is built once, and each run opens the same bytes as a new
 * document. The one that was active before is closed after the run.
 */
import { createRoot } from 'react-dom/client';
import '../../../src/ui/look/theme.css';
import { getViewer } from '../../../src/viewer/registry.ts';
import { documentStore, getDocument } from '../../../src/workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../../src/workspace/files/open-document.ts';
import { AppRoot } from '../../../src/workspace/frame/app-root.tsx';
import { contributeAll } from '../../../src/workspace/frame/contributions.ts';
import { longDocument } from './document.ts';

/**
 * Waiting for a timer gives the browser a turn. A loop over promises that are already settled
 * would keep React and the viewer from ever getting on.
 */
const nextTask = () => new Promise((resolve) => setTimeout(resolve));

export async function prepare() {
  const bytes = await longDocument();
  // The whole window with all its tools, as `main.tsx` starts it.
  contributeAll();
  document.body.innerHTML = '<div></div>';
  createRoot(document.body.firstElementChild!).render(<AppRoot />);

  return async () => {
    const before = documentStore.getState().active;
    const id = (await openDocumentBytes('Vertrag.pdf', bytes))!;
    // The viewer may not exist yet, or may exist without a document. Both cases keep the loop
    // waiting, and only then does onePageRendered belong to this document.
    while (!getViewer(id)?.viewer.pdfDocument) await nextTask();
    await getViewer(id)!.viewer.onePageRendered;
    // After the time is taken, like the other side.
    setTimeout(() => close(before));
  };
}

function close(id: string | null) {
  const doc = id && getDocument(id);
  if (!doc) return;
  // Leaves the store first, so that it no longer offers a document whose proxy is being destroyed.
  documentStore.getState().remove(doc.id);
  void doc.proxy.loadingTask.destroy();
}
