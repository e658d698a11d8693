/** A document alone on the screen, one whole page at a time. */

import { SCROLL_MODE_CODES } from '../engine-codes.ts';
import { getViewer } from '../registry.ts';

/** Leaving is the platform's: Esc or its own control. Layout and zoom then are as before. */
export async function enterFullscreen(viewId: string): Promise<void> {
  const entry = getViewer(viewId);
  if (!entry) return;
  const { viewer, container } = entry;
  const { currentScaleValue, scrollMode } = viewer;
  try {
    await (container.parentElement ?? container).requestFullscreen();
  } catch {
    return;
  }
  viewer.scrollMode = SCROLL_MODE_CODES.page;
  viewer.currentScaleValue = 'page-fit';
  const leave = () => {
    if (document.fullscreenElement) return;
    document.removeEventListener('fullscreenchange', leave);
    viewer.scrollMode = scrollMode;
    viewer.currentScaleValue = currentScaleValue;
  };
  document.addEventListener('fullscreenchange', leave);
}
