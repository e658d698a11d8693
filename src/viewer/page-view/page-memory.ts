/**
 * Lets go of what the engine keeps of pages that have left its small store of drawn ones, so that memory stays flat. Only their
 * text stays while it is selected: the browser would drop the whole selection with it.
 */

import type { PageView, ViewerEntry } from '../registry.ts';

interface HoldingPage extends PageView {
  /** Marks search results. It holds on to all text elements, even when they have left the page. */
  _textHighlighter: { setTextMapping: (elements: HTMLElement[], texts: string[]) => void };
  textLayer: { show: () => void } | null;
  reset: (kept: { keepTextLayer: boolean }) => void;
  /** Called when the page leaves the store. */
  destroy: () => void;
}

function isSelected({ div }: PageView): boolean {
  const selection = getSelection();
  return !!selection && !selection.isCollapsed && selection.getRangeAt(0).intersectsNode(div);
}

function keepSelectedText(page: HoldingPage): void {
  if (Object.hasOwn(page, 'destroy')) return;
  const { destroy } = page;
  page.destroy = () => {
    if (!page.textLayer || !isSelected(page)) return destroy.call(page);
    page.reset({ keepTextLayer: true });
    page.textLayer.show();
  };
}

export function releaseLeftPages({ viewer, eventBus }: ViewerEntry): void {
  const holding = new Set<HoldingPage>();
  eventBus.on('pagesdestroy', () => holding.clear());
  eventBus.on('textlayerrendered', ({ source }: { source: HoldingPage }) => {
    holding.add(source);
    keepSelectedText(source);
    const drawn = viewer.getCachedPageViews();
    for (const page of holding) {
      if (drawn.has(page) || isSelected(page)) continue;
      if (page.textLayer) page.destroy();
      page._textHighlighter.setTextMapping([], []);
      holding.delete(page);
    }
  });
}
