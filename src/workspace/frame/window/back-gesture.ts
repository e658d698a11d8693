/**
 * On phones a swipe from the edge, or the button below the screen, goes back. That would leave the program with everything
 * that is open. So there is an entry of its own in the browser's history, and going back closes what was opened last.
 */

import { isDialogOpen } from '../../../ui/shortcut.ts';
import { isTouchScreen } from '../../../ui/taps.ts';
import { documentStore, getDocument, isNarrowScreen, togglePanel } from '../../documents/document-store.ts';

const GUARD = 'open';

const guard = () => history.pushState(GUARD, '');

/** False when nothing is open. */
function closeLast(): boolean {
  // Like the key: a dialog that holds work asks first.
  if (isDialogOpen() || document.querySelector('[role="menu"]')) {
    const target = document.activeElement ?? document.body;
    return target.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })) || true;
  }
  const { active, patch, activate } = documentStore.getState();
  const doc = active && getDocument(active);
  if (!doc) return false;
  if (doc.panel && isNarrowScreen()) togglePanel(doc.id, null);
  else if (doc.tool) patch(doc.id, { tool: null });
  else if (doc.toolsOpen && isNarrowScreen()) patch(doc.id, { toolsOpen: false });
  else activate(null);
  return true;
}

export function keepBackInside(): void {
  if (!isTouchScreen()) return;
  // Browsers pass over entries that were made before the person has done anything.
  window.addEventListener('click', () => history.state === GUARD || guard(), true);
  window.addEventListener('popstate', ({ state }) => {
    if (state === GUARD) return;
    if (closeLast()) guard();
    else history.back();
  });
}
