/**
 * When a phone or tablet is turned upright, what stood beside the pages would cover them. So what only shows the way is
 * closed; a panel that somebody works in stays.
 */

import { documentStore, NARROW_SCREEN, type OpenDocument } from '../../documents/document-store.ts';

/** Narrower screens have no room for the sidebar beside a tool. */
const ONE_PANEL_SCREEN = '(max-width: 1023px)';

const showsWay = ({ panel }: OpenDocument) => panel === 'thumbnails' || panel === 'outline';

function whenNarrow(screen: string, close: (doc: OpenDocument) => Partial<OpenDocument>): void {
  window.matchMedia(screen).addEventListener('change', ({ matches }) => {
    if (!matches) return;
    const { docs, patch } = documentStore.getState();
    for (const doc of docs) patch(doc.id, close(doc));
  });
}

export function keepPagesInViewWhenTurned(): void {
  whenNarrow(ONE_PANEL_SCREEN, (doc) => (showsWay(doc) && (doc.tool || doc.toolsOpen) ? { panel: null } : {}));
  whenNarrow(NARROW_SCREEN, (doc) => ({
    ...(showsWay(doc) && { panel: null }),
    ...(!doc.tool && { toolsOpen: false }),
  }));
}
