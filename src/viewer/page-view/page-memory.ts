/** Lets go of what the engine keeps of pages that have left its small store of drawn ones, so that memory stays flat. */

import type { PageView, ViewerEntry } from '../registry.ts';

/** The part of a page that marks search results. It holds on to all text elements, even when they have left the page. */
interface HoldingPage extends PageView {
  _textHighlighter: { setTextMapping: (elements: HTMLElement[], texts: string[]) => void };
}

export function releaseLeftPages({ viewer, eventBus }: ViewerEntry): void {
  const holding = new Set<HoldingPage>();
  eventBus.on('pagesdestroy', () => holding.clear());
  eventBus.on('textlayerrendered', ({ source }: { source: HoldingPage }) => {
    holding.add(source);
    const drawn = viewer.getCachedPageViews();
    for (const page of holding) {
      if (drawn.has(page)) continue;
      page._textHighlighter.setTextMapping([], []);
      holding.delete(page);
    }
  });
}
