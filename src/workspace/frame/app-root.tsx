/** The whole window: top bar, then the active document or the start page, and what may lie over both. */

import { FileInput } from 'lucide-react';
import { useEffect, useState } from 'react';
import { ToastViewport } from '../../ui/controls/toasts.tsx';
import { TooltipProvider } from '../../ui/controls/tooltip.tsx';
import { documentStore } from '../documents/document-store.ts';
import type { DocumentWorkspace } from './document/document-workspace.tsx';
import { HomeScreen } from './home/home-screen.tsx';
import { AppHeader } from './window/app-header.tsx';
import { GlobalDialogs } from './window/global-dialogs.tsx';
import { InsecureConnectionBanner } from './window/insecure-banner.tsx';
import { OpeningNotice } from './window/opening-notice.tsx';
import { Prompts } from './window/prompts.tsx';
import { useFileDropTarget, useWindowTitle } from './window/window-behaviour.ts';

type Workspace = typeof DocumentWorkspace;

/** The larger half of the program must not hold up the first frame. Hidden windows draw none to wait for. */
function loadTheRest(showDocuments: (view: Workspace) => void) {
  const load = async () => {
    const [{ startDocuments }, { DocumentWorkspace }] = await Promise.all([
      import('./start-documents.ts'),
      import('./document/document-workspace.tsx'),
    ]);
    showDocuments(DocumentWorkspace);
    startDocuments();
  };
  if (document.hidden) void load();
  else requestAnimationFrame(() => setTimeout(load));
}

function DropOverlay() {
  return (
    <div className="pointer-events-none fixed inset-0 z-50 grid place-items-center bg-canvas/80">
      <div className="flex flex-col items-center gap-4 rounded-panel border-2 border-accent border-dashed bg-surface px-16 py-12 shadow-pop">
        <FileInput className="size-10 text-accent" aria-hidden />
        <p className="text-h2">Zum Öffnen loslassen</p>
      </div>
    </div>
  );
}

export function AppRoot() {
  const dropping = useFileDropTarget();
  useWindowTitle();
  const active = documentStore((state) => state.active);
  // Not a lazy component: React would bring the first document late and in pieces.
  const [Documents, setDocuments] = useState<Workspace | null>(null);
  useEffect(() => loadTheRest((view) => setDocuments(() => view)), []);

  return (
    <TooltipProvider>
      <div className="flex h-dvh flex-col bg-canvas pr-[env(safe-area-inset-right)] pl-[env(safe-area-inset-left)] text-ink">
        <AppHeader />
        <InsecureConnectionBanner />
        <main className="min-h-0 flex-1">
          {active ? Documents && <Documents documentId={active} /> : <HomeScreen />}
        </main>
      </div>
      {dropping && <DropOverlay />}
      <Prompts />
      <GlobalDialogs />
      <ToastViewport>
        <OpeningNotice />
      </ToastViewport>
    </TooltipProvider>
  );
}
