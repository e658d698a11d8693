/** The area right of the pages: the open tool's panel, else the tool list. On narrow screens it is a sheet from below. */

import { ArrowLeft } from 'lucide-react';
import { type ComponentType, type ReactNode, useEffect, useRef } from 'react';
import { classes } from '../../../ui/controls/classes.ts';
import { IconButton } from '../../../ui/controls/icon-button.tsx';
import { keepFocus } from '../../../ui/controls/keep-focus.ts';
import { ScrollArea } from '../../../ui/controls/scroll-area.tsx';
import { PanelHeader } from '../../../ui/controls/side-panel.tsx';
import { focusPages } from '../../../viewer/view-commands.ts';
import {
  documentStore,
  hasRoomForBothPanels,
  isNarrowScreen,
  type OpenDocument,
  showPanel,
  toggleToolList,
} from '../../documents/document-store.ts';
import { contributed } from '../../tools/contributed.ts';
import type { DocumentProps } from '../../tools/contributions.ts';
import type { ToolId } from '../../tools/tool-id.ts';
import { findTool, toolTint } from '../tools.ts';
import { ToolList } from './tool-list.tsx';
import { ViewBoundary } from './view-boundary.tsx';

/** Where the tools come as a sheet, the list goes as well: it would cover the pages again. */
export function closeTool(documentId: string): void {
  // Off narrow screens the spread adds nothing: `toolsOpen` keeps its value, and a list that was
  // open appears again in the tool's place.
  documentStore.getState().patch(documentId, { tool: null, ...(isNarrowScreen() && { toolsOpen: false }) });
}

/**
 * `ToolSidebar` has already checked that there is a tool and a panel for it, so both are passed on
 * as present.
 */
interface ToolPanelFrameProps {
  doc: OpenDocument;
  tool: ToolId;
  Panel: ComponentType<DocumentProps>;
}

/**
 * Gives any tool's panel the same header and scroll area. The boundary is keyed by the tool, so it
 * starts anew with each one, while the frame around it stays as long as the document does.
 */
function ToolPanelFrame({ doc, tool, Panel }: ToolPanelFrameProps) {
  // There may be no entry for the tool; then the title is empty and the icon is left out.
  const entry = findTool(tool);
  const Icon = entry?.icon;
  return (
    <section ref={keepFocus} aria-label={entry?.label} className="pv-tool-panel flex h-full min-h-0 flex-col">
      <PanelHeader
        title={entry?.label ?? ''}
        closeLabel="Werkzeug schließen"
        onClose={() => closeTool(doc.id)}
        lead={
          <>
            <IconButton size="sm" label="Zurück zu den Werkzeugen" onClick={() => toggleToolList(doc.id)}>
              <ArrowLeft aria-hidden />
            </IconButton>
            {Icon && (
              <span className={classes('mr-1.5 grid size-7 shrink-0 place-items-center rounded-field', toolTint(tool))}>
                <Icon className="size-4" aria-hidden />
              </span>
            )}
          </>
        }
      />
      <ScrollArea styleClass="relative flex scroll-pb-20 flex-col *:shrink-0">
        <ViewBoundary key={tool} onClose={() => closeTool(doc.id)}>
          <Panel doc={doc} />
        </ViewBoundary>
      </ScrollArea>
    </section>
  );
}

/**
 * `useToolChange` finds the area by this id. `ToolSidebar` draws at most one area at a time, so
 * the id stays unique within it.
 */
const TOOL_AREA_ID = 'tool-area';

/**
 * The tab index of -1 lets code put the focus here without making the area a stop for the Tab key.
 */
function ToolArea({ width, children }: { width: string; children: ReactNode }) {
  return (
    <aside
      id={TOOL_AREA_ID}
      tabIndex={-1}
      className={classes(
        'z-30 outline-none bg-surface sheet:absolute sheet:inset-x-0 sheet:bottom-0 sheet:h-[55%] sheet:overflow-y-auto sheet:rounded-t-dialog sheet:border-t sheet:border-line sheet:shadow-pop beside:shrink-0 beside:border-l beside:border-line',
        width,
      )}
    >
      {children}
    </aside>
  );
}

/** When a tool or the list comes or goes: the sidebar makes room for it, and the focus follows what was pressed. */
function useToolChange({ id, tool, toolsOpen }: OpenDocument) {
  // What the effect saw last time. It is a ref because changing it must not draw anything.
  const before = useRef({ id, tool, toolsOpen });
  useEffect(() => {
    const last = before.current;
    before.current = { id, tool, toolsOpen };
    // When another document comes, its tool may differ without anybody having pressed anything, so
    // only the remembered values are renewed. The first run ends here too, as nothing differs yet.
    if (last.id !== id || (last.tool === tool && last.toolsOpen === toolsOpen)) return;
    const area = document.getElementById(TOOL_AREA_ID);
    // The tool area wins: where both don't fit, the panel on the other side is closed. When the
    // area goes, nothing is reopened.
    if (area && !hasRoomForBothPanels()) showPanel(id, null);
    // The focus falls back to the body when the focused button disappears. If it is anywhere else,
    // somebody has put it there, and it stays.
    if (document.activeElement !== document.body) return;
    if (area) area.focus({ preventScroll: true });
    else focusPages(id);
  }, [id, tool, toolsOpen]);
}

/**
 * An open tool comes before the list: its panel is shown if it has one. The list appears only when
 * no tool is open and `toolsOpen` is set.
 */
export function ToolSidebar({ doc }: { doc: OpenDocument }) {
  useToolChange(doc);
  const Panel = doc.tool && contributed.panels[doc.tool];
  // The key makes the frame and its panel anew for each document, so nothing a panel holds in its
  // own state passes from one to the next.
  if (doc.tool && Panel) {
    return (
      <ToolArea width="beside:w-80">
        <ToolPanelFrame key={doc.id} doc={doc} tool={doc.tool} Panel={Panel} />
      </ToolArea>
    );
  }
  // A tool without a panel, such as one that only fills the main view, gets no area here, even if
  // the list was open before.
  if (doc.tool || !doc.toolsOpen) return null;
  return (
    <ToolArea width="beside:w-72">
      <ToolList documentId={doc.id} />
    </ToolArea>
  );
}
