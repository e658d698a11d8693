/** The whole window with all its tools, as `main.tsx` starts it. */

import { createRoot } from 'react-dom/client';
import '../../src/ui/look/theme.css';
import { getViewer } from '../../src/viewer/registry.ts';
import { getDocument } from '../../src/workspace/documents/document-store.ts';
import { AppRoot } from '../../src/workspace/frame/app-root.tsx';
import { contributeAll } from '../../src/workspace/frame/contributions.ts';

export function showProgram(): void {
  contributeAll();
  document.body.innerHTML = '<div></div>';
  createRoot(document.body.firstElementChild!).render(<AppRoot />);
}

/** Ends when the view has drawn a page of the document's current state. */
export async function pageStands(id: string): Promise<void> {
  while (getViewer(id)?.viewer.pdfDocument !== getDocument(id)!.proxy) await new Promise((done) => setTimeout(done));
  await getViewer(id)!.viewer.onePageRendered;
}
