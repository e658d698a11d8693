/** The interface starts here, with what the first screen needs. The frame never waits for what comes after it. */

import { createRoot } from 'react-dom/client';
import { notify } from '../../ui/notify.ts';
import '../../ui/look/theme.css';
import { recentStore } from '../files/recent/recent-store.ts';
import { AppRoot } from './app-root.tsx';
import { contributeAll } from './contributions.ts';

/** Most of the program loads when first used, so a broken line can show at any click. */
window.addEventListener('vite:preloadError', () => {
  notify.error('Ein Teil von Parvela ließ sich nicht laden. Prüfe die Verbindung und versuche es noch einmal.');
});

// Set by `first-paint.js`, which then says what is wrong.
if (!document.documentElement.dataset.tooOld) {
  contributeAll();
  void recentStore.getState().load();
  createRoot(document.getElementById('root')!).render(<AppRoot />);
}
