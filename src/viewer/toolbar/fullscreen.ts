/** A document alone on the screen, one whole page at a time. */

import { SCROLL_MODE_CODES } from '../engine-codes.ts';
import { getViewer, type ViewerEntry } from '../registry.ts';

/** Of the views that fill the screen. */
const layoutsBefore = new WeakMap<ViewerEntry, Pick<ViewerEntry['viewer'], 'currentScaleValue' | 'scrollMode'>>();

/** The person leaves by the platform's means: Esc or its own control. Layout and zoom then are as before. */
export async function enterFullscreen(viewId: string): Promise<void> {
  const entry = getViewer(viewId);
  if (!entry || layoutsBefore.has(entry)) return;
  const { viewer, container } = entry;
  try {
    await (container.parentElement ?? container).requestFullscreen();
  } catch {
    return;
  }
  const { currentScaleValue, scrollMode } = viewer;
  layoutsBefore.set(entry, { scrollMode, currentScaleValue });
  viewer.scrollMode = SCROLL_MODE_CODES.page;
  viewer.currentScaleValue = 'page-fit';
  container.focus({ preventScroll: true });
  const leave = () => {
    if (document.fullscreenElement) return;
    document.removeEventListener('fullscreenchange', leave);
    leaveFullscreen(entry);
    // The change of layout takes the focus from a page that was clicked.
    if (document.activeElement === document.body) container.focus({ preventScroll: true });
  };
  document.addEventListener('fullscreenchange', leave);
}

/** Call it also before a view goes, or its document would come back in this layout. */
export function leaveFullscreen(entry: ViewerEntry): void {
  const before = layoutsBefore.get(entry);
  if (!before) return;
  layoutsBefore.delete(entry);
  Object.assign(entry.viewer, before);
  if (document.fullscreenElement) void document.exitFullscreen();
}
