/**
 * When a window gets narrow, what stood beside the pages would cover them: a page zoomed by the browser, a window at half
 * the screen, a phone or tablet turned upright. So what only shows the way is closed, and comes back with the room for
 * it. A panel that somebody works in stays.
 */

import { isDialogOpen } from '../../../ui/shortcut.ts';
import { documentStore, NARROW_SCREEN, type OpenDocument } from '../../documents/document-store.ts';

/** Narrower windows have no room for the sidebar beside a tool. */
const ONE_PANEL_SCREEN = '(max-width: 1023px)';

type Panels = Partial<Pick<OpenDocument, 'panel' | 'toolsOpen'>>;

const showsWay = ({ panel }: OpenDocument) => panel === 'thumbnails' || panel === 'outline';

/** `crowding` gives what has to go. */
function whileNarrow(screen: string, crowding: (doc: OpenDocument) => Panels): void {
  const closed = new Map<string, Panels>();
  window.matchMedia(screen).addEventListener('change', ({ matches }) => {
    // It gives the focus back to where it was opened, which may be one of the panels. So none may come either, as for a
    // phone that is turned for a signature: it would lie over the page when that is turned back.
    if (isDialogOpen()) return;
    const { docs, patch } = documentStore.getState();
    for (const doc of docs) {
      if (matches) {
        const panels = crowding(doc);
        closed.set(doc.id, { ...closed.get(doc.id), ...panels });
        patch(doc.id, { ...('panel' in panels && { panel: null }), ...(panels.toolsOpen && { toolsOpen: false }) });
      } else {
        const { panel = null, toolsOpen = false } = closed.get(doc.id) ?? {};
        patch(doc.id, { panel: doc.panel ?? panel, toolsOpen: doc.toolsOpen || toolsOpen });
      }
    }
    if (!matches) closed.clear();
  });
}

export function keepPagesInViewWhenNarrow(): void {
  whileNarrow(ONE_PANEL_SCREEN, (doc) => (showsWay(doc) && (doc.tool || doc.toolsOpen) ? { panel: doc.panel } : {}));
  whileNarrow(NARROW_SCREEN, (doc) => ({
    ...(showsWay(doc) && { panel: doc.panel }),
    ...(!doc.tool && { toolsOpen: doc.toolsOpen }),
  }));
}
