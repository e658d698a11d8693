/** One document: sidebar, view and tool area. It holds nothing of the document itself. */

import { type Ref, useLayoutEffect, useRef } from 'react';
import { classes } from '../../../ui/controls/classes.ts';
import { latePart } from '../../../ui/late-view.tsx';
import { PageViewer } from '../../../viewer/page-viewer.tsx';
import { SidebarHost, SidebarRail } from '../../../viewer/sidebar/sidebar.tsx';
import { ViewerToolbar } from '../../../viewer/toolbar/viewer-toolbar.tsx';
import { type OpenDocument, togglePanel } from '../../documents/document-store.ts';
import { contributed } from '../../tools/contributed.ts';
import { tabId, WORKSPACE_ID } from '../window/document-tabs.tsx';
import { useSteadyDocument } from './steady-document.ts';
import { closeTool, ToolSidebar } from './tool-sidebar.tsx';
import { ViewBoundary } from './view-boundary.tsx';

const SplitView = latePart(async () => (await import('../../../viewer/split-view.tsx')).SplitView);

/** Where there is no room beside it, the open panel lies over the view; a tap beside it closes it. */
function SidebarScrim({ doc, ref }: { doc: OpenDocument; ref: Ref<HTMLButtonElement> }) {
  return (
    <button
      ref={ref}
      type="button"
      tabIndex={-1}
      aria-label="Seitenleiste schließen"
      className={classes(
        'absolute inset-y-0 right-0 left-[52px] z-20 bg-backdrop opacity-60',
        doc.tool || doc.toolsOpen ? 'lg:hidden' : 'md:hidden',
      )}
      onClick={() => togglePanel(doc.id, null)}
    />
  );
}

function ViewerArea({ doc }: { doc: OpenDocument }) {
  const scrim = useRef<HTMLButtonElement>(null);
  const uncover = () => scrim.current?.checkVisibility() && togglePanel(doc.id, null);
  return (
    <>
      <SidebarRail doc={doc} />
      <SidebarHost doc={doc} />
      {doc.panel && <SidebarScrim ref={scrim} doc={doc} />}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: whoever arrives by Tab would work behind the panel */}
      <div
        onKeyUp={({ key }) => key === 'Tab' && uncover()}
        // On narrow screens the tool area covers the lower part: the last page must still be able to scroll above it.
        className={classes('flex min-w-0 flex-1 flex-col', (doc.tool || doc.toolsOpen) && 'sheet:h-[calc(45%+18px)]')}
      >
        <ViewerToolbar doc={doc} />
        {contributed.statusBars.map((Bar, index) => (
          <Bar key={`${doc.id} ${index}`} doc={doc} />
        ))}
        <div className="flex min-h-0 flex-1 max-sm:flex-col">
          <div className="relative min-h-0 min-w-0 flex-1">
            <PageViewer key={doc.id} doc={doc} />
          </div>
          {doc.split && <SplitView key={doc.id} doc={doc} />}
        </div>
      </div>
    </>
  );
}

/**
 * The window stays when another document comes. Keys pressed then are meant for its pages, not for a tool, and whoever
 * is just dragging over text doesn't go on in it.
 */
function useFocusOnPages(documentId: string) {
  const workspace = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the change is what counts
  useLayoutEffect(() => {
    const focused = document.activeElement;
    // The page view takes the focus from nobody.
    if (focused instanceof HTMLElement && workspace.current?.contains(focused)) focused.blur();
    const selection = getSelection();
    if (selection?.anchorNode && workspace.current?.contains(selection.anchorNode)) selection.removeAllRanges();
  }, [documentId]);
  return workspace;
}

export function DocumentWorkspace({ documentId }: { documentId: string }) {
  const doc = useSteadyDocument(documentId);
  const workspace = useFocusOnPages(documentId);
  if (!doc) return null;
  const MainView = doc.tool && contributed.mainViews[doc.tool];
  return (
    <div
      ref={workspace}
      id={WORKSPACE_ID}
      role="tabpanel"
      aria-labelledby={tabId(documentId)}
      className="relative flex h-full min-w-0"
    >
      <h1 className="sr-only">{doc.name}</h1>
      {MainView ? (
        <div className="min-w-0 flex-1">
          <ViewBoundary key={`${doc.id} ${doc.tool}`} onClose={() => closeTool(documentId)}>
            <MainView doc={doc} />
          </ViewBoundary>
        </div>
      ) : (
        <ViewerArea doc={doc} />
      )}
      <ToolSidebar doc={doc} />
    </div>
  );
}
