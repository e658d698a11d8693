/** Every edit replaces the pages. Whoever goes through them by key stays where they were, and the arrow keys go on scrolling. */

import type { PageView, ViewerEntry } from '../registry.ts';

/** Fields that are typed into are held by `holdTyping`. */
const CHOICES = '.annotationLayer :is([type="checkbox"], [type="radio"], select)[data-element-id]';

/** Call it right before the view gets its new document. */
export function holdPageFocus({ container, eventBus }: ViewerEntry): void {
  const focused = document.activeElement as HTMLElement | null;
  const pageNumber = Number(focused?.closest<HTMLElement>('.page')?.dataset.pageNumber);
  if (!focused || !pageNumber || !container.contains(focused)) return;
  const { elementId } = focused.dataset;
  const isText = focused.matches('.textLayer');
  if (!isText && !focused.matches(CHOICES)) return;
  container.focus({ preventScroll: true });

  const listening = new AbortController();
  eventBus.on(
    isText ? 'textlayerrendered' : 'annotationlayerrendered',
    ({ source }: { source: PageView }) => {
      // Left meanwhile, on purpose.
      if (document.activeElement !== container) return listening.abort();
      if (source.id !== pageNumber) return;
      listening.abort();
      const same = [...source.div.querySelectorAll<HTMLElement>(isText ? '.textLayer' : CHOICES)];
      same.find((element) => element.dataset.elementId === elementId)?.focus({ preventScroll: true });
    },
    { signal: listening.signal },
  );
}
