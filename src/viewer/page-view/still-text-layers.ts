/**
 * Whenever a key goes up or the cursor moves, anywhere in the window, the engine puts an element at the end of every
 * text layer, where it mostly is already. The browser would lay the pages out and paint them for each such move.
 */

import type { ViewerEntry } from '../registry.ts';

export function keepTextLayersStill({ eventBus }: ViewerEntry): void {
  eventBus.on('textlayerrendered', ({ source }: { source: { textLayer?: { div: HTMLElement } | null } }) => {
    const layer = source.textLayer?.div;
    if (!layer) return;
    layer.append = (...nodes) => {
      if (nodes.length !== 1 || nodes[0] !== layer.lastChild) HTMLElement.prototype.append.apply(layer, nodes);
    };
  });
}
