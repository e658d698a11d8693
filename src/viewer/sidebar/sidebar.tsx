/** Left of the pages: a rail of buttons, and the panel that one of them has opened. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { classes } from '../../ui/controls/classes.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { latePart } from '../../ui/late-view.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { togglePanel } from '../../workspace/documents/document-store.ts';
import { contributed } from '../../workspace/tools/contributed.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import type { SidebarPanelId } from '../../workspace/tools/tool-id.ts';
import { openSearch } from '../search/search-commands.ts';
import { PagesPanel } from './pages-panel.tsx';
import { SIDEBAR_PANELS } from './sidebar-panels.ts';

/**
 * Created once for the module: a new component on each render would make React unmount the panel
 * and lose its state.
 */
const SearchPanel = latePart(async () => (await import('../search/search-panel.tsx')).SearchPanel);

/**
 * Pages and search have their content here, the other panels get theirs from what tools
 * contributed. If nothing is found, SidebarHost shows an empty frame.
 */
function contentOf(panel: SidebarPanelId) {
  if (panel === 'thumbnails') return PagesPanel;
  return panel === 'search' ? SearchPanel : contributed.sidebarPanels[panel];
}

/** Whether the document has layers; false until that is known, and what was known before an edit holds meanwhile. */
function useHasLayers(documentId: string, proxy: PDFDocumentProxy): boolean {
  // Gives the document's id instead of true, so that the kept value tells which document it
  // belongs to.
  const read = async () => [...(await proxy.getOptionalContentConfig({ intent: 'display' }))].length > 0 && documentId;
  const layered = useLoaded(read, [documentId, proxy], { keep: true }).value;
  // After a switch from document "a" to "b", the kept value is still "a" and doesn't match, so b
  // doesn't inherit the layers of a. After an edit of "a" only the proxy is new, and the kept "a"
  // still counts.
  return layered === documentId;
}

export function SidebarRail({ doc }: DocumentProps) {
  const { id, panel, proxy } = doc;
  const layered = useHasLayers(id, proxy);
  // The layers button also stays while its panel is open, or an edit that removes the last layer
  // would take away the button that toggles it.
  const shown = (panelId: SidebarPanelId) => panelId !== 'layers' || layered || panelId === panel;
  return (
    <nav
      aria-label="Seitenleiste"
      className="flex w-[52px] shrink-0 flex-col items-center gap-1 overflow-y-auto border-r border-line bg-surface py-2 text-muted"
    >
      {SIDEBAR_PANELS.filter((entry) => shown(entry.id)).map((entry) => (
        <IconButton
          key={entry.id}
          label={entry.label}
          shortcut={'shortcut' in entry ? entry.shortcut : undefined}
          tooltipSide="right"
          active={entry.id === panel}
          onClick={() => (entry.id === 'search' && panel !== 'search' ? openSearch(id) : togglePanel(id, entry.id))}
        >
          <entry.Icon aria-hidden />
        </IconButton>
      ))}
    </nav>
  );
}

/**
 * The pages panel has a constant key and so survives a change of document; its list inside is
 * keyed by document instead. The other panels are mounted afresh for each document, so no local
 * state passes from one to the next.
 */
export function SidebarHost({ doc }: DocumentProps) {
  const { panel } = doc;
  if (!panel) return null;
  const Content = contentOf(panel);
  return (
    <div
      className={classes(
        'shrink-0 overflow-hidden border-r border-line bg-surface max-md:absolute max-md:inset-y-0 max-md:left-[52px] max-md:z-35 max-md:w-[min(300px,calc(100vw-52px))] max-md:shadow-pop',
        // Beside the tool area a middling window has no room either.
        (doc.tool || doc.toolsOpen) &&
          'max-lg:absolute max-lg:inset-y-0 max-lg:left-[52px] max-lg:z-35 max-lg:shadow-pop',
        panel === 'elements' || panel === 'signatures' ? 'md:w-80' : 'md:w-62',
      )}
    >
      {Content && <Content key={panel === 'thumbnails' ? panel : doc.id} doc={doc} />}
    </div>
  );
}
