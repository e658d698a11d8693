/**
 * When a phone is turned upright, what stood beside the pages would cover them. So what only shows the way is closed; a
 * panel that somebody works in stays.
 */

import { documentStore, NARROW_SCREEN } from '../../documents/document-store.ts';

export function keepPagesInViewWhenTurned(): void {
  window.matchMedia(NARROW_SCREEN).addEventListener('change', ({ matches }) => {
    if (!matches) return;
    const { docs, patch } = documentStore.getState();
    for (const { id, panel, tool } of docs) {
      patch(id, {
        ...((panel === 'thumbnails' || panel === 'outline') && { panel: null }),
        ...(!tool && { toolsOpen: false }),
      });
    }
  });
}
